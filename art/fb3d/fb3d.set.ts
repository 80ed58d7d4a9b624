/*
 * Lists the theme's picture files with what is expected of them, and makes those that an order
 * asks for. The marks are places in the stadium projected with the camera that the painters use
 * too, so they show where the posts, boards, screen and heads should appear. `make` has the
 * painters run at the easel and writes what they return as WebP. `painters` is imported as a type
 * only, so this module doesn't load their canvas code itself.
 */
import { join } from 'node:path';
import { STADIUM_PICTURES } from '../../src/themes/football/pictures';
import type { Place } from '../brush/lens';
import { findCellFaults, getCellCorners } from '../studio/cells';
import { atEasel } from '../studio/easel';
import { writeWebp } from '../studio/files';
import type { PictureSet, Pixels, ExpectedFile } from '../studio/set';
import type * as painters from './painters';
import {
  BOARDS_Z,
  camera,
  FLOODLIGHTS,
  GOAL,
  LOWER_TIER,
  ROOF_LINE,
  SCREEN,
  getSeat,
  UPPER_TIER,
  type Match,
} from './site';

const MATCHES: Match[] = ['day', 'night', 'night-empty'];
const THUMB = { width: 480, height: 296 };

const PLACES: [string, Place][] = [
  ['post', [-GOAL.half, 0, 0]],
  ['bar', [GOAL.half, GOAL.height, 0]],
  ['board', [-20, 1, BOARDS_Z]],
  ['board', [20, 0, BOARDS_Z]],
  ['screen', [SCREEN.left, SCREEN.top, SCREEN.z]],
  ['screen', [SCREEN.right, SCREEN.bottom, SCREEN.z]],
  ['roof', ROOF_LINE],
  ...FLOODLIGHTS.map((bank): [string, Place] => ['bank', bank]),
  ...[LOWER_TIER, UPPER_TIER].flatMap((tier) =>
    [0, tier.rows - 1].map((row): [string, Place] => {
      // Heads are marked 1.05 above the seat, the height around which `paintSpectator` places
      // them; the two have to change together.
      const [x, y, z] = getSeat(tier, row, -15);
      return ['head', [x, y + 1.05, z]];
    }),
  ),
];

/**
 * Checks that the sky is transparent, because the app paints its own behind the picture, and that the stand and the
 * grass are opaque.
 */
function skyFaults({ width, height, data }: Pixels): string[] {
  // The index of the first pixel in the row 14 % down. Four times this is the start of a pixel, so
  // `at % 4 === 3` below picks out the alpha values, and 251 or more counts as opaque.
  const underTheRoof = Math.round(height * 0.14) * width;
  const solid = data.subarray(4 * underTheRoof).every((value, at) => at % 4 < 3 || value > 250);
  // The sky is tested at one pixel, the middle of the top row. The width has to be even, or the
  // index wouldn't land on an alpha value.
  return [...(data[4 * (width / 2) + 3] ? ['has no clear sky'] : []), ...(solid ? [] : ['has holes under the roof'])];
}

const stadium = (path: string, scale: number): ExpectedFile => ({
  path,
  width: STADIUM_PICTURES.w * scale,
  height: STADIUM_PICTURES.h * scale,
  marks: PLACES.map(([label, place]) => ({ label, x: camera.see(place)[0] * scale, y: camera.see(place)[1] * scale })),
  faults: skyFaults,
});

export default {
  files: [
    ...MATCHES.flatMap((match) => [
      stadium(`fb3d/stadium-${match}.webp`, 1),
      stadium(`fb3d/hd/stadium-${match}.webp`, 2),
    ]),
    {
      path: 'fb3d/players.webp',
      width: 2976,
      height: 144,
      marks: getCellCorners(STADIUM_PICTURES.sprites),
      // The sheet's fixed width has to match the right edge of the rightmost cell in this table,
      // which is what `players` uses.
      faults: (pixels) => findCellFaults(pixels, STADIUM_PICTURES.sprites),
    },
    { path: 'fb3d/thumb.webp', ...THUMB },
  ],
  make: (order) =>
    atEasel<typeof painters>(new URL('painters.ts', import.meta.url), async (paint) => {
      const file = (name: string): string => join(order.out, `fb3d/${name}.webp`);
      for (const match of MATCHES.filter((name) => order.wants(`stadium-${name}`))) {
        // Each match is painted once, at double size. The first file keeps that size and the
        // second is reduced to the width in the app's table.
        const picture = await paint('stadium', match);
        await writeWebp(file(`hd/stadium-${match}`), picture, { quality: 80 });
        await writeWebp(file(`stadium-${match}`), picture, { width: STADIUM_PICTURES.w });
      }
      if (order.wants('players')) await writeWebp(file('players'), await paint('players'), { quality: 92 });
      if (order.wants('thumb'))
        await writeWebp(file('thumb'), await paint('thumb', THUMB.width, THUMB.height), { quality: 88 });
    }),
} satisfies PictureSet;
