/*
 * Describes the sticker sheets to the studio and makes them. Each entry of STICKER_SHEETS yields
 * the path, size, marks and checks of one file, and make paints the wanted sheets and writes them
 * to the same paths.
 */
import { join } from 'node:path';
import type { Cell } from '../../src/themes/scene/cell';
import { STICKER_SHEETS, type StickerSheet } from '../../src/community/stickers/sticker-sheets';
import { findCellFaults, getCellCorners } from '../studio/cells';
import { atEasel } from '../studio/easel';
import { writeWebp } from '../studio/files';
import type { PictureSet } from '../studio/set';
import type * as painters from './painters';

const pathOf = ({ src }: StickerSheet): string => src.replace('img/', '');

/**
 * Cells count along the rows, as in the painter: with 5 columns of size 100, cell 7 has its left
 * at 200 and its top at 100.
 */
const cellsOf = ({ index, cols, size }: StickerSheet): Record<string, Cell> =>
  Object.fromEntries(
    Object.entries(index).map(([key, at]) => [key, [(at % cols) * size, Math.floor(at / cols) * size, size, size]]),
  );

export default {
  files: Object.values(STICKER_SHEETS).map((sheet) => ({
    path: pathOf(sheet),
    width: sheet.cols * sheet.size,
    height: sheet.rows * sheet.size,
    marks: getCellCorners(cellsOf(sheet)),
    faults: (pixels) => findCellFaults(pixels, cellsOf(sheet)),
  })),
  make: (order) =>
    atEasel<typeof painters>(new URL('painters.ts', import.meta.url), async (paint) => {
      for (const [name, sheet] of Object.entries(STICKER_SHEETS))
        if (order.wants(name))
          await writeWebp(join(order.out, pathOf(sheet)), await paint('sheet', sheet), { quality: 92 });
    }),
} satisfies PictureSet;
