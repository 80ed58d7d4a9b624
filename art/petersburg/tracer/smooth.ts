// Removes the grain of indirect light, by averaging neighbouring pixels that show the same surface.
import { DISTANCE, type Film, NORMAL, PLACE, SOLID, STRIDE } from './film';
import { CHANNELS } from './weather';

/**
 * The weight falls with the cube of `apart`: on a parallel surface offset by exactly `tolerance`,
 * `apart` is 2 and the weight an eighth of b's solid share.
 */
function kinship(layers: Float32Array, a: number, b: number, tolerance: number): number {
  let bend = 0;
  let step = 0;
  for (let axis = 0; axis < 3; axis++) {
    const normal = layers[a + NORMAL + axis];
    bend += (normal - layers[b + NORMAL + axis]) ** 2;
    // Only the offset along a's normal counts, so points on one plane match however far apart they
    // lie.
    step += normal * (layers[a + PLACE + axis] - layers[b + PLACE + axis]);
  }
  const apart = 1 + bend * 5 + (step / tolerance) ** 2;
  return layers[b + SOLID] / (apart * apart * apart);
}

function pass({ width, height, layers, focal }: Film, from: Float32Array, to: Float32Array, dx: number, dy: number) {
  const sum = new Float64Array(CHANNELS);
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const pixel = y * width + x;
      const at = pixel * STRIDE;
      let total = layers[at + SOLID];
      // Skipping pixels without solids avoids dividing by zero; their zero weight also keeps them
      // out of their neighbours' averages.
      if (total === 0) continue;
      for (let k = 0; k < CHANNELS; k++) sum[k] = from[pixel * CHANNELS + k] * total;
      // The tolerance grows with distance, as neighbouring pixels then lie further apart: at
      // distance 40 and focal 1000 it is 0.03 + 0.1 = 0.13.
      const tolerance = 0.03 + (2.5 * layers[at + DISTANCE]) / focal;
      for (let side = -1; side <= 1; side += 2) {
        const column = x + side * dx;
        const row = y + side * dy;
        if (column < 0 || column >= width || row < 0 || row >= height) continue;
        const other = row * width + column;
        const weight = 0.85 * kinship(layers, at, other * STRIDE, tolerance);
        total += weight;
        for (let k = 0; k < CHANNELS; k++) sum[k] += from[other * CHANNELS + k] * weight;
      }
      for (let k = 0; k < CHANNELS; k++) to[pixel * CHANNELS + k] = sum[k] / total;
    }
}

/** Each step averages pixels at this distance, first horizontally, then vertically. */
export function smooth(film: Film, steps: readonly number[]): Film {
  // A pass needs separate source and target, or later pixels would read averaged values. The
  // second pass writes back, so the given film itself changes.
  const between = new Float32Array(film.soft.length);
  for (const step of steps) {
    pass(film, film.soft, between, step, 0);
    pass(film, between, film.soft, 0, step);
  }
  return film;
}
