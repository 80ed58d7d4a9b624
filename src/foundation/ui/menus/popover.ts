/** One floating list (menu, popover, palette) is open at a time in the whole app. */
interface Floating {
  element: Element;
  anchor: Element | null;
  close: () => void;
}

let open: Floating | null = null;

export function isPopoverOpen(): boolean {
  return open !== null;
}

/** Asked before a list opens; false: the press only closed the list of this same anchor. */
export function popGate(anchor?: Element | null): boolean {
  const last = open;
  if (!last) return true;
  open = null;
  try {
    last.close();
  } catch (error) {
    console.warn('floating list', error);
  }
  return !anchor || last.anchor !== anchor;
}

export function popSet(element: Element, anchor: Element | null, close: () => void): void {
  open = { element, anchor, close };
}

/** The list closed by itself. */
export function popDone(element: Element): void {
  if (open?.element === element) open = null;
}

/** What hangs from a button that leaves the page leaves with it. */
export function closePopoverAnchoredIn(leaving: Element): void {
  if (open?.anchor && leaving.contains(open.anchor)) popGate();
}

export function closePop(): boolean {
  const was = open !== null;
  popGate();
  return was;
}
