// The backdrops: a painted picture behind the app's pages, for every theme in dark and light mode.
import { join } from 'node:path';
import { atEasel } from '../studio/easel';
import { writeWebp } from '../studio/files';
import type { PictureSet } from '../studio/set';
import { HEIGHT, WIDTH } from './ground';
import { SCALE } from './neva/bank';
import type * as painters from './painters';

const SKINS = ['spb', 'autumn', 'winter', 'spring', 'summer', 'standard', 'football', 'wallst'] as const;

const GROUNDS = SKINS.flatMap((skin) =>
  ['dark', 'light'].map((look) => {
    // The size uses the same factor as the canvases of the far bank, so this backdrop is 3900 ×
    // 2250 pixels and the others 2600 × 1500.
    const scale = skin === 'spb' ? SCALE : 1;
    return {
      skin,
      night: look === 'dark',
      path: `ground/${skin}-${look}.webp`,
      width: WIDTH * scale,
      height: HEIGHT * scale,
    };
  }),
);

export default {
  files: GROUNDS,
  make: (order) =>
    atEasel<typeof painters>(new URL('painters.ts', import.meta.url), async (paint) => {
      // The backdrops are painted and written one after the other. One that the order does not
      // want is skipped before any painting.
      for (const { skin, night, path } of GROUNDS)
        if (order.wants(path)) await writeWebp(join(order.out, path), await paint(skin, night), { quality: 80 });
    }),
} satisfies PictureSet;
