/**
 * Setting alerts, and getting each notification only once: in a browser, with several tabs, and in both native hosts.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { type PageOptions, openInBrowser } from '../open-in-browser';
import { recordBackgroundJob } from '../host-job';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

/**
 * Opens the app with half a bitcoin that was deposited three days ago, in a category with a target share of one half.
 */
async function holding(look: PageOptions = {}): Promise<Page> {
  const page = await openInBrowser({ reducedMotion: true, ...look });
  await page.evaluate(() => {
    const { app, engine, util } = QZ;
    Object.assign(engine.get()?.settings ?? {}, { pollSec: 2, setup: 'done' });
    engine.addAsset({ id: 'BTC', ticker: 'BTC', sym: 'BTCUSDT', cat: 'Coins', kind: 'market' });
    Object.assign(engine.category('Coins') ?? {}, { plan: 0.5 });
    engine.addOp({ d: util.addDays(util.today(), -3), type: 'deposit', asset: 'BTC', qty: 0.5, price: 90_000 });
    return app.afterDataChange();
  });
  return page;
}

const press = (place: Locator, name: string | RegExp): Promise<void> =>
  place.getByRole('button', { name, exact: true }).click();
const sheet = (page: Page, name: string): Locator => page.getByRole('dialog', { name, exact: true });
const fired = (page: Page): Promise<string[]> =>
  page.evaluate(() =>
    QZ.alerts
      .log()
      .map(({ type, bg }) => (bg ? 'job' : String(type)))
      .toSorted(),
  );

/** Updates the prices, and waits until all alerts were checked with them. */
const nextTick = (page: Page): Promise<void> => page.evaluate(() => QZ.app.tick(true));

test('every type of alert is set in the form, triggered once, and listed in the history of the highlighted bell', async () => {
  const page = await holding({ width: 390, height: 844 });
  await page.click('#menu-btn');
  await page.click('[data-menu="alerts"]');
  const [board, form] = [sheet(page, 'Оповещения'), sheet(page, 'Новое оповещение')];
  const TINY = '0,000001';
  const typed: [type: string, field: string, text: string][] = [
    ['Резкое движение', 'Порог, %', TINY],
    ['Цена актива', 'Значение, $', '99 000 000'],
    ['Изменение актива за день', 'Порог, %', TINY],
    ['Стоимость портфеля', 'Значение, $', '99 000 000'],
    ['Изменение портфеля за день', 'Порог, %', TINY],
    ['Отклонение от плана', 'Порог отклонения, п.п.', '5'],
    ['Ежедневная сводка', 'Время', '00:00'],
  ];
  for (const [type, field, text] of typed) {
    await press(board, 'Добавить оповещение');
    await press(form, type);
    if (type === 'Резкое движение') {
      await press(form, 'Актив');
      await press(form, 'Сохранить');
      await waitForToast(page, 'Укажите значение');
    }
    await form.getByLabel(field).fill(text);
    if (field === 'Значение, $') await form.getByLabel('Условие').selectOption('below');
    await page.keyboard.press('Enter');
    await form.waitFor({ state: 'detached' });
  }
  const all = ['assetDay', 'jump', 'plan', 'pnlDay', 'price', 'summary', 'value'];
  await expect.poll(() => fired(page)).toEqual(all);
  await nextTick(page);
  expect(await fired(page)).toEqual(all);
  // The seventh alert is a sharp move. The tab with the history counts it, but the number on the bell doesn't.
  expect(await page.textContent('#bell-badge')).toBe('6');
  await board.getByText('Выключенные и сработавшие · 6').waitFor();
  await press(board, 'История · 7');
  expect(await board.locator('.alert-row.unread').count()).toBe(7);
  await press(board, /^BTC: цена/);
  await page.locator('#bell-badge').waitFor({ state: 'hidden' });

  await page.evaluate(() => QZ.alerts.flush());
  await expect.poll(() => page.evaluate(() => QZ.store.bigNames())).toContain('qz-jump');
  expect(await page.evaluate(() => Object.keys(localStorage).filter((key) => key.includes('jump')))).toEqual([]);
});

test('until the user chooses a direction, it follows from the typed price', async () => {
  const page = await holding();
  await page.evaluate(() => {
    QZ.engine.addAsset({ id: 'ADA', ticker: 'ADA', sym: 'ADAUSDT', cat: 'Coins', kind: 'market' });
    QZ.forms.alertsSheet?.();
  });
  await press(sheet(page, 'Оповещения'), 'Добавить оповещение');
  const form = sheet(page, 'Новое оповещение');
  const [side, value] = [form.getByLabel('Условие'), form.getByLabel('Значение, $')];
  await value.fill('500');
  // Waits for the price of bitcoin, which may still be missing right after the start.
  await expect.poll(() => side.inputValue()).toBe('below');
  // Nobody holds this coin, so the app requests its price only when the coin is selected.
  await form.getByLabel('Актив').selectOption('ADA');
  await expect.poll(() => side.inputValue()).toBe('above');
  await value.fill('0,01');
  expect(await side.inputValue()).toBe('below');
  await side.selectOption('above');
  await value.fill('0,02');
  expect(await side.inputValue()).toBe('above');
});

test('the form keeps fields that it doesn’t show, and the list switches, changes and deletes alerts', async () => {
  const page = await holding();
  const stored = () => page.evaluate(() => QZ.alerts.list());
  await page.evaluate(() => {
    const kept = { ticker: 'PEPE', sym: 'PEPEUSDT', enabled: true };
    QZ.alerts
      .list()
      .push({ id: 'r', type: 'price', asset: 'PEPE', cond: 'below', value: 1.23456e-7, repeat: 'once', ...kept });
    QZ.forms.alertsSheet?.();
  });
  const [board, form] = [sheet(page, 'Оповещения'), sheet(page, 'Оповещение')];
  await press(board, 'Изменить');
  expect([await form.getByLabel('Актив').inputValue(), await form.getByLabel('Значение, $').inputValue()]).toEqual([
    'PEPE',
    '0,0000001235',
  ]);
  await page.evaluate(() => Object.assign(QZ.alerts.list()[0] ?? {}, { lastFired: 5, enabled: false }));
  await press(form, 'Раз в день');
  await press(form, 'Сохранить');
  expect(await stored()).toMatchObject([
    { value: 1.23456e-7, sym: 'PEPEUSDT', repeat: 'daily', lastFired: 5, enabled: true },
  ]);

  await board.getByRole('switch').click();
  await board.getByText('Активных оповещений нет').waitFor();
  await press(board, 'Удалить');
  await press(sheet(page, 'Удалить оповещение?'), 'Удалить');
  await press(board, 'Настройка');
  await board.getByRole('switch').click();
  for (const [text, shown] of [
    ['150', '5'],
    ['2,5', '2,5'],
  ] as const) {
    await board.getByLabel('За 1 час').fill(text);
    await page.keyboard.press('Enter');
    expect(await board.getByLabel('За 1 час').inputValue()).toBe(shown);
  }
  await press(board, 'Добавить');
  await board.getByText('Рынок штормит').waitFor({ state: 'detached' });
  expect(await stored()).toMatchObject([
    { type: 'myMoves', h1: 2.5, h24: 10 },
    { type: 'jump', target: 'portfolio' },
  ]);
});

test('a level put on a chart fires when the price goes through it, in one of two tabs', async () => {
  const one = await openInBrowser({ width: 1000, height: 700, reducedMotion: true });
  await one.evaluate(() => {
    const { fullscreenChart, AssetChart } = QZ.vc as Required<typeof QZ.vc>;
    const inst = QZ.candles.instrument('aggregate', 'SOLUSDT');
    fullscreenChart('SOL', (body) => new AssetChart(body, { inst, tf: '1h', fullscreen: true }));
  });
  await one.waitForFunction(() => QZ.chartkit.active()?.chart.points().length);
  await one.click('[data-aalert]');
  await one.fill('.cd-level input', '50 000');
  await one.click('.cd-level .primary');
  await waitForToast(one, 'Оповещение: когда цена пересечёт рисунок');
  await one.evaluate(() => QZ.app.overlay?.close());

  const two = await one.context().newPage();
  await two.goto(one.url());
  await two.waitForSelector('#view[data-view]');
  await two.keyboard.press('Shift');
  await two.waitForFunction(() => QZ.store.leads());
  await expect.poll(() => two.evaluate(() => QZ.app.quotes['aggregate:SOLUSDT']?.p)).toBeGreaterThan(0);
  for (const tab of [one, two]) {
    await nextTick(tab);
    await tab.evaluate(() => {
      Object.assign(QZ.app.quotes['aggregate:SOLUSDT'] ?? {}, { p: 50_001 });
      QZ.alerts.evaluate(QZ.app.live);
    });
    expect(await fired(tab)).toEqual(tab === one ? [] : ['draw']);
  }
  await expect.poll(() => one.textContent('#bell-badge')).toBe('1');
  expect(await fired(one)).toEqual(['draw']);

  await two.evaluate(() => void QZ.forms.alertsSheet?.('active'));
  await press(sheet(two, 'Оповещения'), 'Изменить');
  await press(sheet(two, 'Пересечение рисунка'), 'Каждый раз');
  await press(sheet(two, 'Пересечение рисунка'), 'Сохранить');
  await sheet(two, 'Оповещения').getByText('Пересечение рисунка · каждый раз · сработало').waitFor();
});

test('alerts about liquidations, the difficulty and the funds’ flows are triggered when the server has new data', async () => {
  const page = await openInBrowser({ globals: { QZ_LIQ_ALERT_MS: 300 } });
  await page.evaluate(async () => {
    const { alerts, store } = QZ;
    alerts.saveRule(null, { type: 'liq', min: 1, repeat: 'each' });
    for (const type of ['mkDiff', 'mkEtf'] as const) alerts.saveRule(null, { type, repeat: 'each' });
    store.saveAux('qz-mk-seen', { diff: '1', etf: '2020-01-01' });
  });
  await expect
    .poll(() => page.evaluate(() => QZ.alerts.mkTick()).then(() => fired(page)))
    .toEqual(['liq', 'mkDiff', 'mkEtf']);
  expect(await page.evaluate(() => QZ.alerts.mkTick())).toBe(0);
});

test.each(['android', 'windows'] as const)(
  'on %s the host shows notifications, gets its background job and returns the alerts that this has triggered',
  async (host) => {
    const page = await holding({ host });
    const calls: string[] = [];
    page.on('console', (message) => calls.push(message.text()));
    const last = (name: string): string => calls.findLast((call) => call.startsWith(`host ${name} `)) ?? '';
    const job = await recordBackgroundJob(page);
    await page.evaluate(() => {
      for (const cond of ['above', 'below'] as const)
        QZ.alerts.saveRule(cond, { type: 'price', asset: 'BTC', cond, value: 1, repeat: 'once' });
    });
    await expect.poll(() => last('notify')).toMatch(/^host notify \d{1,5} BTC: цена/);
    // The app itself tells the job that the first alert has been triggered.
    await expect.poll(job).toMatch(/"alerts":\[\{"id":"below"/);
    // The job gets only holdings that its exchange quotes. On a busy machine this quote may arrive after the app has
    // last updated the job.
    await expect.poll(() => page.evaluate(() => QZ.alerts.sync()).then(job)).toMatch(/"holdings":\[\{"id":"BTC"/);
    expect(await page.evaluate(() => QZ.native.sync('readFile', 'fg.json') !== null)).toBe(host === 'android');

    await page.evaluate(() => {
      QZ.native.sync(
        'writeFile',
        'alerts-fired.json',
        JSON.stringify([{ id: 'below', t: Date.now(), title: 'Meanwhile' }]),
      );
      QZ.openAlerts();
    });
    await sheet(page, 'Оповещения').getByText('Meanwhile').waitFor();
    expect([await fired(page), await page.evaluate(() => QZ.alerts.activeRules())]).toEqual([['job', 'price'], []]);
  },
);

/** Simulates that a tab is hidden or shown again. In the tests' browser, all tabs count as visible. */
function hide(page: Page, hidden: boolean): Promise<boolean> {
  return page.evaluate((value) => {
    Object.defineProperty(document, 'hidden', { configurable: true, value });
    return document.dispatchEvent(new Event('visibilitychange'));
  }, hidden);
}

test('a hidden tab leaves the alerts to a visible window', async () => {
  const one = await openInBrowser();
  const two = await one.context().newPage();
  await two.goto(one.url());
  await two.waitForSelector('#view[data-view]');
  const leading = () => Promise.all([one, two].map((page) => page.evaluate(() => QZ.store.leads())));
  await one.locator('#view').click({ position: { x: 1, y: 1 } });
  await expect.poll(leading).toEqual([true, false]);
  await hide(one, true);
  await expect.poll(leading).toEqual([false, true]);
  await hide(two, true);
  await hide(one, false);
  await expect.poll(leading).toEqual([true, false]);
});
