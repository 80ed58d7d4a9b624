/**
 * The sprite sheet of the winter theme, loaded once. Until it is there, or if it fails to load, simple drawings replace
 * its pictures.
 */
import { createPicture, type CanvasPicture } from '../stage/canvas';
import { WINTER_PICTURES } from './pictures';

type Row = 'santa' | 'gift' | 'flake';

let sheet: HTMLImageElement | undefined;
const rows = new Map<Row, CanvasPicture[]>();

export function loadSpriteSheet(): void {
  if (sheet) return;
  sheet = new Image();
  sheet.src = WINTER_PICTURES.sheet;
}

export const isSheetLoaded = (): boolean => Boolean(sheet?.complete && sheet.naturalWidth);

/** Returns the pictures in one row of the sprite sheet, or undefined while the sheet isn't loaded. */
export function getSprites(row: Row): CanvasPicture[] | undefined {
  const whole = sheet;
  if (!whole || rows.has(row) || !isSheetLoaded()) return rows.get(row);
  const cut = Object.entries(WINTER_PICTURES.sprites)
    .filter(([name]) => name.startsWith(row))
    .map(([, [x, y, width, height]]) => createPicture(width, height, (pen) => pen.drawImage(whole, -x, -y)));
  rows.set(row, cut);
  return cut;
}
