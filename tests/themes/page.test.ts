/** The page for choosing a theme, and themes whose code is still loading. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { addHoldings, ANIMATED_THEMES } from './animated-themes';

declare const QZ: Required<Namespace>;

const mark = (page: Page, name: string): Promise<string | null> => page.getAttribute('html', name);

const fetched = (page: Page): Promise<string[]> =>
  page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name));

test('a chosen theme and mood stay after a restart and in another portfolio, and no other theme is loaded', async () => {
  const page = await openInBrowser({ path: '#themes', reducedMotion: true });
  await page.click('[data-th-skin=standard]');
  // The preview ends after twelve seconds, so the click and the look at its result are one step.
  const preview = await page.locator('[data-th-pick=storm]').evaluate((button: HTMLElement) => {
    button.click();
    return [document.documentElement.dataset['market'], document.querySelector('#th-settings')?.textContent];
  });
  expect(preview).toEqual(['storm', expect.stringContaining('Предпросмотр — через несколько секунд')]);
  await page.click('[data-th-src=fixed]');
  await page.click('[data-th-pick=rain]');
  expect([await mark(page, 'data-market'), await page.locator('[data-th-sens]').count()]).toEqual(['rain', 0]);
  await page.click('[data-th-mood]');
  expect(await mark(page, 'data-market')).toBe('off');
  await page.click('[data-th-mood]');
  await page.click('[data-th-power=max]');

  await page.evaluate(async () => {
    QZ.app.go('overview');
    await QZ.store.flush();
  });
  await page.reload();
  await page.waitForSelector('#bull-fig');
  expect(await page.evaluate(() => QZ.bull.state())).toMatchObject({ mode: 'rain', power: 1.6 });
  const names = await fetched(page);
  const others = ANIMATED_THEMES.filter(({ skin }) => skin !== 'standard').flatMap(({ pictures }) => pictures ?? []);
  expect(names.filter((name) => others.some((folder) => name.includes(`/img/${folder}/`)))).toEqual([]);
  expect(names.filter((name) => /\/painter-.*\.js$/.test(name))).toHaveLength(1);

  // The first portfolio is closed with the mood "rain". When it is opened again, the newer choice must stay.
  await page.evaluate(() => QZ.pf.create('Долгосрок'));
  expect(await page.evaluate(() => [QZ.pf.current() !== 'main', QZ.bull.cfg().fixed])).toEqual([true, 'rain']);
  await page.evaluate(() => QZ.forms.weatherSheet?.());
  await page.click('.sheet [data-th-pick=gold]');
  await page.click('.sheet .btn.primary');
  await page.waitForSelector('.sheet', { state: 'detached' });
  expect(await page.evaluate(() => QZ.pf.switchTo('main'))).toBe(true);
  expect(await page.evaluate(() => QZ.bull.state())).toMatchObject({ on: true, mode: 'gold', power: 1.6 });

  await page.evaluate(() => QZ.forms.weatherSheet?.());
  await page.click('.sheet [data-th-src=market]');
  expect(await page.textContent('.sheet [data-th-pick=storm]')).toContain('ниже −4%');
});

test('a picture of the gallery that cannot be fetched leaves no broken frame', async () => {
  const page = await openInBrowser({ skin: 'wallst', expected: /thumb\.webp/ });
  await page.route('**/thumb.webp', (route) => route.abort());
  const refused = page.waitForEvent('requestfailed');
  await page.evaluate(() => QZ.app.go('themes'));
  await refused;
  await expect.poll(() => page.locator('.th-gallery img[src$="thumb.webp"]').count()).toBe(0);
});

test('a theme’s code that arrives after the theme was left draws nothing; if it failed to load, it is requested again', async () => {
  const page = await openInBrowser({ skin: 'wallst', expected: /painter-/ });
  const wear = (skin: string) => page.evaluate((id) => QZ.app.setSkin(id), skin);
  await page.route('**/painter-*', (route) => route.abort(), { times: 1 });
  await Promise.all([page.waitForEvent('console', (said) => said.text().startsWith('theme')), wear('standard')]);
  expect([await mark(page, 'data-market'), await page.locator('.fx-layer').count()]).toEqual(['clouds', 0]);

  const asked = page.waitForResponse('**/painter-*');
  await page.evaluate(() => {
    QZ.app.applyTheme();
    QZ.app.setSkin('wallst');
  });
  await (await asked).finished();
  expect(await page.locator('#bull-fig').count()).toBe(0);
  await wear('standard');
  await page.waitForSelector('#bull-fig');
});

test('the newspaper theme shows the day’s result, and loads a picture only when it is shown', async () => {
  const page = await openInBrowser({ skin: 'wallst', globals: { QZ_NO_MOOD_TOAST: false } });
  const crowds = () => page.locator('.ws-ed.storm img[src]').count();
  expect([await page.textContent('.ws-quotes'), await crowds()]).toEqual(['котировки загружаются…', 0]);
  const told = await page.evaluate(() => {
    // The theme shows a mood only after the first closed day, so this simulates one.
    const real = QZ.engine.lastClosed;
    const d = QZ.util.today();
    QZ.engine.lastClosed = () => ({ d }) as ReturnType<typeof real>;
    QZ.emit('live', { d, ret: -0.05, pnl: -5, a: {} } as never);
    QZ.engine.lastClosed = real;
    return [document.documentElement.dataset['ws'], document.querySelector('#toast-root')?.textContent?.trim()];
  });
  expect([...told, await crowds()]).toEqual(['storm', 'Экстренный выпуск: портфель −5,00% за день', 1]);
  await addHoldings(page);
  await expect.poll(() => page.locator('.ws-quotes b').allTextContents()).toEqual(['BTC', 'ETH', 'SOL']);
  await page.waitForSelector('#kpi-total[data-tag] .ws-deck');

  // The newspaper's picture appears below a short page; a long one has no space for it.
  const sheet = page.locator('.ws-ed.sun .ws-sheet');
  await page.evaluate(() => (Object.assign(QZ.ws.cfg(), { src: 'fixed', fixed: 'sun' }), QZ.ws.apply()));
  for (const [id, shown] of [
    ['set-quotes', true],
    ['analytics', false],
  ] as const) {
    await page.evaluate((view) => QZ.app.go(view), id);
    await expect.poll(() => sheet.isVisible()).toBe(shown);
  }
});
