/** The sprite sheet, asked for once. Until it has come, and if it never does, drawn pictures stand in. */
import { picture, type Picture } from '../stage/brush';
import { WN3D } from './pictures';

type Row = 'santa' | 'gift' | 'flake';

let sheet: HTMLImageElement | undefined;
const rows = new Map<Row, Picture[]>();

export function loadSheet(): void {
  if (sheet) return;
  sheet = new Image();
  sheet.src = WN3D.sheet;
}

export const sheetLoaded = (): boolean => Boolean(sheet?.complete && sheet.naturalWidth);

/** The pictures of a row, cut at their first use. */
export function pieces(row: Row): Picture[] | undefined {
  const whole = sheet;
  if (!whole || rows.has(row) || !sheetLoaded()) return rows.get(row);
  const cut = Object.entries(WN3D.sprites)
    .filter(([name]) => name.startsWith(row))
    .map(([, [x, y, width, height]]) => picture(width, height, (pen) => pen.drawImage(whole, -x, -y)));
  rows.set(row, cut);
  return cut;
}
