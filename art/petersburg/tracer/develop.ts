// Turns the rendered light into pixels: adds reflections and the glow around lights, and compresses bright areas so
// that they keep their detail.
import type { Pixels } from '../../studio/set';
import { type Film, STRIDE, WATER, WET } from './film';
import { clamp, interpolate } from './noise';
import { Plate, solidsOf } from './plate';
import type { Reflection } from './reflection';
import { type Light, WEATHER } from './weather';

/**
 * Develops a film for one light. `developFilm` gets a plate of four numbers per pixel, three
 * colours weighted by coverage and the coverage itself, and adds reflections to it. The glow is
 * computed after that, so bright reflections glow too. Only then are colours divided by coverage,
 * exposed and turned into bytes.
 */
export interface Finish {
  reflection?: Reflection;
  /** The opacity of the water at a height, which is given as a share of the picture's height. */
  waterAlpha?: (down: number) => number;
  brightness?: number;
}

/** The glow is computed on a picture that is this many times smaller. */
const COARSE = 4;

function addReflections(plate: Plate, film: Film, light: Light, reflection: Reflection): void {
  const { width, height, layers, focal, camera } = film;
  const { rain, deep } = WEATHER[light];
  for (let pixel = 0; pixel < width * height; pixel++) {
    const water = layers[pixel * STRIDE + WATER];
    const wet = layers[pixel * STRIDE + WET];
    if (water === 0 && wet === 0) continue;
    const x = pixel % width;
    // Wetness up to 1 is damp ground; what exceeds 1 counts as puddle.
    const puddle = clamp(wet - 1);
    // `look` must come first: `steepness`, `slope` and `colour` are read from the same object
    // afterwards and belong to this pixel.
    reflection.look(camera.view[0] + (x + 0.5) / focal, camera.view[1] + ((pixel - x) / width + 0.5) / focal, puddle);
    // Near 1 for a flat view across the surface and near 0 for a steep one. Water then mirrors
    // between 0.9 and 0.3 of the reflected colour.
    const grazing = (1 - clamp(reflection.steepness + (water > 0 ? reflection.slope * 0.22 : 0))) ** 4;
    const onWater = interpolate(0.3, 0.9, grazing);
    // Damp ground counts only as far as the weather is rainy, while a full puddle is soaked in any
    // weather.
    const soaked = interpolate(Math.min(1, wet) * rain, 1, puddle);
    const onGround = soaked * interpolate(0.035 + puddle * 0.4, 0.75, grazing);
    for (let c = 0; c < 3; c++) {
      const ground = interpolate(plate.data[pixel * 4 + c] * (1 - 0.35 * soaked), reflection.colour[c], onGround);
      plate.data[pixel * 4 + c] = ground + water * interpolate(deep[c], reflection.colour[c], onWater);
    }
    plate.data[pixel * 4 + 3] += water;
  }
}

function glowOf({ width, height, data }: Plate, focal: number): Plate {
  const bright = new Plate(Math.ceil(width / COARSE), Math.ceil(height / COARSE));
  for (let pixel = 0; pixel < width * height; pixel++) {
    const coarse = Math.floor(pixel / width / COARSE) * bright.width + Math.floor((pixel % width) / COARSE);
    // Only red above 0.3 feeds the glow. Dividing by 16 turns the sum over a 4 × 4 block into an
    // average.
    const share = clamp(data[pixel * 4] - 0.3) / COARSE ** 2;
    for (let c = 0; c < 3; c++) bright.data[coarse * 4 + c] += data[pixel * 4 + c] * share;
  }
  // The radius follows the focal length, so the glow covers the same part of the view at any
  // scale.
  const radius = () => (focal * 0.016) / COARSE;
  return bright.blurred(1, 0, radius).blurred(0, 1, radius);
}

function toByte(light: number): number {
  // Lifts middle tones and flattens bright ones: light 1 gives 0.73, which becomes byte 221. The
  // curve tends to 1.04, hence the clamp.
  const pressed = (light * (2.6 * light + 0.18)) / (light * (2.5 * light + 1.05) + 0.25);
  return 255 * clamp(pressed) ** (1 / 2.2);
}

export function developFilm(film: Film, light: Light, { reflection, waterAlpha, brightness = 1 }: Finish): Pixels {
  const { width, height, layers } = film;
  const plate = solidsOf(film, light);
  if (reflection) addReflections(plate, film, light, reflection);
  const glow = glowOf(plate, film.focal);
  const { bloom } = WEATHER[light];
  const around = new Float64Array(4);
  const data = new Uint8ClampedArray(width * height * 4);
  for (let y = 0; y < height; y++) {
    const seeThrough = 1 - (waterAlpha?.(y / height) ?? 1);
    for (let x = 0, pixel = y * width; x < width; x++, pixel++) {
      const covered = plate.data[pixel * 4 + 3];
      // Empty pixels stay transparent, and the division by coverage below never meets 0.
      if (covered === 0) continue;
      glow.read((x + 0.5) / COARSE, (y + 0.5) / COARSE, around);
      for (let c = 0; c < 3; c++)
        data[pixel * 4 + c] = toByte(
          (plate.data[pixel * 4 + c] / covered + around[c] * bloom) * brightness * WEATHER[light].exposure,
        );
      // Only the water's share turns transparent. With full coverage, half of it water at opacity
      // 0.6, alpha is 1 − 0.5 × 0.4 = 0.8, or 204.
      data[pixel * 4 + 3] = 255 * (covered - layers[pixel * STRIDE + WATER] * seeThrough);
    }
  }
  return { width, height, data };
}
