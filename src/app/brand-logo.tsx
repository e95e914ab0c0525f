/*
 * Shows the bundled icon, styled by the class it is given.
 */
import logo from "./icon.svg";

export function BrandLogo({ className }: { className: string }) {
  return <img src={logo} alt="" className={className} />;
}
