/**
 * Whether a key press may trigger something that belongs to the whole page, such as "Enter allows, Escape rejects" or
 * a shortcut. Every page-wide key handler asks this first; otherwise the Escape that closes a menu also rejects, and
 * the Enter that picks a menu entry answers twice.
 */
export function pageKeyIsFree(event: KeyboardEvent): boolean {
  if (event.defaultPrevented || event.repeat || event.isComposing) return false;
  if (layerIsOpen()) return false;
  const target = event.target instanceof Element ? event.target : null;
  // A plain key is text for a field; with Ctrl or Cmd it is a command wherever the cursor stands.
  const isCommand = event.ctrlKey || event.metaKey;
  if (!isCommand && target && takesText(target)) return false;
  // The focused control gets the keys that press it.
  return !(PRESSING_KEYS.has(event.key) && target?.closest(PRESSABLE));
}

/** Whether the key press is a letter of a text that begins; a space presses and scrolls, too. */
export function startsTyping(event: KeyboardEvent): boolean {
  return event.key.length === 1 && event.key !== " " && !event.ctrlKey && !event.metaKey;
}

/** Whether something lies over the page that has the keys for itself. */
export function layerIsOpen(): boolean {
  return document.querySelector(OPEN_LAYER) !== null;
}

/** Whether letters typed there are text: in a field, or in a page within the page. */
export function takesText(element: Element): boolean {
  return element.closest(EDITABLE) !== null;
}

// Menus, selects, popovers, dialogs and sheets; tooltips and toasts don't count.
const OPEN_LAYER = "[data-floating][data-open]";
const EDITABLE = "input, textarea, select, iframe, [contenteditable]:not([contenteditable='false'])";
const PRESSABLE =
  "button, a[href], summary, [role='button'], [role='link'], [role='tab'], [role='switch'], [role='checkbox'], [role='radio'], [role='option'], [role='treeitem']";
const PRESSING_KEYS = new Set(["Enter", " "]);
