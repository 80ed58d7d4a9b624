import type { StickerSheet } from '../../src/community/stickers/sticker-sheets';
import { placed, type Layer } from '../brush/enamel';
import { halveSize, createCanvas, withSettings } from '../brush/paper';
import { MOTIFS } from './motifs';

/** Draws a picture in its cell, with a thin shadow around it so that white ones are visible on a white page. */
function sticker(motif: Layer, size: number): HTMLCanvasElement {
  const large = createCanvas(100, 100, (4 * size) / 100);
  placed(3, 2.5, 0.94, motif)(large);
  const cell = createCanvas(size, size);
  const shade = { shadowColor: 'rgba(20,20,60,.55)', shadowBlur: 2, shadowOffsetY: 0.7 };
  withSettings(cell, shade, () => cell.drawImage(halveSize(halveSize(large)).canvas, 0, 0));
  return cell.canvas;
}

export function sheet({ cols, rows, size, index }: StickerSheet): HTMLCanvasElement {
  const pen = createCanvas(cols * size, rows * size);
  for (const [key, cell] of Object.entries(index)) {
    const motif = MOTIFS[key];
    if (!motif) throw new Error(`No motif for the sticker "${key}"`);
    pen.drawImage(sticker(motif, size), (cell % cols) * size, Math.floor(cell / cols) * size);
  }
  return pen.canvas;
}
