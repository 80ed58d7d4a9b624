/** The positions of the page's bars: the sky begins at the top bar, and falling things come to lie on the tab bar. */

export interface PageOutlines {
  width: number;
  height: number;
  /** The height of the line on which falling things come to lie, and the line's two ends. */
  ground: number;
  gx0: number;
  gx1: number;
  /** Where the sky begins, below the workspace's tabs, and how far below that the top bar ends. */
  top: number;
  sky: number;
  /** The right end of the space for the sun or moon; the market's state, which would hide them, is beyond. */
  skyEnd: number;
  /** The backdrop's horizon, and the x of its landmark. */
  horizon: number;
  motif: number;
}

const BESIDE_THE_STATUS = 84;

export interface WindowPoint {
  x: number;
  y: number;
}

type Box = Pick<DOMRect, 'top' | 'left' | 'right' | 'height'>;

interface Bars {
  topBar?: Box | undefined;
  tabBar?: Box | undefined;
  status?: Box | undefined;
}

/** Computes the positions from the boxes of the bars. A bar that isn't displayed has no height. */
export function computePageOutlines(
  width: number,
  height: number,
  { topBar, tabBar, status }: Bars = {},
  horizon = 300,
  motif = width / 2,
): PageOutlines {
  const skyEnd = status?.height ? status.left - BESIDE_THE_STATUS : width;
  const floor = tabBar?.height
    ? { ground: tabBar.top + 2, gx0: tabBar.left + 8, gx1: tabBar.right - 8 }
    : { ground: height - 3, gx0: 0, gx1: width };
  const ceiling = topBar?.height ? { top: topBar.top, sky: topBar.height } : { top: 0, sky: 70 };
  return { width, height, horizon, motif, skyEnd, ...floor, ...ceiling };
}

export const getElementBox = (selector: string): DOMRect | undefined =>
  document.querySelector(selector)?.getBoundingClientRect();

/** Measures the page's bars. */
export function measurePage(): PageOutlines {
  const { style } = document.documentElement;
  const written = (name: string): number | undefined => Number.parseFloat(style.getPropertyValue(name)) || undefined;
  const bars = {
    topBar: getElementBox('.topbar'),
    tabBar: getElementBox('.tabbar'),
    status: getElementBox('.status-pill'),
  };
  return computePageOutlines(innerWidth, innerHeight, bars, written('--horizon'), written('--motif'));
}

/** Windows narrower than this count as phones. */
export const PHONE_WIDTH = 600;
const OVER_THE_ROOFS = 76;

/** A share of the window's width in pixels, limited to the space for the sun or moon. */
export const limitToFreeSky = ({ width, skyEnd }: PageOutlines, across: number): number =>
  Math.min(across * width, skyEnd);

/**
 * Where the sun or moon hangs. On a phone the title and the total fill the top of the sky, so there it hangs low,
 * between them and the roofs.
 */
export function placeSunOrMoon(outlines: PageOutlines, across: number, down: number): WindowPoint {
  const { width, top, horizon } = outlines;
  if (width < PHONE_WIDTH) return { x: 0.5 * width, y: horizon - OVER_THE_ROOFS - top };
  return { x: limitToFreeSky(outlines, across), y: down };
}

/** Whether a falling thing can come to lie at `x`. The very ends of the line are left free. */
export const isOverGround = ({ gx0, gx1 }: PageOutlines, x: number): boolean => x > gx0 + 4 && x < gx1 - 4;
