import type { StickerSheet } from '../../src/community/stickers/table';
import { placed, type Layer } from '../brush/enamel';
import { halved, paper, using } from '../brush/paper';
import { MOTIFS } from './motifs';

/** Draws a picture in its cell, with a thin shadow around it so that white ones are visible on a white page. */
function sticker(motif: Layer, size: number): HTMLCanvasElement {
  const large = paper(100, 100, (4 * size) / 100);
  placed(3, 2.5, 0.94, motif)(large);
  const cell = paper(size, size);
  const shade = { shadowColor: 'rgba(20,20,60,.55)', shadowBlur: 2, shadowOffsetY: 0.7 };
  using(cell, shade, () => cell.drawImage(halved(halved(large)).canvas, 0, 0));
  return cell.canvas;
}

export function sheet({ cols, rows, size, index }: StickerSheet): HTMLCanvasElement {
  const pen = paper(cols * size, rows * size);
  for (const [key, cell] of Object.entries(index)) {
    const motif = MOTIFS[key];
    if (!motif) throw new Error(`No motif for the sticker "${key}"`);
    pen.drawImage(sticker(motif, size), (cell % cols) * size, Math.floor(cell / cols) * size);
  }
  return pen.canvas;
}
