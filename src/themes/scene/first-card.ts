/** Finds the lower edge of the overview's first card, on which a scene places its horizon. */

/** The page sets `--horizon` to this many pixels above the card's lower edge. */
const ABOVE_EDGE = 18;
const HIGHEST = 80;

export interface FirstCardWatcher {
  /**
   * The y of the card's lower edge when the page is scrolled to its top. The last plausible value counts; null before
   * the first.
   */
  getBottom(): number | null;
  stop(): void;
}

/**
 * Watches the value that the page itself has measured. `moved` is called for every change, so that a scene that is
 * standing still is drawn again.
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
