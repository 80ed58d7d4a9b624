/** The sprite sheets of the stickers and ranks: which picture file contains each of them, and in which cell. */
import { QZ } from '../../foundation/qz';

/**
 * A picture with many stickers in square cells. `index` maps the key of a sticker to its cell, counted row by row from
 * the top left.
 */
export interface StickerSheet {
  src: string;
  cols: number;
  rows: number;
  size: number;
  index: Readonly<Record<string, number>>;
}

const numberCells = (keys: string): StickerSheet['index'] =>
  Object.assign(Object.create(null), Object.fromEntries(keys.split(/\s+/).map((key, cell) => [key, cell])));

/** The sprite sheets with their stickers. The script in `art/stickers` draws the pictures in this order. */
export const STICKER_SHEETS: Record<'badges' | 'levels', StickerSheet> = {
  badges: {
    src: 'img/stickers/badges.webp',
    cols: 8,
    rows: 5,
    size: 128,
    index: numberCells(`diamond crown rocket fire star bolt bull bear
      moon clover target whale owl trophy chart coin
      moneybag hourglass anchor shield key heart sprout bubbles
      wave candles radar crystal comet ufo planet blackhole
      fireworks matrix`),
  },
  levels: {
    src: 'img/stickers/levels.webp',
    cols: 8,
    rows: 3,
    size: 128,
    index: numberCells('lv0 lv1 lv2 lv3 lv4 lv5 lv6 lv7 lv8 lv9 lv10 lv11 ng1 ng2 ng3 ng4 ng5 ng6 ng7'),
  },
};

QZ.STK = STICKER_SHEETS;
