/** What a press does, by the data attribute of the button: "vshare" for `data-vshare`. */
export type Presses = Readonly<Record<string, (value: string, button: HTMLElement) => unknown>>;

/** One listener for a whole list. The first row whose attribute encloses the tapped point acts. */
export function pressesOf(presses: Presses): (event: Event) => void {
  return ({ target }) => {
    for (const [name, act] of Object.entries(presses)) {
      const button = (target as Element).closest<HTMLElement>(`[data-${name}]`);
      if (button) return void act(button.dataset[name] ?? '', button);
    }
  };
}
