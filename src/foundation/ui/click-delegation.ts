/**
 * Maps a button's data attribute to its click handler: "vshare" for `data-vshare`. The handler receives the attribute's
 * value.
 */
export type ClickHandlers = Readonly<
  Record<string, (value: string, button: HTMLElement, event: MouseEvent) => unknown>
>;

/**
 * Finds the closest ancestor of the clicked element that matches, within `root` or the element that listens. Never
 * returns the page's root element, because themes set data attributes there.
 */
export function findClosestTarget(
  { target, currentTarget }: Event,
  selector: string,
  root: EventTarget | null = currentTarget,
): HTMLElement | null {
  const found = target instanceof Element ? target.closest<HTMLElement>(selector) : null;
  return found && !found.matches(':root') && (!(root instanceof Node) || root.contains(found)) ? found : null;
}

/** Returns the handler of the first attribute that the clicked element or an ancestor has; null if there is none. */
export function findClickHandler(event: MouseEvent, handlers: ClickHandlers, root?: Element): (() => void) | null {
  for (const [name, act] of Object.entries(handlers)) {
    const button = findClosestTarget(event, `[data-${name}]`, root);
    if (button) return () => void act(button.dataset[name] ?? '', button, event);
  }
  return null;
}

/** Creates a single click listener for a whole list of buttons. */
export function delegateClicks(handlers: ClickHandlers): (event: MouseEvent) => void {
  return (event) => findClickHandler(event, handlers)?.();
}
