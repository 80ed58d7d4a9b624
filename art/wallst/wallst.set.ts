/*
 * Writes the pictures of one set into the output folder, skipping those the order does not want.
 * Crests are drawn directly as SVG text, while the rest are painted through the easel and saved as
 * WebP. The painters are imported as types only, and their module reaches the easel as a URL.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { atEasel } from '../studio/easel';
import { writeWebp } from '../studio/files';
import type { PictureSet } from '../studio/set';
import { createCrest, createCrestMark } from './crest';
import type * as painters from './painters';

const DRAWN = [
  { path: 'wallst/crest-mark.svg', width: 110, height: 140, draw: createCrestMark },
  { path: 'wallst/crest.svg', width: 150, height: 150, draw: createCrest },
];

/**
 * The literal types kept by `as const` let the compiler check each painter name against the
 * exports of the painters module.
 */
const PAINTED = [
  { path: 'wallst/exch-calm.webp', width: 640, height: 400, painter: 'calm' },
  { path: 'wallst/exch-crowd.webp', width: 960, height: 520, painter: 'crowd' },
  { path: 'wallst/tower.webp', width: 480, height: 760, painter: 'tower' },
  { path: 'wallst/streamers.webp', width: 1600, height: 400, painter: 'streamers' },
  { path: 'wallst/newsprint.webp', width: 512, height: 512, painter: 'newsprint' },
] as const;

const PANORAMAS = (['calm', 'crash', 'golden'] as const).map((day) => ({
  path: `wallst/street-${day}.webp`,
  width: 2880,
  height: 200,
  day,
}));

export default {
  files: [...DRAWN, ...PAINTED, ...PANORAMAS],
  async make(order) {
    // The folder must exist before the first write, and `recursive` makes an existing one no
    // error.
    mkdirSync(join(order.out, 'wallst'), { recursive: true });
    for (const { path, draw } of DRAWN) if (order.wants(path)) writeFileSync(join(order.out, path), draw());
    // Pictures are awaited one by one, so a single painting is in progress at a time.
    await atEasel<typeof painters>(new URL('painters.ts', import.meta.url), async (paint) => {
      for (const { path, width, height, painter } of PAINTED)
        if (order.wants(path))
          await writeWebp(join(order.out, path), await paint(painter, width, height), { alphaQuality: 60 });
      for (const { path, width, height, day } of PANORAMAS)
        if (order.wants(path))
          await writeWebp(join(order.out, path), await paint('panorama', width, height, day), { alphaQuality: 60 });
    });
  },
} satisfies PictureSet;
