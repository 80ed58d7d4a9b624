// Sends rays through every pixel of a camera and stores what they hit, in layers that can be smoothed separately.
import { getCameraAxes, type PictureCamera } from '../../../src/themes/scene/projection';
import { Surface } from './material';
import { fraction, hash } from './noise';
import type { Shading } from './shading';
import { CHANNELS } from './weather';
import { Ray } from './world';

/**
 * The position of each layer among a pixel's numbers. The first two layers are shares of the pixel, the rest are
 * averages.
 */
export const SOLID = 0;
export const WATER = 1;
export const WET = 2;
export const DISTANCE = 3;
export const PLACE = 4;
export const NORMAL = 7;
export const COLOUR = 10;
export const SHARP = 13;
export const STRIDE = SHARP + CHANNELS;

/** The result of rendering a view, before it becomes pixels. */
export interface Film {
  camera: PictureCamera;
  width: number;
  height: number;
  /** The focal length in pixels of this film. */
  focal: number;
  layers: Float32Array;
  soft: Float32Array;
}

export interface Exposure {
  scale: number;
  /** The number of rays per pixel. */
  rays: number;
  /**
   * Renders what still water and wet ground would reflect. `WATER` is then the share of the pixel that reflects at all.
   */
  mirror?: boolean;
}

/** Steps with which any number of points are spread evenly over a square. */
const STEP_A = 0.754877666;
const STEP_B = 0.569840291;

function record({ layers, soft }: Film, pixel: number, surface: Surface, shading: Shading, distance: number): void {
  const at = pixel * STRIDE;
  layers[at + SOLID]++;
  layers[at + WET] += surface.wet;
  layers[at + DISTANCE] += distance;
  layers[at + PLACE] += surface.x;
  layers[at + PLACE + 1] += surface.y;
  layers[at + PLACE + 2] += surface.z;
  layers[at + NORMAL] += surface.nx;
  layers[at + NORMAL + 1] += surface.ny;
  layers[at + NORMAL + 2] += surface.nz;
  const matt = 1 - surface.shine * 0.8;
  layers[at + COLOUR] += surface.r * matt;
  layers[at + COLOUR + 1] += surface.g * matt;
  layers[at + COLOUR + 2] += surface.b * matt;
  for (let k = 0; k < CHANNELS; k++) {
    layers[at + SHARP + k] += shading.sharp[k];
    soft[pixel * CHANNELS + k] += shading.soft[k];
  }
}

function average({ layers, soft }: Film, pixel: number, rays: number): void {
  const at = pixel * STRIDE;
  const solid = layers[at + SOLID];
  layers[at + SOLID] /= rays;
  layers[at + WATER] /= rays;
  if (solid === 0) return;
  for (let k = WET; k < STRIDE; k++) layers[at + k] /= solid;
  for (let k = 0; k < CHANNELS; k++) soft[pixel * CHANNELS + k] /= solid;
}

export function exposeFilm(shading: Shading, camera: PictureCamera, { scale, rays, mirror = false }: Exposure): Film {
  const width = Math.round(camera.w * scale);
  const height = Math.round(camera.h * scale);
  const layers = new Float32Array(width * height * STRIDE);
  const soft = new Float32Array(width * height * CHANNELS);
  const film = { camera, width, height, focal: camera.f * scale, layers, soft };
  const { eye, forward, right, up } = getCameraAxes(camera);
  const origin = new Ray().from({ x: eye[0], y: eye[1], z: eye[2] });
  const { world } = shading;
  const ray = new Ray();
  const surface = new Surface();

  const sample = (x: number, y: number, n: number): void => {
    const pixel = y * width + x;
    const tx = camera.view[0] + (x + (n + 0.5) / rays) / film.focal;
    const ty = camera.view[1] + (y + fraction(0.5 / rays + n * 0.618034)) / film.focal;
    ray.from(origin);
    ray.toward(
      forward[0] + right[0] * tx - up[0] * ty,
      forward[1] - up[1] * ty,
      forward[2] + right[2] * tx - up[2] * ty,
    );
    if ((mirror && ray.dy >= 0) || !world.hits(ray)) return;
    world.describe(ray, surface);
    if (mirror) {
      if (!surface.material.water && surface.wet === 0) return;
      layers[pixel * STRIDE + WATER]++;
      if (!world.hits(ray.from(surface).toward(ray.dx, -ray.dy, ray.dz))) return;
      world.describe(ray, surface);
    } else if (surface.material.water) {
      layers[pixel * STRIDE + WATER]++;
      return;
    }
    surface.material.pattern?.(surface);
    // Each block of 4 × 4 pixels shares one evenly spread series of random numbers. Its rays therefore cover all
    // directions, and the smoothing can average them.
    const turn = ((y & 3) * 4 + (x & 3)) * rays + n;
    const lotA = fraction(hash(x >> 2, y >> 2) + turn * STEP_A);
    const lotB = fraction(hash(y >> 2, ~x >> 2) + turn * STEP_B);
    shading.shade(surface, ray, lotA, lotB);
    record(film, pixel, surface, shading, ray.length);
  };

  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      for (let n = 0; n < rays; n++) sample(x, y, n);
      average(film, y * width + x, rays);
    }
  return film;
}
