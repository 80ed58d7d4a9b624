import type { Point3D } from '../../../src/themes/scene/projection';
import type { Ripples } from '../tracer/reflection';
import type { Site } from '../tracer/site';
import type { Light } from '../tracer/weather';

/** A place in the city, and how its pictures are rendered. */
export interface View {
  build(site: Site): void;
  /** The direction of the sun. */
  sun: Point3D;
  ripples?: Ripples;
  /** The opacity of the water at a height, which is given as a share of the picture's height. */
  waterAlpha?: (down: number) => number;
  brightness?: Partial<Record<Light, number>>;
  /** How often a path of light is reflected before it ends. */
  bounces: number;
  /** The number of rays per pixel of the large copy. */
  rays: number;
  /** The distances over which the grain is smoothed: short for distant details, long for near walls. */
  smoothing: readonly number[];
}

export const WET_STREET: Ripples = { streak: 0.09, swell: 0.012, width: 0.5, count: 60 };
