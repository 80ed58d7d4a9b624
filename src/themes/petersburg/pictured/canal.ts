/** The canal under the Saviour ripples: its water is cut out of the city, and laid under it in shifted bands. */
import { rgba, WHITE } from '../../stage/brush';
import type { Surface } from '../../stage/surfaces';
import { type Frame, lay } from '../scene';

/** In the picture the water is half transparent, and everything solid is more opaque than this. */
const MOST_OPAQUE = 235;
const FEWEST_ROWS = 4;
const SMALLEST = 8;

/** Makes the water's pixels opaque and all others clear, and answers how many the water has. */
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

/** Through a copy: a canvas that is read again and again is taken off the graphics chip for good. */
function rowsOf(canvas: HTMLCanvasElement, top: number): ImageData {
  const size = { width: canvas.width, height: canvas.height - top };
  const pen = Object.assign(document.createElement('canvas'), size).getContext('2d', { willReadFrequently: true });
  if (!pen) throw new Error('no drawing surface');
  pen.drawImage(canvas, 0, -top);
  const rows = pen.getImageData(0, 0, size.width, size.height);
  pen.canvas.width = 0;
  return rows;
}

/** Answers whether there is water to speak of. */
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
    // A page opened from a file may not read its own pictures.
    return false;
  }
}

/** The water lies in the same place in every light, so the pixels are read only when the window has changed. */
const found = new WeakMap<Surface, { size: string; water: boolean }>();

/** Answers whether `canal` now holds the water; if not, it stays still in the city. */
export function cutCanal({ city, canal, mask }: Record<'city' | 'canal' | 'mask', Surface>, horizon: number): boolean {
  const top = Math.max(0, Math.floor(horizon * city.ratio) + 1);
  const size = [city.width, city.height, city.ratio, horizon].join();
  if (found.get(mask)?.size !== size) found.set(mask, { size, water: findWater(city, mask, top) });
  if (!found.get(mask)?.water) return false;
  canal.resize(mask.width, mask.height);
  lay(canal.ctx, mask);
  canal.ctx.globalCompositeOperation = 'source-in';
  lay(canal.ctx, city, 0, -top / city.ratio);
  city.ctx.globalCompositeOperation = 'destination-out';
  lay(city.ctx, mask, 0, top / city.ratio);
  city.ctx.globalCompositeOperation = 'source-over';
  return true;
}

/** Before the city, whose banks hide what a band spills. The waves grow toward the viewer. */
export function drawCanal({ pen, scene, t }: Frame, canal: Surface, flowing: boolean): void {
  const { canvas, ratio, width, height } = canal;
  const top = (scene.back.canvas.height - canvas.height) / ratio;
  if (!flowing) return lay(pen, canal, 0, top);
  const band = Math.max(3, Math.round(3.5 * ratio));
  for (let row = 0; row < canvas.height; row += band) {
    const y = row / ratio;
    const swing = 0.6 + (3.2 * y) / height;
    const shift = swing * (Math.sin(0.11 * y + 1.4 * t) + 0.5 * Math.sin(0.037 * y - 0.84 * t));
    // By whole pixels of the device, which is a plain copy.
    const x = Math.round(shift * ratio) / ratio;
    pen.drawImage(canvas, 0, row, canvas.width, band, x, top + y, canvas.width / ratio, band / ratio);
  }
  for (let gleam = 0; gleam < 5; gleam++) {
    const near = (gleam / 5 + 0.035 * t) % 1;
    pen.fillStyle = rgba(WHITE, 0.02 + 0.025 * near);
    pen.fillRect(0, top + near * height, width, 4 + 14 * near);
  }
}
