/** A menu, palette or other floating element. Only one popover is open at a time. */
interface Popover {
  element: Element;
  anchor: Element | null;
  close: () => void;
}

let openPopover: Popover | null = null;

export function isPopoverOpen(): boolean {
  return openPopover !== null;
}

/**
 * Must be called before a popover opens. Closes the popover that is open. Returns false if that popover has the same
 * anchor, because the click was then only meant to close it.
 */
export function closeOtherPopover(anchor?: Element | null): boolean {
  const last = openPopover;
  if (!last) return true;
  openPopover = null;
  try {
    last.close();
  } catch (error) {
    console.warn('floating list', error);
  }
  return !anchor || last.anchor !== anchor;
}

/** Registers a popover that has opened, so that it is closed when another one opens. */
export function registerPopover(element: Element, anchor: Element | null, close: () => void): void {
  openPopover = { element, anchor, close };
}

/** Must be called when a popover has closed. */
export function unregisterPopover(element: Element): void {
  if (openPopover?.element === element) openPopover = null;
}

/** Closes the popover whose anchor is inside an element that is being removed. */
export function closePopoverAnchoredIn(removedElement: Element): void {
  if (openPopover?.anchor && removedElement.contains(openPopover.anchor)) closeOtherPopover();
}

/** Closes the open popover. Returns false if there was none. */
export function closePopover(): boolean {
  const was = openPopover !== null;
  closeOtherPopover();
  return was;
}
