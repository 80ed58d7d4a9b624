/** What a press does, by the data attribute of the button: "vshare" for `data-vshare`. It gets that attribute's value. */
export type Presses = Readonly<Record<string, (value: string, button: HTMLElement, event: MouseEvent) => unknown>>;

/** The answer of the first row whose attribute encloses the tapped point, inside `root` when one is given. */
export function answerTo(event: MouseEvent, presses: Presses, root?: Element): (() => void) | null {
  if (!(event.target instanceof Element)) return null;
  for (const [name, act] of Object.entries(presses)) {
    const button = event.target.closest<HTMLElement>(`[data-${name}]`);
    if (button && (!root || root.contains(button))) return () => void act(button.dataset[name] ?? '', button, event);
  }
  return null;
}

/** One listener for a whole list. */
export function pressesOf(presses: Presses): (event: MouseEvent) => void {
  return (event) => answerTo(event, presses)?.();
}
