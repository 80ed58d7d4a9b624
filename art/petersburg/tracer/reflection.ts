// Turns the reflection in a perfect mirror into one in rippled water or on a wet street.
import { getCameraAxes, type CameraAxes } from '../../../src/themes/scene/projection';
import { DISTANCE, type Film, SOLID, STRIDE, WATER } from './film';
import { clamp, clouds, noise } from './noise';
import { type Plate, solidsOf } from './plate';
import { type Light, LIGHTS, sky, WEATHER } from './weather';

export interface Ripples {
  /** How long a reflected light is drawn out, and how far the waves shift it; both as tangents of an angle. */
  streak: number;
  swell: number;
  /** The width of a wave in metres, and how many waves there are between any distance and 2.7 times that distance. */
  width: number;
  count: number;
}

/**
 * How much of the sky's reflection is used. At night it is less, because the app paints a darker sky than the one that
 * lights the city here.
 */
const SKY_SHARE: Record<Light, number> = { day: 0.85, dull: 0.55, night: 0.35 };

export class Reflection {
  /** For the last pixel: the reflected colour, the slope of the wave, and the sine of the angle at which it is seen. */
  readonly colour = new Float64Array(4);
  slope = 0.5;
  steepness = 0.5;
  private readonly basis: CameraAxes;
  private readonly plate: Plate;
  /** How much waves move the reflection: 0 at the foot of the reflected thing, 1 for things far behind the water. */
  private readonly looseness: Plate;
  private readonly scratch = new Float64Array(4);

  constructor(
    private readonly film: Film,
    light: Light,
    private readonly ripples: Ripples,
  ) {
    const { width, height, layers, focal, camera } = film;
    this.basis = getCameraAxes(camera);
    const plate = solidsOf(film, light);
    const loose = solidsOf(film, light);
    for (let pixel = 0; pixel < width * height; pixel++) {
      const mirrors = layers[pixel * STRIDE + WATER];
      const open = mirrors - layers[pixel * STRIDE + SOLID];
      const fall = this.fallAt(camera.view[0] + (pixel % width) / focal, camera.view[1] + pixel / width / focal);
      for (let c = 0; c < 3; c++)
        plate.data[pixel * 4 + c] += open * SKY_SHARE[light] * sky(LIGHTS.indexOf(light) * 3 + c, fall);
      plate.data[pixel * 4 + 3] = mirrors;
      const behind = open > 0 ? 300 : layers[pixel * STRIDE + DISTANCE];
      loose.data[pixel * 4] = mirrors * clamp(0.12 + behind / (behind + camera.eye[1] / fall)) * clamp(fall * 9);
    }
    const looseness = (this.looseness = loose.blurred(0, 1, () => focal * 0.02).blurred(1, 0, () => focal * 0.012));
    this.plate = plate.blurred(
      0,
      1,
      (pixel) => looseness.data[pixel * 4] * ripples.streak * WEATHER[light].streak * focal,
    );
  }

  /** Computes the reflection in a direction. `calm` from 0 to 1 makes the waves smaller. */
  look(tx: number, ty: number, calm = 0): void {
    const { camera, focal } = this.film;
    const { swell, width, count } = this.ripples;
    const { colour, scratch } = this;
    this.steepness = this.fallAt(tx, ty);
    const distance = camera.eye[1] / (this.steepness * Math.sqrt(1 + tx * tx + ty * ty));
    const across = (tx * distance) / width;
    const away = Math.log(distance) * count + 0.9 * noise(across * 0.45, Math.log(distance) * count * 0.3);
    this.slope = 1.2 * clouds(across, away, 4) * (1 - calm);
    const x = (tx - camera.view[0]) * focal;
    const y = (ty - camera.view[1]) * focal;
    this.looseness.read(x, y, scratch);
    const thrown = scratch[0] * swell * focal;
    this.plate.read(
      x + noise(across * 0.6 + 40, away * 1.3) * thrown * 0.2 * (1 - calm),
      y + this.slope * thrown,
      colour,
    );
    // The reflection without waves is added with a small weight. It supplies the colour where a wave points at
    // something that has no reflection.
    this.plate.read(x, y, scratch);
    const weight = colour[3] + scratch[3] * 0.02 + 1e-6;
    for (let c = 0; c < 3; c++) colour[c] = (colour[c] + scratch[c] * 0.02) / weight;
  }

  private fallAt(tx: number, ty: number): number {
    const { forward, up } = this.basis;
    return Math.max(1e-3, (up[1] * ty - forward[1]) / Math.sqrt(1 + tx * tx + ty * ty));
  }
}
