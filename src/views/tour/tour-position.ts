import { clamp } from '../../foundation/helpers';

/** The position and size of an element in pixels, relative to the window. */
type Bounds = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

const MAX_CARD_WIDTH = 340;
const GAP = 14;
const WINDOW_MARGIN = { side: 12, end: 8 };
const SPOTLIGHT_MARGIN = 6;
/** Where the title of a highlighted card begins and ends, in pixels from the card's top edge. */
const TITLE_ZONE = { top: 20, bottom: 48 };

export function getSpotlightBounds({ left, top, width, height }: Bounds): Bounds {
  return {
    left: left - SPOTLIGHT_MARGIN,
    top: top - SPOTLIGHT_MARGIN,
    width: width + 2 * SPOTLIGHT_MARGIN,
    height: height + 2 * SPOTLIGHT_MARGIN,
  };
}

export function getTourCardWidth(windowWidth: number): number {
  return Math.min(MAX_CARD_WIDTH, windowWidth - 2 * WINDOW_MARGIN.side);
}

/**
 * Returns the position of the tour's card: below the highlighted element if there is room, otherwise above it. If a
 * card above would cover the element's title, the card covers the element's lower part instead.
 */
export function getTourCardPosition(
  target: Bounds,
  cardHeight: number,
  screen: { width: number; height: number; above: number },
): { left: number; top: number; above: boolean } {
  const width = getTourCardWidth(screen.width);
  const topBelowTarget = target.top + target.height + GAP;
  const minTop = WINDOW_MARGIN.end + screen.above;
  const maxTop = screen.height - WINDOW_MARGIN.end - cardHeight;
  // If the element continues below the window, its lower part is hidden anyway and may be covered. The card is then
  // placed above the element only if it covers nothing of the element.
  const visibleTop = target.top + target.height > screen.height ? 0 : TITLE_ZONE.top;
  const coversBottom = minTop + cardHeight > target.top + visibleTop && maxTop > target.top + TITLE_ZONE.bottom;
  const isAbove = topBelowTarget >= maxTop && !coversBottom;
  return {
    left: clamp(
      target.left + (target.width - width) / 2,
      WINDOW_MARGIN.side,
      screen.width - width - WINDOW_MARGIN.side,
    ),
    top: isAbove ? Math.max(minTop, target.top - GAP - cardHeight) : Math.min(topBelowTarget, maxTop),
    above: isAbove,
  };
}
