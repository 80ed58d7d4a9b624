/**
 * Measures how long it takes to draw the background of the Petersburg theme, and how much memory is used after a
 * hundred changes of mood and tab.
 */
import type { Namespace } from '../../src/foundation/qz';
import { MOODS } from '../../src/themes/mood/moods';
import { WALLS } from '../../src/themes/petersburg/walls';
import { runInBuiltPage } from '../built-page';
import { checkMemory, measureBackgrounds, measureFirstBackgrounds, turnAnimationsOff } from './scenes';

declare const QZ: Required<Namespace>;

await runInBuiltPage(async (open) => {
  const page = await open({}, { city: true });
  await turnAnimationsOff(page);
  await page.waitForSelector('#spb-back');

  async function tune(settings: object): Promise<void> {
    await page.evaluate((chosen) => {
      Object.assign(QZ.spb.cfg(), chosen);
      QZ.spb.preview(null);
      QZ.spb.apply();
    }, settings);
    // The background is drawn once more when the font of the graffiti has loaded. Waiting for the font keeps this out
    // of the next measurement.
    await page.waitForFunction(() => QZ.spb.ready3d() && document.fonts.status === 'loaded');
  }

  // A white night blends two pictures, and the mood "gold" has the sun and the most colour layers.
  const visit = (wall: string) => tune({ wall, perTab: false, time: 'white', src: 'fixed', fixed: 'gold' });
  // The Neva and the bridge are already drawn: by the start and by the splash screen.
  const unseen = WALLS.filter(([wall]) => wall !== 'neva' && wall !== 'bridge');
  await measureFirstBackgrounds(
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
    await measureBackgrounds(page, wall, (mood) => new Promise((done) => setTimeout(() => done(QZ.spb.preview(mood)))));
  }

  await checkMemory(page, async (tab, turn) => {
    await page.evaluate((id) => QZ.app.go(id), tab);
    await tune({ perTab: true, fixed: MOODS[turn % MOODS.length] });
  });
});
