import type { Point } from '../../../src/themes/scene/projection';
import type { Ripples } from '../tracer/reflection';
import type { Site } from '../tracer/site';
import type { Light } from '../tracer/weather';

/** A place, and how it is photographed. */
export interface View {
  build(site: Site): void;
  /** Toward the sun. */
  sun: Point;
  ripples?: Ripples;
  /** How opaque the water is at a share of the picture's height. */
  waterAlpha?: (down: number) => number;
  brightness?: Partial<Record<Light, number>>;
  bounces: number;
  /** Rays for each pixel of the large copy. */
  rays: number;
  /** The steps by which the grain is smoothed away: short for distant detail, long for near walls. */
  smoothing: readonly number[];
}

export const WET_STREET: Ripples = { streak: 0.09, swell: 0.012, width: 0.5, count: 60 };
