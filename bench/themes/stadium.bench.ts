/** The time to draw the stadium's background, and the memory after a hundred changes of mood and tab. */
import type { Namespace } from '../../src/foundation/qz';
import { MODES } from '../../src/themes/mood/moods';
import { tune, wear } from '../../tests/themes/skins';
import { inPage } from '../page';
import { holdMemory, measureBakes, measureFirstBakes, standStill } from './scenes';

declare const QZ: Required<Namespace>;

await inPage(async (open) => {
  const page = await open();
  await standStill(page);
  await page.evaluate(() => Object.assign(QZ.fb.cfg(), { src: 'fixed', fixed: 'clouds', time: 'day' }));
  await wear(page, { skin: 'football', draws: 'always' });

  async function visit(settings: Parameters<typeof tune>[1]): Promise<void> {
    await tune(page, settings);
    await page.waitForFunction(() => QZ.fb.ready());
  }

  await visit({});
  await measureFirstBakes(page, 'the stadium', [() => visit({ time: 'night' }), () => visit({ fixed: 'storm' })]);

  // The evening blends two pictures.
  await visit({ time: 'evening', fixed: 'gold' });
  await measureBakes(page, 'the stadium', (mood) => new Promise((done) => setTimeout(() => done(QZ.fb.preview(mood)))));

  await holdMemory(page, async (tab, turn) => {
    await page.evaluate((id) => (QZ.fb.preview(null), QZ.app.go(id)), tab);
    await visit({ fixed: MODES[turn % MODES.length] });
  });
});
