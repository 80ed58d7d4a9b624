import { clamp } from '../../foundation/helpers';

/** Calculates the position of the tour's card beside the highlighted element, in pixels of the window. */

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

const WIDEST = 340;
const GAP = 14;
const EDGE = { side: 12, end: 8 };
const AROUND = 6;
/** The area of the title inside a highlighted card, measured from the card's top edge. */
const TITLE = { top: 20, bottom: 48 };

export function getSpotlightBounds({ left, top, width, height }: Box): Box {
  return { left: left - AROUND, top: top - AROUND, width: width + 2 * AROUND, height: height + 2 * AROUND };
}

export function getTourCardWidth(windowWidth: number): number {
  return Math.min(WIDEST, windowWidth - 2 * EDGE.side);
}

/**
 * Returns the position of the tour's card: below the highlighted element if there is room, otherwise above it. If that
 * would cover the element's title, the card covers the element's lower part instead.
 */
export function getTourCardPosition(
  lit: Box,
  height: number,
  screen: { width: number; height: number; above: number },
): { left: number; top: number; above: boolean } {
  const width = getTourCardWidth(screen.width);
  const under = lit.top + lit.height + GAP;
  const highest = EDGE.end + screen.above;
  const lowest = screen.height - EDGE.end - height;
  // The lower part of an element that continues outside the window is hidden anyway, so the tour's card must not cover
  // the space above its title either.
  const free = lit.top + lit.height > screen.height ? 0 : TITLE.top;
  const overFoot = highest + height > lit.top + free && lowest > lit.top + TITLE.bottom;
  const above = under >= lowest && !overFoot;
  return {
    left: clamp(lit.left + (lit.width - width) / 2, EDGE.side, screen.width - width - EDGE.side),
    top: above ? Math.max(highest, lit.top - GAP - height) : Math.min(under, lowest),
    above,
  };
}
