/**
 * Click handlers by the data attribute of their buttons: the key "vshare" is for buttons that have `data-vshare`. A
 * handler receives the attribute's value.
 */
export type ClickHandlers = Readonly<
  Record<string, (value: string, button: HTMLElement, event: MouseEvent) => unknown>
>;

/**
 * Returns the clicked element or its closest ancestor that matches the selector, or null. Elements outside `root` don't
 * count; by default `root` is the element that has the listener. The page's root element is never returned, because
 * themes set data attributes there.
 */
export function findClosestTarget(
  { target, currentTarget }: Event,
  selector: string,
  root: EventTarget | null = currentTarget,
): HTMLElement | null {
  const found = target instanceof Element ? target.closest<HTMLElement>(selector) : null;
  return found && !found.matches(':root') && (!(root instanceof Node) || root.contains(found)) ? found : null;
}

/**
 * Returns a function that calls the handler of the clicked button, or null if no handler matches. If several match, the
 * first one in `handlers` is used.
 */
export function findClickHandler(event: MouseEvent, handlers: ClickHandlers, root?: Element): (() => void) | null {
  for (const [name, act] of Object.entries(handlers)) {
    const button = findClosestTarget(event, `[data-${name}]`, root);
    if (button) return () => void act(button.dataset[name] ?? '', button, event);
  }
  return null;
}

/**
 * Creates one click listener for an element that contains many buttons. The listener calls the handler of the clicked
 * button.
 */
export function delegateClicks(handlers: ClickHandlers): (event: MouseEvent) => void {
  return (event) => findClickHandler(event, handlers)?.();
}
