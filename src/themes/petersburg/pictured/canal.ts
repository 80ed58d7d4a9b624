/**
 * Animates the water of the canal in front of the Church of the Saviour. The water is cut out of the city's picture and
 * drawn behind it in shifted bands.
 */
import { rgba, WHITE } from '../../stage/canvas';
import type { Surface } from '../../stage/surfaces';
import { type CityFrame, copySurface } from '../scene';

/**
 * The highest alpha value of a water pixel. The water is half transparent in the picture, and everything solid is more
 * opaque.
 */
const MOST_OPAQUE = 235;
const FEWEST_ROWS = 4;
const SMALLEST = 8;

/** Makes the water's pixels opaque and all others transparent. Returns how many pixels the water has. */
export function maskWater(pixels: Uint8ClampedArray): number {
  let count = 0;
  for (let at = 3; at < pixels.length; at += 4) {
    const alpha = pixels[at] ?? 0;
    const wet = alpha > 0 && alpha <= MOST_OPAQUE;
    pixels[at] = wet ? 255 : 0;
    if (wet) count++;
  }
  return count;
}

/**
 * Returns the canvas's pixels from the row `top` down. They are read from a copy, because browsers may permanently stop
 * using the GPU for a canvas that is read often.
 */
function rowsOf(canvas: HTMLCanvasElement, top: number): ImageData {
  const size = { width: canvas.width, height: canvas.height - top };
  const pen = Object.assign(document.createElement('canvas'), size).getContext('2d', { willReadFrequently: true });
  if (!pen) throw new Error('no drawing surface');
  pen.drawImage(canvas, 0, -top);
  const rows = pen.getImageData(0, 0, size.width, size.height);
  pen.canvas.width = 0;
  return rows;
}

/**
 * Finds the canal's water in the city's picture and draws its shape on `mask`. Returns false if there is too little
 * water to animate, or if the pixels can't be read.
 */
function findWater(city: Surface, mask: Surface, top: number): boolean {
  const { width, height } = city.canvas;
  if (height - top < SMALLEST || width < SMALLEST) return false;
  try {
    const rows = rowsOf(city.canvas, top);
    if (maskWater(rows.data) < FEWEST_ROWS * width) return false;
    mask.resize(city.width, rows.height / city.ratio);
    mask.ctx.putImageData(rows, 0, 0);
    return true;
  } catch {
    // In a page opened from a file, browsers don't allow reading the pictures' pixels.
    return false;
  }
}

/**
 * The last search for water, by mask. The water is at the same place in every light, so the pixels are read again only
 * when the canvas's size or the horizon changes.
 */
const found = new WeakMap<Surface, { size: string; water: boolean }>();

/**
 * Moves the water from the city's canvas to the canvas `canal`, where it can be animated. Returns false if that isn't
 * possible; the water then stays still in the city's picture.
 */
export function cutCanal({ city, canal, mask }: Record<'city' | 'canal' | 'mask', Surface>, horizon: number): boolean {
  const top = Math.max(0, Math.floor(horizon * city.ratio) + 1);
  const size = [city.width, city.height, city.ratio, horizon].join();
  if (found.get(mask)?.size !== size) found.set(mask, { size, water: findWater(city, mask, top) });
  if (!found.get(mask)?.water) return false;
  canal.resize(mask.width, mask.height);
  copySurface(canal.ctx, mask);
  canal.ctx.globalCompositeOperation = 'source-in';
  copySurface(canal.ctx, city, 0, -top / city.ratio);
  city.ctx.globalCompositeOperation = 'destination-out';
  copySurface(city.ctx, mask, 0, top / city.ratio);
  city.ctx.globalCompositeOperation = 'source-over';
  return true;
}

/**
 * Draws the canal's water, in moving bands if `flowing` is true. The city has to be drawn afterwards, because its banks
 * hide the ends of the bands.
 */
export function drawCanal({ pen, scene, t }: CityFrame, canal: Surface, flowing: boolean): void {
  const { canvas, ratio, width, height } = canal;
  const top = (scene.back.canvas.height - canvas.height) / ratio;
  if (!flowing) return copySurface(pen, canal, 0, top);
  const band = Math.max(3, Math.round(3.5 * ratio));
  for (let row = 0; row < canvas.height; row += band) {
    const y = row / ratio;
    const swing = 0.6 + (3.2 * y) / height;
    const shift = swing * (Math.sin(0.11 * y + 1.4 * t) + 0.5 * Math.sin(0.037 * y - 0.84 * t));
    // Shifts by whole device pixels need no smoothing, which is much faster.
    const x = Math.round(shift * ratio) / ratio;
    pen.drawImage(canvas, 0, row, canvas.width, band, x, top + y, canvas.width / ratio, band / ratio);
  }
  for (let gleam = 0; gleam < 5; gleam++) {
    const near = (gleam / 5 + 0.035 * t) % 1;
    pen.fillStyle = rgba(WHITE, 0.02 + 0.025 * near);
    pen.fillRect(0, top + near * height, width, 4 + 14 * near);
  }
}
