import { type ClassNameValue, twMerge } from "tailwind-merge";

/** Joins class names; of two that set the same property, the later one wins, so a screen can adjust any control. */
export function classNames(...names: ClassNameValue[]): string {
  return twMerge(...names);
}
