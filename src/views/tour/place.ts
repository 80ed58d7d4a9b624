import { clamp } from '../../foundation/helpers';

/** Where the tour's card stands beside what is lit, in pixels of the window. */

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

const WIDEST = 340;
const GAP = 14;
const EDGE = { side: 12, end: 8 };
const AROUND = 6;
/** Where the title of a pane begins and ends, below the pane's edge. */
const TITLE = { top: 20, bottom: 48 };

export function getSpotlightBounds({ left, top, width, height }: Box): Box {
  return { left: left - AROUND, top: top - AROUND, width: width + 2 * AROUND, height: height + 2 * AROUND };
}

export function getTourCardWidth(windowWidth: number): number {
  return Math.min(WIDEST, windowWidth - 2 * EDGE.side);
}

/** Under it where there is room, else above. Where that would hide its title, over its foot. */
export function getTourCardPosition(
  lit: Box,
  height: number,
  screen: { width: number; height: number; above: number },
): { left: number; top: number; above: boolean } {
  const width = getTourCardWidth(screen.width);
  const under = lit.top + lit.height + GAP;
  const highest = EDGE.end + screen.above;
  const lowest = screen.height - EDGE.end - height;
  // What ends outside the window has its foot hidden anyway: there the whole head stays free.
  const free = lit.top + lit.height > screen.height ? 0 : TITLE.top;
  const overFoot = highest + height > lit.top + free && lowest > lit.top + TITLE.bottom;
  const above = under >= lowest && !overFoot;
  return {
    left: clamp(lit.left + (lit.width - width) / 2, EDGE.side, screen.width - width - EDGE.side),
    top: above ? Math.max(highest, lit.top - GAP - height) : Math.min(under, lowest),
    above,
  };
}
