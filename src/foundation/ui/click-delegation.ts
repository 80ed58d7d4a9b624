/** What a press does, by the data attribute of the button: "vshare" for `data-vshare`. It gets that attribute's value. */
export type ClickHandlers = Readonly<
  Record<string, (value: string, button: HTMLElement, event: MouseEvent) => unknown>
>;

/**
 * What was pressed: from the tapped point upwards the first that is meant, and no further than the element that listens.
 * The page's root is no button even for what the whole document listens to: themes mark it with names of their own.
 */
export function closestTarget(
  { target, currentTarget }: Event,
  selector: string,
  root: EventTarget | null = currentTarget,
): HTMLElement | null {
  const found = target instanceof Element ? target.closest<HTMLElement>(selector) : null;
  return found && !found.matches(':root') && (!(root instanceof Node) || root.contains(found)) ? found : null;
}

/** The answer of the first row whose attribute encloses the tapped point, inside `root` or the element that listens. */
export function findClickHandler(event: MouseEvent, presses: ClickHandlers, root?: Element): (() => void) | null {
  for (const [name, act] of Object.entries(presses)) {
    const button = closestTarget(event, `[data-${name}]`, root);
    if (button) return () => void act(button.dataset[name] ?? '', button, event);
  }
  return null;
}

/** One listener for a whole list. */
export function delegateClicks(presses: ClickHandlers): (event: MouseEvent) => void {
  return (event) => findClickHandler(event, presses)?.();
}
