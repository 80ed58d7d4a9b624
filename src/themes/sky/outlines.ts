/** Where the page's bars stand: the sky hangs from the top bar, and what falls comes to lie on the tab bar. */

export interface Outlines {
  width: number;
  height: number;
  /** The line on which things come to lie, and its two ends. */
  ground: number;
  gx0: number;
  gx1: number;
  /** Where the sky begins, under the tabs of the workspace, and how far below that the top bar ends. */
  top: number;
  sky: number;
  /** How far right a disc may hang: there stands the market's state, and would hide it. */
  skyEnd: number;
  /** Where the painted place meets the page, and where its tall thing stands. */
  horizon: number;
  motif: number;
}

const BESIDE_THE_STATUS = 84;

export interface Place {
  x: number;
  y: number;
}

type Box = Pick<DOMRect, 'top' | 'left' | 'right' | 'height'>;

interface Bars {
  topBar?: Box | undefined;
  tabBar?: Box | undefined;
  status?: Box | undefined;
}

/** A bar that isn't displayed has no height. */
export function outlinesOf(
  width: number,
  height: number,
  { topBar, tabBar, status }: Bars = {},
  horizon = 300,
  motif = width / 2,
): Outlines {
  const skyEnd = status?.height ? status.left - BESIDE_THE_STATUS : width;
  const floor = tabBar?.height
    ? { ground: tabBar.top + 2, gx0: tabBar.left + 8, gx1: tabBar.right - 8 }
    : { ground: height - 3, gx0: 0, gx1: width };
  const ceiling = topBar?.height ? { top: topBar.top, sky: topBar.height } : { top: 0, sky: 70 };
  return { width, height, horizon, motif, skyEnd, ...floor, ...ceiling };
}

export const boxOf = (selector: string): DOMRect | undefined =>
  document.querySelector(selector)?.getBoundingClientRect();

export function measure(): Outlines {
  const { style } = document.documentElement;
  const written = (name: string): number | undefined => Number.parseFloat(style.getPropertyValue(name)) || undefined;
  const bars = { topBar: boxOf('.topbar'), tabBar: boxOf('.tabbar'), status: boxOf('.status-pill') };
  return outlinesOf(innerWidth, innerHeight, bars, written('--horizon'), written('--motif'));
}

export const PHONE = 600;
const OVER_THE_ROOFS = 76;

/** `across` is a share of the width. */
export const inSight = ({ width, skyEnd }: Outlines, across: number): number => Math.min(across * width, skyEnd);

/** Where a disc hangs in the sky. A phone's title and total fill its top, so there it stands low, between them and the roofs. */
export function perch(outlines: Outlines, across: number, down: number): Place {
  const { width, top, horizon } = outlines;
  if (width < PHONE) return { x: 0.5 * width, y: horizon - OVER_THE_ROOFS - top };
  return { x: inSight(outlines, across), y: down };
}

/** Nothing comes to lie on the very ends. */
export const overGround = ({ gx0, gx1 }: Outlines, x: number): boolean => x > gx0 + 4 && x < gx1 - 4;
