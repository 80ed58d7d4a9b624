/** With Ctrl or Command an instrument goes to its own tab; else it takes the active chart's place. */
export function placeFor({ ctrlKey, metaKey }: Pick<MouseEvent, 'ctrlKey' | 'metaKey'>): {
  here?: true;
  newTab?: true;
} {
  return ctrlKey || metaKey ? { newTab: true } : { here: true };
}

/** Ticks come in pairs and bursts; the answered function lets one through in 900 ms. */
export function paced(run: () => void): () => void {
  let last = -Infinity;
  return () => {
    if (performance.now() - last <= 900) return;
    last = performance.now();
    run();
  };
}
