/** Finds the lower edge of the overview's first card, because a scene places its horizon just above that edge. */

/** The overview sets the CSS property `--horizon` to a y that is this many pixels above the card's lower edge. */
const ABOVE_EDGE = 18;
const HIGHEST = 80;

export interface FirstCardWatcher {
  /**
   * Returns the y of the card's lower edge when the page is scrolled to its top. Implausible values are ignored, and
   * null is returned until there is a plausible one.
   */
  getBottom(): number | null;
  stop(): void;
}

/**
 * Watches the position of the overview's first card, which the page writes into `--horizon`. `moved` is called after
 * every change, so that a scene without animation is drawn again.
 */
export function followFirstCard(moved: () => void): FirstCardWatcher {
  const root = document.documentElement;
  let bottom: number | null = null;

  function read(): boolean {
    const y = Number.parseFloat(root.style.getPropertyValue('--horizon')) + ABOVE_EDGE;
    if (y === bottom || !(y > HIGHEST && y < innerHeight)) return false;
    bottom = y;
    return true;
  }

  read();
  const watch = new MutationObserver(() => void (read() && moved()));
  watch.observe(root, { attributeFilter: ['style'] });
  return { getBottom: () => bottom, stop: () => watch.disconnect() };
}
