/**
 * The positions of the page's bars, which animated themes need: the sky begins at the top bar, and leaves and
 * snowflakes come to lie on the tab bar.
 */

export interface PageOutlines {
  width: number;
  height: number;
  /**
   * The line on which leaves and snowflakes come to lie: its distance from the window's top, and its left and right
   * end.
   */
  ground: number;
  gx0: number;
  gx1: number;
  /**
   * `top` is where the sky begins: the top bar's upper edge, below the workspace's tabs. `sky` is the top bar's height.
   */
  top: number;
  sky: number;
  /**
   * The greatest `x` at which the sun or moon may be. Further right, the connection status in the top bar would hide
   * it.
   */
  skyEnd: number;
  /** The `y` of the horizon in the backdrop picture, and the `x` of the picture's landmark. */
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

/**
 * Computes the positions from the bounding boxes of the bars. A bar that is missing or has no height isn't displayed,
 * and default positions are used for it.
 */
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

/** Measures the bars of the page as it is displayed now, and returns the positions that follow from them. */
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

/**
 * Converts `across`, a share of the window's width, to pixels. Returns at most `skyEnd`, so that the sun or moon isn't
 * hidden.
 */
export const limitToFreeSky = ({ width, skyEnd }: PageOutlines, across: number): number =>
  Math.min(across * width, skyEnd);

/**
 * Returns the position of the sun or moon, with `y` counted from the top of the sky. On a phone, `across` and `down`
 * are ignored: the title and the total fill the top of the sky, so the sun or moon is placed lower, just above the
 * roofs of the backdrop.
 */
export function placeSunOrMoon(outlines: PageOutlines, across: number, down: number): WindowPoint {
  const { width, top, horizon } = outlines;
  if (width < PHONE_WIDTH) return { x: 0.5 * width, y: horizon - OVER_THE_ROOFS - top };
  return { x: limitToFreeSky(outlines, across), y: down };
}

/**
 * Returns whether a leaf or snowflake can come to lie at `x`. The last 4 pixels at each end of the line are left free.
 */
export const isOverGround = ({ gx0, gx1 }: PageOutlines, x: number): boolean => x > gx0 + 4 && x < gx1 - 4;
