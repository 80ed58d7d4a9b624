/**
 * Measures the browser's processor time for a frame of each animated theme, in its most expensive mood. The limit is a
 * multiple of the time for copying one picture of the window's size. Petersburg is measured with and without its
 * blurred panels, because without a graphics card the blur takes nine tenths of the time and would hide slow drawing.
 */
import type { Page } from 'playwright-core';
import type { Namespace } from '../../src/foundation/qz';
import type { ThemeModule } from '../../src/themes/stage/theme';
import { addHoldings, ANIMATED_THEMES, changeThemeSettings, selectTheme } from '../../tests/themes/animated-themes';
import { reportTimes } from '../measure';
import { runInBuiltPage } from '../built-page';

declare const QZ: Required<Namespace>;
declare const bare: { frames: number; timer: number };

const RUNS = 3;
const RUN_MS = 2000;
const SETTLE_MS = 7000;
const TIMES_THE_COPY = 3;

async function measureFrames(name: string, page: Page, frames: () => number, limitHere?: number): Promise<number> {
  const browser = await page.context().browser()?.newBrowserCDPSession();
  async function reading(): Promise<{ ms: number; frames: number }> {
    const { processInfo = [] } = (await browser?.send('SystemInfo.getProcessInfo')) ?? {};
    return {
      ms: 1000 * processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0),
      frames: await page.evaluate(frames),
    };
  }
  const costs: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    const before = await reading();
    await page.waitForTimeout(RUN_MS);
    const after = await reading();
    costs.push((after.ms - before.ms) / (after.frames - before.frames));
  }
  return reportTimes(name, costs, { limitHere });
}

/**
 * Runs in the page: copies a picture of the window's size up to 20 times per second, and counts the frames. It requests
 * one frame at a time, because several requests would run in the same slow frame and count more than once.
 */
function startCopying(): void {
  const [layer, picture] = [0, 1].map(() =>
    Object.assign(document.createElement('canvas'), { width: innerWidth, height: innerHeight }),
  );
  if (!layer || !picture) return;
  picture.getContext('2d')?.fillRect(0, 0, innerWidth, innerHeight);
  layer.className = 'fx-layer';
  layer.id = 'bare';
  document.querySelector('.bg-fx')?.after(layer);
  let asked = false;
  const timer = setInterval(() => {
    if (asked) return;
    asked = true;
    requestAnimationFrame(() => {
      asked = false;
      layer.getContext('2d')?.drawImage(picture, 0, 0);
      bare.frames++;
    });
  }, 1000 / 20);
  Object.assign(globalThis, { bare: { frames: 0, timer } });
}

/**
 * Measures the processor time for copying one picture on the current page. Returns a multiple of this time, which is
 * the limit for a theme's frame.
 */
async function measureCopy(name: string, page: Page): Promise<number> {
  await page.evaluate(startCopying);
  await page.waitForTimeout(SETTLE_MS);
  const copy = await measureFrames(`${name}, a frame`, page, () => bare.frames);
  await page.evaluate(() => {
    clearInterval(bare.timer);
    document.querySelector('#bare')?.remove();
  });
  return TIMES_THE_COPY * copy;
}

/**
 * Runs in the page and returns how many frames the current theme has drawn. For the theme with the bull and the bear,
 * these are the frames of its slow movements, such as the drifting sparks.
 */
function countFrames(): number {
  if (QZ.bull.active()) return QZ.bull.ambient().frames;
  return ((QZ.app.mood() as ThemeModule | null) ?? QZ.seasonFx).state().frames;
}

await runInBuiltPage(async (open) => {
  const page = await open({}, { city: true });
  await page.context().addInitScript(() => Object.assign(globalThis, { QZ_LOW_GPU: false }));
  await page.reload();
  await page.waitForSelector('#view[data-view]');
  await addHoldings(page);
  await page.evaluate(() => {
    Object.assign(QZ.engine.get()?.settings ?? {}, { pollSec: 3600, seasonFx: { fx: false } });
  });

  // The avenue is selected, because its traffic makes it the most expensive picture.
  await page.evaluate(() => Object.assign(QZ.spb.cfg(), { wall: 'nevsky', perTab: false, power: 'off' }));
  await changeThemeSettings(page, { fixed: 'storm', time: 'day' });
  const noCity = await page.addStyleTag({ content: '#spb-back { display: none }' });
  const underGlass = await measureCopy('a bare copy under frosted glass', page);
  await noCity.evaluate((sheet) => sheet.parentNode?.removeChild(sheet));
  await page.evaluate(() => (Object.assign(QZ.spb.cfg(), { power: 'normal' }), QZ.spb.apply()));
  await page.waitForTimeout(SETTLE_MS);
  await measureFrames('spb, storm, under frosted glass, a frame', page, countFrames, underGlass);

  await selectTheme(page, { skin: 'spring', draws: 'never' });
  const limit = await measureCopy('a bare copy of one picture', page);
  await page.evaluate(() => void (QZ.seasonFx.cfg().fx = true));
  await page.addStyleTag({ content: ":root[data-skin='spb'] { --glass: none }" });

  for (const living of ANIMATED_THEMES.filter(({ draws }) => draws !== 'never')) {
    await selectTheme(page, living);
    await changeThemeSettings(page, { fixed: living.heaviest, time: living.times?.[0] });
    if (living.heaviest) await page.waitForTimeout(SETTLE_MS);
    const name = `${[living.skin, living.heaviest].filter(Boolean).join(', ')}, a frame`;
    await measureFrames(name, page, countFrames, limit);
  }
});
