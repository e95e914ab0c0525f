import "./gallery.css";
import { createRoot } from "react-dom/client";
import { Kit } from "../kit.tsx";
import { Buttons } from "./buttons.tsx";

const texts = {
  close: "Close",
  clear: "Clear",
  cancel: "Cancel",
  confirm: "Confirm",
  loading: "Loading...",
  noResults: "No results",
  remove: (entry: string) => `Remove ${entry}`,
  toggleSidebar: "Toggle sidebar",
  expand: "Expand",
  collapse: "Collapse",
  notifications: "Notifications",
};

createRoot(document.getElementById("root") as HTMLElement).render(
  <Kit texts={texts}>
    <Buttons />
  </Kit>,
);
