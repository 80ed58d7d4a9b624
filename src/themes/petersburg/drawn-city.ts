/**
 * The interface of the drawn city, which is painted from simple shapes. It replaces a wallpaper or the splash screen if
 * their pictures fail to load. Its code, `drawnCity` in `drawn/city.ts`, is loaded only then. Positions and lengths are
 * in CSS pixels.
 */
import type { Rgb } from '../scene/colours';
import type { CanvasContext } from '../stage/canvas';
import type { Wall } from './pictures';

export type SkyColours = readonly [top: Rgb, middle: Rgb, horizon: Rgb];

export interface DrawnCityInput {
  wall: Wall;
  width: number;
  height: number;
  /**
   * The y of the far bank's waterline, in whole pixels. `bridge` is for the view with the drawbridge, where the line is
   * higher.
   */
  lines: { river: number; bridge: number };
  /** Whether the city is painted as a small preview for the themes page. */
  small: boolean;
  sky: SkyColours;
  /**
   * How strongly windows and lamps are lit, from 0 to 1; the sun's altitude in degrees; and whether it is a white
   * night.
   */
  lit: number;
  alt: number;
  white: boolean;
  weather: Readonly<Record<'cloud' | 'dark', number>>;
  /** Whether graffiti are shown. If their font isn't loaded yet, the scene is painted again once it is. */
  graffiti: boolean;
}

/**
 * Where the skyline is in the window, and its scale `k`. A point of the skyline at x `u` and height `v` is at (x0 +
 * u·k, horizon − v·k) in the window.
 */
export interface Panorama {
  horizon: number;
  k: number;
  x0: number;
}

/** The positions in the drawn city that are needed to draw moving things, such as the drawbridge. */
export interface DrawnView extends Panorama {
  /**
   * The drawbridge: the y of its underside, the x of its middle, the length of each movable half, and the thickness of
   * the road.
   */
  bridge?: { y: number; c: number; gap: number; deck: number };
  /** The x of each lamp post on the bridge. */
  posts?: readonly number[];
  /**
   * The courtyard's back wall: the x of its middle, the y of its top and its foot, and the x of its left and right
   * edge.
   */
  yard?: { vx: number; top: number; ground: number; bl: number; br: number };
  /** The vanishing point of the avenue. */
  road?: { vx: number; hy: number };
}

export interface DrawnCity {
  /**
   * Paints the still parts of a view, from the sky to the ground, and returns the positions that moving things need.
   * The haze of light mode, reflections in the water and moving things are drawn later.
   */
  drawView(pen: CanvasContext, setting: DrawnCityInput): DrawnView;
  /**
   * Draws the two halves of the drawbridge. `up` is how far they are raised, from 0 to 1, and `t` is the time in
   * seconds, for their blinking lights. Draws nothing in a view without a bridge.
   */
  drawSpans(pen: CanvasContext, view: DrawnView, sky: SkyColours, up: number, t: number): void;
  /** Paints the skyline for the splash screen, lit as in a white night, without sky or river. */
  drawFarBank(pen: CanvasContext, panorama: Panorama, sky: SkyColours): void;
}
