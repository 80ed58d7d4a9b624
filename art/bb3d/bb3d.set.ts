/*
 * Lists the pictures of the two animals and paints those that are ordered. The files and make
 * parts walk the same two lists, so each promised file has a matching paint call. A name goes to
 * an exported painter, whose picture is written as WebP under the same path that was promised. The
 * painters are imported only as types; the easel gets their URL and calls them by name.
 */
import { join } from 'node:path';
import type { Cell } from '../../src/themes/scene/cell';
import { repeat } from '../brush/chance';
import { findCellFaults, getCellCorners, findPaintedArea } from '../studio/cells';
import { atEasel } from '../studio/easel';
import { writeWebp } from '../studio/files';
import type { MakeOptions, PictureSet, ExpectedFile } from '../studio/set';
import { DUEL, PORTRAIT } from './layout';
import type * as painters from './painters';

const WHOLE: Cell = [0, 0, PORTRAIT.width, PORTRAIT.height];

/** `cut` is the part of the picture that the trade card shows. */
const PORTRAITS = [
  { name: 'bull', animal: 'bull', pose: 0, x: 350, scale: 1.1, cut: WHOLE },
  { name: 'bull-up', animal: 'bull', pose: 1, x: 344, scale: 0.98, cut: [130, 40, 430, 380] },
  { name: 'bear', animal: 'bear', pose: 1, x: 350, scale: 1.1, cut: WHOLE },
  { name: 'bear-down', animal: 'bear', pose: 0, x: 357, scale: 0.97, cut: [140, 110, 430, 300] },
] as const;

const FRAMES = repeat(DUEL.frames, (frame) => `duel-${String(frame).padStart(2, '0')}`);

const promise = (name: string, { width, height, ground }: typeof PORTRAIT, cut: Cell): ExpectedFile => ({
  path: `bb3d/${name}.webp`,
  width,
  height,
  marks: [...getCellCorners({ cut }), { x: width / 2, y: ground, label: 'ground' }],
  faults(pixels) {
    // Without any painted area both numbers fall back to 0, so an empty portrait misses its ground
    // line of 378 and is reported too.
    const [, top = 0, , tall = 0] = findPaintedArea(pixels, cut) ?? [];
    const afloat = Math.abs(top + tall - ground) > 3 ? ['does not stand on its ground line'] : [];
    return [...findCellFaults(pixels, { cut }), ...afloat];
  },
});

const write = ({ out }: MakeOptions, name: string, picture: Buffer): Promise<void> =>
  writeWebp(join(out, `bb3d/${name}.webp`), picture, { quality: 90 });

export default {
  files: [
    ...PORTRAITS.map(({ name, cut }) => promise(name, PORTRAIT, cut)),
    ...FRAMES.map((name) => promise(name, DUEL, [0, 0, DUEL.width, DUEL.height])),
  ],
  make: (order) =>
    atEasel<typeof painters>(new URL('painters.ts', import.meta.url), async (paint) => {
      for (const { name, animal, pose, x, scale } of PORTRAITS)
        if (order.wants(name)) await write(order, name, await paint('portrait', animal, pose, x, scale));
      // Dividing by 19 instead of 20 makes duel-00 progress 0 and duel-19 exactly 1. The index
      // comes from the full list, so skipped frames don't shift the others.
      for (const [frame, name] of FRAMES.entries())
        if (order.wants(name)) await write(order, name, await paint('duel', frame / (DUEL.frames - 1)));
    }),
} satisfies PictureSet;
