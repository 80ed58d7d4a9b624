/**
 * What a bake hands to the drawn city and gets back. The drawn city stands in for a wallpaper whose pictures were refused,
 * and only then is it fetched: `drawn/city.ts` exports it as `drawnCity`. All is in layout pixels.
 */
import type { Rgb } from '../scene/colours';
import type { Pen } from '../stage/brush';
import type { Wall } from './pictures';

export type Sky = readonly [top: Rgb, middle: Rgb, horizon: Rgb];

/** All that a bake of the drawn city reads. */
export interface Setting {
  wall: Wall;
  width: number;
  height: number;
  /** The river's line in whole pixels, and the higher one of the view with the bridge. */
  lines: { river: number; bridge: number };
  /** A wallpaper's small picture on the themes page. */
  small: boolean;
  sky: Sky;
  /** The evening light from 0 to 1, the sun's altitude in degrees, and whether the night is a white one. */
  lit: number;
  alt: number;
  white: boolean;
  weather: Readonly<Record<'cloud' | 'dark', number>>;
  /** The bake has asked for the spray font, and comes again when it is there. */
  graffiti: boolean;
}

/** A point of the skyline at x `u` and height `v` lies at (x0 + u·k, horizon − v·k). */
export interface Panorama {
  horizon: number;
  k: number;
  x0: number;
}

/** Where the drawn view has put what the moving things need. */
export interface DrawnView extends Panorama {
  /** The deck's underside, the middle of the opening, a leaf's length and the deck's thickness. */
  bridge?: { y: number; c: number; gap: number; deck: number };
  /** The x of each lamp post on the bridge. */
  posts?: readonly number[];
  /** The back wall: its middle, top, foot, left and right edge. */
  yard?: { vx: number; top: number; ground: number; bl: number; br: number };
  /** The avenue's vanishing point. */
  road?: { vx: number; hy: number };
}

export interface DrawnCity {
  /** Paints all that stands still, from the sky to the ground. The veil of the light look, water and life come after. */
  drawView(pen: Pen, setting: Setting): DrawnView;
  /** The bridge's two leaves, raised by `up` from 0 to 1, at `t` seconds; nothing in a view without a bridge. */
  drawSpans(pen: Pen, view: DrawnView, sky: Sky, up: number, t: number): void;
  /** For the splash: the spires' glow and the skyline in the lights of a white night, without sky or river. */
  drawFarBank(pen: Pen, panorama: Panorama, sky: Sky): void;
}
