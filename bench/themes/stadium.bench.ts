/**
 * Measures how long it takes to draw the background of the football theme, and how much memory is used after a hundred
 * changes of mood and tab.
 */
import type { Namespace } from '../../src/foundation/qz';
import { MOODS } from '../../src/themes/mood/moods';
import { changeThemeSettings, selectTheme } from '../../tests/themes/animated-themes';
import { runInBuiltPage } from '../built-page';
import { checkMemory, measureBackgrounds, measureFirstBackgrounds, turnAnimationsOff } from './scenes';

declare const QZ: Required<Namespace>;

await runInBuiltPage(async (open) => {
  const page = await open();
  await turnAnimationsOff(page);
  await page.evaluate(() => Object.assign(QZ.fb.cfg(), { src: 'fixed', fixed: 'clouds', time: 'day' }));
  await selectTheme(page, { skin: 'football', draws: 'always' });

  async function visit(settings: Parameters<typeof changeThemeSettings>[1]): Promise<void> {
    await changeThemeSettings(page, settings);
    await page.waitForFunction(() => QZ.fb.ready());
  }

  await visit({});
  await measureFirstBackgrounds(page, 'the stadium', [() => visit({ time: 'night' }), () => visit({ fixed: 'storm' })]);

  // The evening is measured, because it blends two pictures and is therefore expensive.
  await visit({ time: 'evening', fixed: 'gold' });
  await measureBackgrounds(
    page,
    'the stadium',
    (mood) => new Promise((done) => setTimeout(() => done(QZ.fb.preview(mood)))),
  );

  await checkMemory(page, async (tab, turn) => {
    await page.evaluate((id) => (QZ.fb.preview(null), QZ.app.go(id)), tab);
    await visit({ fixed: MOODS[turn % MOODS.length] });
  });
});
