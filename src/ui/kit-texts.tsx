import { createContext, type ReactNode, useContext } from "react";

/** The few words that controls say by themselves. The app fills them in its language. */
export interface KitTexts {
  close: string;
  clear: string;
  cancel: string;
  confirm: string;
  loading: string;
  noResults: string;
  /** Name of the button that takes an entry out of a list, for example of the chip "reason-large". */
  remove: (entry: string) => string;
  /** Name of the button that shows or hides the sidebar */
  toggleSidebar: string;
  /** Names of the small arrow that folds a section */
  expand: string;
  collapse: string;
  /** Name of the region that holds the toasts. */
  notifications: string;
}

const Texts = createContext<KitTexts | null>(null);

export function KitTextsProvider({ texts, children }: { texts: KitTexts; children: ReactNode }) {
  return <Texts value={texts}>{children}</Texts>;
}

export function useKitTexts(): KitTexts {
  const texts = useContext(Texts);
  if (!texts) throw new Error("Controls need the texts of <Kit> around them");
  return texts;
}
