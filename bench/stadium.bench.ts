/** What a bake of the stadium costs, and that a hundred changes of mood and tab leave nothing behind. */
import type { Namespace } from '../src/foundation/qz';
import { MODES } from '../src/themes/mood/moods';
import { tune, wear } from '../tests/themes/skins';
import { inPage } from './page';
import { holdMemory, measureBakes, standStill } from './scenes';

declare const QZ: Required<Namespace>;

await inPage(async (open) => {
  const page = await open();
  await standStill(page);
  await wear(page, { skin: 'football', draws: 'always' });

  // The evening blends two pictures.
  await tune(page, { time: 'evening', fixed: 'gold' });
  await page.waitForFunction(() => QZ.fb.ready());
  await measureBakes(page, 'the stadium', (mood) => new Promise((done) => setTimeout(() => done(QZ.fb.preview(mood)))));

  await holdMemory(page, async (tab, turn) => {
    await page.evaluate((id) => (QZ.fb.preview(null), QZ.app.go(id)), tab);
    await tune(page, { fixed: MODES[turn % MODES.length] });
    await page.waitForFunction(() => QZ.fb.ready());
  });
});
