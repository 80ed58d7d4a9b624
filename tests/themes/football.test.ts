/** The football theme: its score, its background, and how it works without its pictures. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { LiveView } from '../../src/diary/types';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { addHoldings, changeThemeSettings, selectTheme } from './animated-themes';

declare const QZ: Required<Namespace>;

const FOOTBALL = { skin: 'football', draws: 'always' } as const;
const SMALL = { width: 390, height: 600, skin: 'standard' } as const;

const state = (page: Page) => page.evaluate(() => QZ.fb.state());
const bakes = async (page: Page) => (await state(page)).stats?.bakes ?? NaN;
const picture = (page: Page) => page.$eval('#fb-back', (canvas: HTMLCanvasElement) => canvas.toDataURL());

async function setChange(page: Page, ret: number): Promise<void> {
  await page.evaluate((change) => QZ.fb.onLive({ ret: change, pnl: 100 * change, a: {} } as LiveView), ret);
}

const setPower = (page: Page, power: string): Promise<void> =>
  page.evaluate((chosen) => {
    QZ.fb.cfg().power = chosen;
    QZ.fb.apply();
  }, power);

const stopTime = (page: Page): Promise<void> => page.clock.pauseAt(Date.now() + 60_000);

test('the score stands under the total until it is switched off on the themes page', async () => {
  const page = await openInBrowser({ ...SMALL, reducedMotion: true });
  await addHoldings(page);
  expect(await page.evaluate(() => performance.getEntries().filter(({ name }) => name.includes('fb3d')))).toEqual([]);
  await selectTheme(page, FOOTBALL);
  await page.waitForFunction(() => !QZ.app.catchingUp);
  const counts = await page.evaluate(() => {
    const { live } = QZ.app;
    const [real, rows] = [QZ.engine.assetRows, live ? QZ.engine.assetRows(live) : []];
    const coin = rows.find(({ asset }) => asset.kind === 'market');
    const changes = [0.02, 0.0006, 0.0004, null, -0.01];
    QZ.engine.assetRows = (view) => (coin ? changes.map((dayPct) => ({ ...coin, dayPct })) : real(view));
    QZ.app.refreshLive();
    return QZ.fb.score(live);
  });
  expect(counts).toEqual({ up: 2, down: 1 });
  await page.waitForSelector('#kpi-total .fb-score[aria-label="Растут 2, падают 1"]');

  await page.evaluate(() => QZ.app.go('themes'));
  await page.click('[data-th-time="evening"]');
  await expect.poll(async () => (await state(page)).pics).toBe('stadium-night,stadium-day');
  await page.click('[data-th-score]');
  await page.evaluate(() => QZ.app.go('overview'));
  await page.waitForSelector('#kpi-total .sum');
  expect(await page.locator('.fb-score').count()).toBe(0);
});

test('a new figure doesn’t redraw the background, a new window size does, and a goal isn’t frozen', async () => {
  const page = await openInBrowser({ ...SMALL, globals: { QZ_LOW_GPU_FPS: 10 }, clock: true });
  await selectTheme(page, FOOTBALL);
  await changeThemeSettings(page, { fixed: 'clouds', time: 'night' });
  // Prevents price updates from replacing the figure on the scoreboard.
  await page.evaluate(() => QZ.off('live', QZ.fb.onLive));
  await page.waitForFunction(() => QZ.fb.ready() && QZ.fb.state().ready && QZ.fb.state().pics === 'stadium-night');
  await stopTime(page);
  await page.clock.runFor(2000);
  const before = await bakes(page);
  const atRest = await picture(page);
  await setChange(page, -0.0042);
  await expect.poll(() => page.clock.runFor(100).then(() => picture(page))).not.toBe(atRest);
  expect(await bakes(page)).toBe(before);

  await page.evaluate(() => QZ.fb.goal());
  // The state is polled, because the app may reduce the frame rate on a slow machine and then needs more time.
  await expect
    .poll(() => page.clock.runFor(1000).then(() => state(page)))
    .toMatchObject({ celebrate: true, confetti: 70 });
  await setPower(page, 'off');
  // A change that rounds to zero is shown as zero.
  await setChange(page, -0.00001);
  expect((await picture(page)) === atRest, 'the still picture is the stadium at rest').toBe(true);

  await setPower(page, 'normal');
  for (const height of [700, 800]) {
    await page.setViewportSize({ width: 390, height });
    await page.evaluate(() => dispatchEvent(new Event('resize')));
    await page.clock.runFor(100);
  }
  const stretched = await bakes(page);
  await page.clock.runFor(1600);
  expect(await bakes(page)).toBe(stretched + 1);
});

test('without any picture the match is played on grass, and the background isn’t redrawn for them', async () => {
  const page = await openInBrowser({ width: 1000, height: 600, skin: 'standard', expected: /fb3d/, clock: true });
  const refused: string[] = [];
  await page.route('**/img/fb3d/**', (route) => route.abort());
  page.on('requestfailed', (request) => {
    const [, picture] = request.url().split('fb3d/');
    if (picture) refused.push(picture);
  });
  await page.evaluate(() => Object.assign(QZ.fb.cfg(), { src: 'fixed', fixed: 'clouds', time: 'day' }));
  await selectTheme(page, FOOTBALL);
  await page.waitForSelector('html[data-place="live"]');
  await expect.poll(() => refused.toSorted()).toEqual(['hd/stadium-day.webp', 'players.webp', 'stadium-day.webp']);
  await stopTime(page);
  await page.clock.runFor(3000);
  const settled = await bakes(page);
  for (const play of ['card', 'shot'] as const) {
    await page.evaluate((kind) => QZ.fb[kind](), play);
    await page.clock.runFor(4000);
  }
  const [left = [], right = []] = await page.$eval('#fb-back', (canvas: HTMLCanvasElement) =>
    [5, 995].map((x) => [...(canvas.getContext('2d')?.getImageData(x, 0, 1, 600).data ?? [])]),
  );
  expect([left.slice(-4), await bakes(page), refused.length]).toEqual([[0x2a, 0x6e, 0x33, 255], settled, 3]);
  // The advertising boards reach from edge to edge, although they are drawn at an angle.
  for (const column of [left, right])
    expect(column.filter((red, at) => at % 4 === 0 && red < 8 && (column[at + 1] ?? 99) < 12).length).toBeGreaterThan(
      5,
    );
});
