/**
 * The interface to the drawn city: what it is given and what it returns. The drawn city replaces a wallpaper whose
 * pictures fail to load, and only then its code is loaded: `drawn/city.ts` exports it as `drawnCity`. Everything is in
 * CSS pixels.
 */
import type { Rgb } from '../scene/colours';
import type { CanvasContext } from '../stage/canvas';
import type { Wall } from './pictures';

export type SkyColours = readonly [top: Rgb, middle: Rgb, horizon: Rgb];

/** All the data from which the drawn city is painted. */
export interface DrawnCityInput {
  wall: Wall;
  width: number;
  height: number;
  /** The height of the river's line in whole pixels, and of the higher one in the view with the bridge. */
  lines: { river: number; bridge: number };
  /** Whether it is a small picture on the themes page. */
  small: boolean;
  sky: SkyColours;
  /** The evening light from 0 to 1, the sun's altitude in degrees, and whether it is a white night. */
  lit: number;
  alt: number;
  white: boolean;
  weather: Readonly<Record<'cloud' | 'dark', number>>;
  /** Whether graffiti are shown. If their font isn't loaded yet, the scene is painted again once it is. */
  graffiti: boolean;
}

/** The position of the skyline: a point at x `u` and height `v` is at (x0 + u·k, horizon − v·k) in the window. */
export interface Panorama {
  horizon: number;
  k: number;
  x0: number;
}

/** The places in the drawn city that moving things need. */
export interface DrawnView extends Panorama {
  /**
   * The bridge: the height of its underside, the x of its middle, the length of a leaf, and the thickness of the road.
   */
  bridge?: { y: number; c: number; gap: number; deck: number };
  /** The x of each lamp post on the bridge. */
  posts?: readonly number[];
  /** The courtyard's back wall: its middle, top, foot, left and right edge. */
  yard?: { vx: number; top: number; ground: number; bl: number; br: number };
  /** The vanishing point of the avenue. */
  road?: { vx: number; hy: number };
}

export interface DrawnCity {
  /**
   * Paints everything that stands still, from the sky to the ground. The haze of light mode, water and moving things
   * are added later.
   */
  drawView(pen: CanvasContext, setting: DrawnCityInput): DrawnView;
  /**
   * Draws the bridge's two leaves, raised by `up` from 0 to 1. `t` is in seconds. Does nothing in a view without a
   * bridge.
   */
  drawSpans(pen: CanvasContext, view: DrawnView, sky: SkyColours, up: number, t: number): void;
  /** For the splash screen: paints the skyline with its lights in a white night, without sky or river. */
  drawFarBank(pen: CanvasContext, panorama: Panorama, sky: SkyColours): void;
}
