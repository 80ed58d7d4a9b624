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
  target: Box,
  height: number,
  screen: { width: number; height: number; above: number },
): { left: number; top: number; above: boolean } {
  const width = getTourCardWidth(screen.width);
  const topBelowTarget = target.top + target.height + GAP;
  const minTop = EDGE.end + screen.above;
  const maxTop = screen.height - EDGE.end - height;
  // The lower part of an element that continues outside the window is hidden anyway, so the tour's card must not cover
  // the space above its title either.
  const visibleTop = target.top + target.height > screen.height ? 0 : TITLE.top;
  const coversBottom = minTop + height > target.top + visibleTop && maxTop > target.top + TITLE.bottom;
  const isAbove = topBelowTarget >= maxTop && !coversBottom;
  return {
    left: clamp(target.left + (target.width - width) / 2, EDGE.side, screen.width - width - EDGE.side),
    top: isAbove ? Math.max(minTop, target.top - GAP - height) : Math.min(topBelowTarget, maxTop),
    above: isAbove,
  };
}
