/** What a bake of the city costs, and that a hundred changes of mood and tab leave nothing behind. */
import type { Namespace } from '../../src/foundation/qz';
import { MODES } from '../../src/themes/mood/moods';
import { WALLS } from '../../src/themes/petersburg/walls';
import { inPage } from '../page';
import { holdMemory, measureBakes, measureFirstBakes, standStill } from './scenes';

declare const QZ: Required<Namespace>;

await inPage(async (open) => {
  const page = await open({}, { city: true });
  await standStill(page);
  await page.waitForSelector('#spb-back');

  async function tune(settings: object): Promise<void> {
    await page.evaluate((chosen) => {
      Object.assign(QZ.spb.cfg(), chosen);
      QZ.spb.preview(null);
      QZ.spb.apply();
    }, settings);
    // The spray font's arrival bakes the yard once more, which would be counted into the next bake.
    await page.waitForFunction(() => QZ.spb.ready3d() && document.fonts.status === 'loaded');
  }

  // A white night blends two pictures, and a golden day has the sun and the most tints.
  const visit = (wall: string) => tune({ wall, perTab: false, time: 'white', src: 'fixed', fixed: 'gold' });
  // The start has drawn the Neva, and the splash the bridge.
  const unseen = WALLS.filter(([wall]) => wall !== 'neva' && wall !== 'bridge');
  await measureFirstBakes(
    page,
    'the city',
    unseen.map(
      ([wall]) =>
        () =>
          visit(wall),
    ),
  );

  for (const [wall] of WALLS) {
    await visit(wall);
    await measureBakes(page, wall, (mood) => new Promise((done) => setTimeout(() => done(QZ.spb.preview(mood)))));
  }

  await holdMemory(page, async (tab, turn) => {
    await page.evaluate((id) => QZ.app.go(id), tab);
    await tune({ perTab: true, fixed: MODES[turn % MODES.length] });
  });
});
