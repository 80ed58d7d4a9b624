/** Where the overview's first card ends, on which a scene stands its horizon. */

/** The page writes `--horizon` this far above the card's lower edge. */
const ABOVE_EDGE = 18;
const HIGHEST = 80;

export interface Hero {
  /** The card's lower edge with the view at its top; the last that made sense, and null before the first. */
  bottom(): number | null;
  stop(): void;
}

/** `moved` hears of every change, so that a sleeping scene follows. Nothing is measured here: the page has done that. */
export function followHero(moved: () => void): Hero {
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
  return { bottom: () => bottom, stop: () => watch.disconnect() };
}
