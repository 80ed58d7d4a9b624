// Six views of Petersburg in three lights, the leaves of the bridge, and the theme's picture for the gallery.
import { join } from 'node:path';
import { writeWebp } from '../studio/files';
import type { MakeOptions, PictureSet } from '../studio/set';
import { HD_PICTURE_SCALE } from '../../src/themes/petersburg/pictures';
import { listExpectedFiles } from './expected-files';
import { renderView } from './render-view';
import { SUBJECTS, type Subject } from './subjects';
import { THUMB, thumb } from './thumb';
import { LIGHTS } from './tracer/weather';

/**
 * Makes the pictures one subject after another and writes them as WebP files. `makeSubject`
 * renders a view once and develops that result for each light ordered, so further lights cost no
 * new rays. A draft uses fewer rays and skips the large file.
 */
const DRAFT = { scale: 1, rays: 2 };

async function makeSubject({ name, view, camera, quality }: Subject, order: MakeOptions): Promise<void> {
  const lights = LIGHTS.filter((light) => order.wants(`${name}-${light}`));
  // Leaves before `renderView`, which does the costly work at once, even if no light is developed
  // later.
  if (lights.length === 0) return;
  const develop = renderView(view, camera, order.draft ? DRAFT : { scale: HD_PICTURE_SCALE, rays: view.rays });
  for (const light of lights) {
    const pixels = develop(light);
    const file = `${name}-${light}.webp`;
    if (!order.draft) await writeWebp(join(order.out, 'spb3d/hd', file), pixels, { quality, effort: 5 });
    await writeWebp(join(order.out, 'spb3d', file), pixels, { quality: quality + 3, effort: 5, width: camera.w });
  }
}

export default {
  files: [...SUBJECTS.flatMap(listExpectedFiles), THUMB],
  async make(order) {
    for (const subject of SUBJECTS) await makeSubject(subject, order);
    // Must follow the subjects, because `thumb` reads the night picture of the river from the
    // output folder.
    if (order.wants('thumb')) await writeWebp(join(order.out, THUMB.path), await thumb(order.out), { quality: 90 });
  },
} satisfies PictureSet;
