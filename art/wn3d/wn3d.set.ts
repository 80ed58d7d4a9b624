/*
 * Declares the four WebP pictures of the winter set and makes those that an order wants. `make`
 * runs the functions of the painters module by name through `atEasel` and writes each result below
 * `order.out`. The size constants serve both the declared files and the painting calls.
 */
import { join } from 'node:path';
import { WINTER_PICTURES } from '../../src/themes/winter/pictures';
import { findCellFaults, getCellCorners } from '../studio/cells';
import { atEasel } from '../studio/easel';
import { writeWebp } from '../studio/files';
import type { PictureSet } from '../studio/set';
import type * as painters from './painters';

const SHEET = { width: 2400, height: 252 };
/**
 * `card` receives only the width and takes the height from the proportions of `SCENE`, so the two
 * numbers here must keep that ratio.
 */
const CARD = { width: 1440, height: 660 };
const THUMB = { width: 480, height: 296 };

export default {
  files: [
    {
      path: 'wn3d/sprites.webp',
      ...SHEET,
      marks: getCellCorners(WINTER_PICTURES.sprites),
      faults: (pixels) => findCellFaults(pixels, WINTER_PICTURES.sprites),
    },
    { path: 'wn3d/card-night.webp', ...CARD },
    { path: 'wn3d/card-storm.webp', ...CARD },
    { path: 'wn3d/thumb.webp', ...THUMB },
  ],
  make: (order) =>
    atEasel<typeof painters>(new URL('painters.ts', import.meta.url), async (paint) => {
      // Functions rather than results, so that an unwanted picture isn't painted. The keys become
      // file names and have to match the paths in `files`.
      const pictures = {
        sprites: () => paint('sprites', SHEET.width, SHEET.height),
        'card-night': () => paint('card', 'night', CARD.width),
        'card-storm': () => paint('card', 'storm', CARD.width),
        thumb: () => paint('thumb', THUMB.width, THUMB.height),
      };
      for (const [name, picture] of Object.entries(pictures))
        if (order.wants(name)) await writeWebp(join(order.out, `wn3d/${name}.webp`), await picture(), { quality: 90 });
    }),
} satisfies PictureSet;
