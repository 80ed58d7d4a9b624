// Computes how much light a surface gets, in all three weathers at once.
import type { Point3D } from '../../../src/themes/scene/projection';
import { Lamplight } from './lamps';
import { Surface } from './material';
import { fraction } from './noise';
import type { Site } from './site';
import { CHANNELS, DULL, NIGHT, sky, SUNLIGHT } from './weather';
import { Ray, World } from './world';

const SUN_WIDTH = 0.009;
const LAMP_WIDTH = 0.25;
/** Shadow rays end this far before a lamp, so that the lamp's own glass throws no shadow. */
const LAMP_GLASS = 0.55;
/** The share of the sky's light that is assumed to reach the last surface of a path. */
const LAST_GUESS = 0.3;
/** A material that reflects more than this counts as metal. */
const METAL = 0.5;
const MIRRORED_WITHIN = 60;

export class Shading {
  readonly world: World;
  /** Indirect light, computed from random paths. It is grainy and is smoothed later. */
  readonly soft = new Float64Array(CHANNELS);
  /** Light that needs no smoothing: sunlight, reflections, and the surface's own glow. */
  readonly sharp = new Float64Array(CHANNELS);
  private readonly lamps: Lamplight;
  private readonly sun: Float64Array;
  private readonly ray = new Ray();
  private readonly further = new Surface();
  private readonly carried = new Float64Array(3);

  constructor(
    site: Site,
    sun: Point3D,
    private readonly bounces: number,
  ) {
    this.world = new World(site);
    this.lamps = new Lamplight(site.lamps);
    this.sun = Float64Array.from(sun, (part) => part / Math.hypot(...sun));
  }

  /**
   * Computes `soft` and `sharp`. The two random numbers, from 0 to 1, decide everything that is chosen at random, so
   * that neighbouring pixels choose differently.
   */
  shade(surface: Surface, seenBy: Ray, lotA: number, lotB: number): void {
    const { soft, sharp } = this;
    for (let k = 0; k < CHANNELS; k++) soft[k] = sharp[k] = 0;
    const sun = this.sunOn(surface, lotA, lotB);
    sharp[0] = sun * SUNLIGHT[0] * surface.r;
    sharp[1] = sun * SUNLIGHT[1] * surface.g;
    sharp[2] = sun * SUNLIGHT[2] * surface.b;
    const { glow } = surface.material;
    if (glow) for (let c = 0; c < 3; c++) sharp[NIGHT + c] = glow[c] * surface.glow;
    if (this.lampsReach(surface, lotA, lotB)) for (let c = 0; c < 3; c++) soft[NIGHT + c] = this.lamps.sum[c];
    if (surface.shine > 0) this.gleam(surface, seenBy, sun > 0);
    this.wander(surface, lotA, lotB);
  }

  private sunOn(surface: Surface, lotA: number, lotB: number): number {
    const { sun } = this;
    const facing = surface.nx * sun[0] + surface.ny * sun[1] + surface.nz * sun[2];
    if (facing <= 0) return 0;
    const ray = this.ray.from(surface);
    ray.toward(sun[0] + (lotA - 0.5) * SUN_WIDTH, sun[1] + (lotB - 0.5) * SUN_WIDTH, sun[2]);
    return this.world.hits(ray, true) ? 0 : facing;
  }

  private lampsReach(surface: Surface, lotA: number, lotB: number): boolean {
    const lamp = this.lamps.fallOn(surface, fraction(lotA + lotB));
    if (!lamp) return false;
    const dx = lamp.x - surface.x + (lotA - 0.5) * LAMP_WIDTH;
    const dy = lamp.y - surface.y + (lotB - 0.5) * LAMP_WIDTH;
    const dz = lamp.z - surface.z;
    const length = Math.sqrt(dx * dx + dy * dy + dz * dz) - LAMP_GLASS;
    return !this.world.hits(this.ray.from(surface).toward(dx, dy, dz, length), true);
  }

  /**
   * The reflections on a polished surface: the sky, the sun, the lamps, and neighbouring things in approximate light.
   */
  private gleam(surface: Surface, seenBy: Ray, sunlit: boolean): void {
    const { sharp, sun, ray, further } = this;
    const facing = seenBy.dx * surface.nx + seenBy.dy * surface.ny + seenBy.dz * surface.nz;
    const x = seenBy.dx - 2 * facing * surface.nx;
    const y = seenBy.dy - 2 * facing * surface.ny;
    const z = seenBy.dz - 2 * facing * surface.nz;
    const toSun = Math.max(0, x * sun[0] + y * sun[1] + z * sun[2]);
    const glint = sunlit ? 0.45 * toSun ** 2 + 3.5 * toSun ** 16 : 0;
    // The light of the lamps is only known as a sum, without a direction. Metal therefore reflects this light as if it
    // came from one fixed direction, slightly below the horizon.
    const sheen = surface.shine > METAL ? 2.4 * Math.max(0, z * 0.8 - x * 0.55 - y * 0.1) ** 5 : 0;
    const blocked = this.world.hits(ray.from(surface).toward(x, y, z, MIRRORED_WITHIN));
    if (blocked) this.world.describe(ray, further);
    const scale = surface.shine / Math.max(surface.r, surface.g, surface.b);
    for (let k = 0; k < CHANNELS; k++) {
      const c = k % 3;
      const seen = blocked ? further.part(c) * sky(k, 0.1) * 0.8 : sky(k, y + 0.05);
      const direct = k < 3 ? glint * SUNLIGHT[c] : k >= NIGHT ? sheen * this.lamps.sum[c] : 0;
      sharp[k] += surface.part(c) * scale * (seen + direct);
    }
  }

  /** Follows one random path away from the surface and collects the light along it. */
  private wander(start: Surface, lotA: number, lotB: number): void {
    const { soft, ray, further, carried } = this;
    carried[0] = carried[1] = carried[2] = 1;
    let surface = start;
    for (let bounce = 0; bounce < this.bounces; bounce++) {
      // The normal plus a random point on the unit sphere gives a cosine-weighted direction, as diffuse reflection
      // requires.
      const height = 2 * lotA - 1;
      const ring = Math.sqrt(1 - height * height) * 0.999;
      const angle = 2 * Math.PI * lotB;
      ray.from(surface);
      ray.toward(surface.nx + ring * Math.cos(angle), surface.ny + height * 0.999, surface.nz + ring * Math.sin(angle));
      if (!this.world.hits(ray)) {
        // Even under clouds the side of the sky with the sun is brighter; otherwise the walls would look flat.
        const side = 1 + 1.1 * (ray.dx * this.sun[0] + ray.dz * this.sun[2] * 0.3);
        for (let k = 0; k < CHANNELS; k++)
          soft[k] += carried[k % 3] * sky(k, ray.dy) * (k >= DULL && k < NIGHT ? side : 1);
        return;
      }
      this.world.describe(ray, (surface = further));
      carried[0] *= surface.r;
      carried[1] *= surface.g;
      carried[2] *= surface.b;
      lotA = fraction(lotA * 37.31 + lotB * 11.7);
      lotB = fraction(lotB * 53.17 + lotA * 7.3);
      const sun = this.sunOn(surface, lotA, lotB);
      for (let c = 0; c < 3; c++) soft[c] += carried[c] * sun * SUNLIGHT[c];
      if (bounce === 0 && this.lampsReach(surface, lotA, lotB))
        for (let c = 0; c < 3; c++) soft[NIGHT + c] += carried[c] * Math.min(1.5, this.lamps.sum[c]);
    }
    for (let k = 0; k < CHANNELS; k++) soft[k] += carried[k % 3] * sky(k, 0.3) * LAST_GUESS;
  }
}
