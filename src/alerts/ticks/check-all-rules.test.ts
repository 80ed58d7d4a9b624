// @vitest-environment happy-dom
import { describe, expect, it, vi } from 'vitest';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { $, $$ } from '../../foundation/ui/elements';
import { createDiaryWithHoldings, NOON, createTestRule, startAlerts, installFakeClock } from '../fixture';

installFakeClock();

const APPLE = createCoin('AAPL', { sym: null, source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', cat: 'ETH' });
const onPortfolio = () => createTestRule('r', { type: 'jump', target: 'portfolio', window: 60, value: 2 });
const onBitcoin = () => createTestRule('r', { type: 'jump', target: 'asset', asset: 'BTC', window: 5, value: 3 });

function withShare(alerts: Parameters<typeof createDiaryWithHoldings>[0]) {
  const doc = createDiaryWithHoldings(alerts);
  doc.assets.push({ ...APPLE });
  doc.ops.push(createOperation('2024-03-06', 'deposit', { asset: 'AAPL', qty: 100, price: 100, time: '09:00' }));
  return doc;
}

describe('a price alert', () => {
  it('fires once, counts as unread, and fires again after it was switched on again', async () => {
    const { alerts, tick, market } = await startAlerts(createDiaryWithHoldings());
    const { id } = alerts.saveRule(null, { type: 'price', asset: 'BTC', cond: 'above', value: 51_000, repeat: 'once' });
    expect([await tick(), await tick({ BTC: 51_000 }), await tick()]).toEqual([[], ['BTC: цена 51 000,00 $'], []]);
    expect([alerts.unread(), alerts.chartOf({ alert: id })]).toEqual([
      1,
      { a: 'BTC', level: { v: 51_000, cond: 'above', fired: true } },
    ]);
    alerts.switchRule(id, true);
    market.isReachable = false;
    expect(await tick()).toEqual([]);
    market.isReachable = true;
    expect(await tick()).toHaveLength(1);
  });

  it('is marked as fired on the chart that was opened from it, and no longer marked after it was deleted', async () => {
    const { alerts, tick } = await startAlerts(createDiaryWithHoldings());
    const { createAlertLines, highlightAlertPrice } = await import('../../charts/widgets/annotations/reference-lines');
    const labels = () =>
      createAlertLines({ src: 'aggregate', sym: 'BTCUSDT', key: 'aggregate:BTCUSDT' }).map(({ label }) => label);
    const { id } = alerts.saveRule(null, { type: 'price', asset: 'BTC', cond: 'above', value: 51_000, repeat: 'once' });
    highlightAlertPrice(alerts.chartOf({ alert: id }));
    await tick({ BTC: 51_000 });
    expect(labels()).toEqual([expect.stringContaining('Сработало')]);
    alerts.remove(id);
    expect(labels()).toEqual([]);
  });

  it('is still checked in an empty diary without its asset, also when only TradingView is polled', async () => {
    const { alerts, tick, engine, app } = await startAlerts(withShare([]));
    for (const asset of ['AAPL', 'ETH'])
      alerts.saveRule(asset, { type: 'price', asset, cond: 'above', value: 1, repeat: 'once' });
    const empty = createDiary({ assets: [], alerts: alerts.list() });
    Object.assign(engine.set(empty).settings, { quotes: [], quotes360: true, curList: ['USD'] });
    alerts.switchRule('ETH', false);
    await app.tvTick();
    expect([app.symbolsToPoll(), await tick()]).toEqual([[], ['AAPL: цена 200,00 $']]);
    alerts.switchRule('ETH', true);
    expect(await tick()).toEqual(['ETH: цена 2 000,00 $']);
  });

  it('that repeats is silent on a day without trading, unless it was switched on again since', async () => {
    const { alerts, app, tick, market } = await startAlerts(withShare([]));
    alerts.saveRule('r', { type: 'price', asset: 'AAPL', cond: 'above', value: 190, repeat: 'daily' });
    const { recordQuoteAndInferTradeTime } = await import('../../market/shares/last-trade');
    const readQuotes = async () => {
      recordQuoteAndInferTradeTime('NASDAQ:AAPL', [market.sharePrice]);
      await app.tvTick();
      return tick();
    };
    expect(await readQuotes()).toEqual(['AAPL: цена 200,00 $']);
    expect([await tick({}, DAY), await readQuotes()]).toEqual([[], []]);
    alerts.switchRule('r', true);
    expect(await readQuotes()).toEqual(['AAPL: цена 200,00 $']);
    expect([await tick({}, DAY), await readQuotes()]).toEqual([[], []]);
    market.sharePrice = 201;
    expect(await readQuotes()).toEqual(['AAPL: цена 201,00 $']);
  });
});

it('an alert that fires while its form is open doesn’t fire again after it is saved', async () => {
  const { alerts, tick, QZ } = await startAlerts(createDiaryWithHoldings());
  // The alert is created as from a chart, since a form adds fields that such an alert doesn’t need.
  const asked = { type: 'price', asset: 'BTC', cond: 'above', value: 51_000, repeat: 'once' } as const;
  const { id } = alerts.saveRule(null, asked);
  QZ.forms?.alertForm?.(id);
  expect(await tick({ BTC: 51_000 })).toHaveLength(1);
  $('.alert-form .btn.primary')?.click();
  expect(await tick()).toEqual([]);
  const opened = { at: Date.now() - MINUTE, fields: asked };
  alerts.saveRule(id, { ...asked, value: 50_500 }, { opened });
  expect(await tick()).toHaveLength(1);
});

it('an alert that gets another asset doesn’t keep the price of the former one', async () => {
  const rule = createTestRule('r', { type: 'price', asset: 'BTC', cond: 'below', value: 40_000 });
  const { alerts, tick, QZ } = await startAlerts(createDiaryWithHoldings([rule]));
  QZ.forms?.alertForm?.('r');
  const form = $$('.alert-form').at(-1);
  const asset = form?.querySelector('select');
  if (asset) asset.value = 'ETH';
  asset?.dispatchEvent(new Event('change', { bubbles: true }));
  form?.querySelector<HTMLElement>('.btn.primary')?.click();
  expect([await tick(), alerts.list()[0]?.asset]).toEqual([[], 'BTC']);
});

it('the form of a sharp-move alert says if its coin is neither held nor among the quotes', async () => {
  const doc = createDiaryWithHoldings([
    createTestRule('r', { type: 'jump', target: 'asset', asset: 'SOL', window: 60, value: 3 }),
  ]);
  doc.assets.push(createCoin('SOL', { sym: 'SOLUSDT' }));
  const { QZ } = await startAlerts(doc);
  const says = (): boolean => {
    QZ.forms?.alertForm?.('r');
    return /Этого актива нет в портфеле/.test($$('.alert-form').at(-1)?.textContent ?? '');
  };
  doc.settings.quotes = [];
  expect(says()).toBe(true);
  doc.settings.quotes = [{ src: 'aggregate', sym: 'SOLUSDT' }];
  expect(says()).toBe(false);
});

it.each([true, false])('the form offers an alert on the plan only if there are categories: %s', async (useCats) => {
  const { QZ, engine } = await startAlerts(createDiaryWithHoldings());
  Object.assign(engine.get()?.settings ?? {}, { useCats });
  QZ.forms?.alertForm?.();
  expect($$('.alert-form').at(-1)?.querySelector('[data-type="plan"]') !== null).toBe(useCats);
});

it('the form of a price alert says if there is no asset whose price it could watch', async () => {
  const { QZ } = await startAlerts(createDiary({ assets: [] }));
  QZ.forms?.alertForm?.();
  expect($$('.alert-form').at(-1)?.textContent).toContain('Нет активов с котировкой');
});

it('an alert on a portfolio’s value is deleted with that portfolio only', async () => {
  const { alerts, QZ } = await startAlerts(
    createDiaryWithHoldings([
      createTestRule('a', { type: 'value', pf: 'gone', value: 1 }),
      createTestRule('b', { type: 'value', pf: 'main', value: 1 }),
      createTestRule('c', { type: 'pnlDay', value: 1 }),
    ]),
  );
  expect(alerts.ofPortfolio('gone')).toHaveLength(1);
  QZ.emit('portfolio:removed', 'gone');
  expect(alerts.list().map(({ id }) => id)).toEqual(['b', 'c']);
});

it('twenty alerts that fire together show three toasts, and the last one counts the others', async () => {
  const rules = Array.from({ length: 20 }, (_, i) =>
    createTestRule(`r${i}`, { type: 'price', asset: 'BTC', cond: 'above', value: 50_001 + i }),
  );
  const { tick } = await startAlerts(createDiaryWithHoldings(rules));
  document.body.innerHTML = '<div id="toast-root"></div>';
  expect(await tick({ BTC: 60_000 })).toHaveLength(20);
  const shown = [...document.querySelectorAll('.toast.alert')].map(({ textContent }) => textContent);
  expect([shown.length, shown.at(-1)]).toEqual([3, 'Ещё оповещений: 18']);
});

describe('an alert on the whole portfolio', () => {
  it('waits two minutes for a missing price, and doesn’t take its arrival for a sharp move', async () => {
    const below = createTestRule('v', { type: 'value', cond: 'below', value: 85_000 });
    const { tick, app } = await startAlerts(withShare([below, onPortfolio()]));
    const { tv } = await import('../../market/shares/tv');
    const quotes = vi.mocked(tv.quotes);
    const answer = quotes.getMockImplementation();
    quotes.mockResolvedValue({});
    expect([await tick(), await tick({}, MINUTE), await tick({}, MINUTE)]).toEqual([[], [], ['Портфель: 80 000,00 $']]);
    await tick({}, MINUTE);
    if (answer) quotes.mockImplementation(answer);
    await app.tvTick();
    expect([await tick({}, MINUTE), await tick({}, MINUTE), app.live?.usd]).toEqual([[], [], 90_000]);
    expect(await tick({ BTC: 52_700 })).toEqual(['Портфель: +3,00% за 1 час']);
  });

  it('doesn’t take the correction of an operation for a sharp move', async () => {
    const doc = createDiaryWithHoldings([onPortfolio()]);
    const { tick, engine } = await startAlerts(doc);
    for (let i = 0; i < 3; i++) await tick({}, MINUTE);
    for (const bought of doc.ops.slice(0, 1)) engine.updateOp({ ...bought, qty: 2 });
    expect([await tick(), await tick({}, MINUTE)]).toEqual([[], []]);
    expect(await tick({ BTC: 47_000 })).toEqual(['Портфель: −5,00% за 1 час']);
  });

  type Started = Awaited<ReturnType<typeof startAlerts>>;
  it.each<[string, (started: Started) => unknown]>([
    ['a deposit', ({ engine }) => engine.addOp(createOperation('2024-03-06', 'deposit', { asset: 'USDT', qty: 5000 }))],
    [
      'a change of a stake that lowers its rewards',
      ({ engine }) => {
        for (const stake of engine.get()?.stakes ?? []) stake.payout = 'Y';
        engine.rebuild();
      },
    ],
    [
      'a look at another portfolio',
      async ({ engine, tick, alerts }) => {
        const doc = engine.get();
        engine.set(createDiaryWithHoldings(alerts.list(), { pfId: 'other' }));
        expect(await tick({}, MINUTE)).toEqual([]);
        if (doc) engine.set(doc);
      },
    ],
  ])('adds up the fall before and after %s', async (_, change) => {
    const stake = { id: 's', asset: 'ETH', qty: 10, apr: 400, term: 0, start: '2024-03-01', payout: 'D' };
    const ops = [createOperation('2024-03-01', 'deposit', { asset: 'ETH', qty: 10, price: 2000 })];
    const started = await startAlerts(createDiaryWithHoldings([onPortfolio()], { ops, days: [], stakes: [stake] }));
    const fall = async (price: number) => [await started.tick({ ETH: price }, MINUTE), await started.tick({}, MINUTE)];
    expect([await fall(2000), await fall(1970)].flat(2)).toEqual([]);
    await change(started);
    expect([await fall(1970), await fall(1955)].flat(2)).toEqual([
      expect.stringMatching(/^Портфель: −2,\d+% за 1 час$/),
    ]);
  });
});

describe('a sharp-move alert', () => {
  it('measures within its time window, and the samples are saved every two minutes outside the diary', async () => {
    const { tick, store, alerts, engine } = await startAlerts(createDiaryWithHoldings([onBitcoin()]));
    await tick();
    for (let i = 0; i < 9; i++) expect(await tick({ BTC: 50_000 + 200 * i }, MINUTE)).toEqual([]);
    expect(await tick({ BTC: 52_200 })).toEqual(['BTC: +3,16% за 5 мин']);
    expect([alerts.unread(), vi.mocked(store.saveBig).mock.calls.length]).toEqual([0, 5]);
    expect(vi.mocked(store.saveAux).mock.calls.map(([name]) => name)).not.toContain('qz-jump');

    engine.set(engine.newDb());
    await tick();
    alerts.flush();
    expect(vi.mocked(store.saveBig).mock.lastCall?.[1]).toHaveProperty('s', {});
  });

  it('fires again during its cooldown only if its threshold was changed', async () => {
    const { id, ...fields } = { ...onBitcoin(), window: 60 };
    const { tick, alerts } = await startAlerts(createDiaryWithHoldings([{ id, ...fields }]));
    alerts.setMyMoves(true, 3, 0);
    for (let i = 0; i < 3; i++) await tick({}, MINUTE);
    expect(await tick({ BTC: 48_000 })).toHaveLength(2);
    alerts.saveRule(id, fields);
    alerts.setMyMoves(true, 3, 0);
    expect(await tick({ BTC: 47_000 })).toEqual([]);
    alerts.saveRule(id, { ...fields, value: 7 });
    alerts.setMyMoves(true, 7);
    expect([await tick(), await tick({ BTC: 46_000 })]).toEqual([[], Array(2).fill('BTC: −8,00% за 1 час')]);
  });

  it('uses archived candles for the time when the app was closed', async () => {
    const { tick, candles } = await startAlerts(createDiaryWithHoldings([onBitcoin()]));
    const rows = [3, 2].map((ago) => [NOON - ago * MINUTE, 52_000, 52_500, 51_900, 52_000] as const);
    vi.spyOn(candles, 'rows').mockReturnValue(rows);
    expect(await tick()).toEqual(['BTC: −4,76% за 5 мин']);
  });

  it.each(['USD', 'RUB'])('on a share in %s counts its opening gap, also if the app starts after it', async (cur) => {
    const rule = { type: 'jump', target: 'asset', asset: 'AAPL', window: 60, value: 5, setAt: NOON } as const;
    const doc = withShare([createTestRule('r', rule)]);
    Object.assign(doc.assets.at(-1) ?? {}, { cur });
    const { tick, app, market, candles } = await startAlerts(doc);
    const hour = [NOON - 16 * HOUR, 220, 220, 220, 220] as const;
    vi.spyOn(candles, 'rows').mockImplementation((_, tf) => (tf === '1h' ? [hour] : []));
    const settledTo = vi.spyOn(candles, 'settledTo').mockReturnValue(NOON - 15 * HOUR);
    market.shareCurrency = cur;
    await app.tvTick();
    expect(await tick()).toEqual([]);
    settledTo.mockReturnValue(NOON);
    expect(await tick({}, MINUTE)).toEqual(['AAPL: −9,09% за 1 час']);
  });

  it('ignores the step to another instrument, and the step after prices were missing', async () => {
    const doc = createDiaryWithHoldings([onBitcoin()]);
    const { tick, market, engine } = await startAlerts(doc);
    for (let i = 0; i < 3; i++) await tick({}, MINUTE);
    Object.assign(engine.asset('BTC') ?? {}, { sym: 'WBTCUSDT' });
    expect([await tick({ WBTC: 60_000 }), await tick({}, MINUTE)]).toEqual([[], []]);
    delete market.prices['WBTC'];
    for (let i = 0; i < 12; i++) await tick({}, MINUTE);
    expect(await tick({ WBTC: 70_000 })).toEqual([]);
  });

  it('on all held assets checks each of them, and remembers for a day when assets that are no longer held fired', async () => {
    const doc = createDiaryWithHoldings();
    for (const id of ['СБЕР', 'ГАЗП']) {
      doc.assets.push(createCoin(id, { sym: 'ETHUSDT', cat: 'ETH' }));
      doc.ops.push(createOperation('2024-03-05', 'deposit', { asset: id, qty: 1, price: 2000 }));
    }
    const { tick, alerts } = await startAlerts(doc);
    const setting = alerts.setMyMoves(true, 5, 0);
    setting.fired = { lately: NOON - HOUR, long: NOON - DAY };
    for (let i = 0; i < 3; i++) await tick({}, MINUTE);
    expect(await tick({ ETH: 2100 })).toEqual(['ETH', 'СБЕР', 'ГАЗП'].map((name) => `${name}: +5,00% за 1 час`));
    expect(await tick({ ETH: 2200 })).toEqual([]);
    expect(Object.keys(setting.fired)).toEqual([
      'lately',
      `${setting.id}_ETH_h`,
      expect.any(String),
      expect.any(String),
    ]);
  });
});

describe('outdated data fire no alerts', () => {
  it('a price that is no longer updated while others are', async () => {
    const { tick, market, alerts } = await startAlerts(createDiaryWithHoldings());
    await tick({ ETH: 2200 });
    delete market.prices['ETH'];
    await tick({}, HOUR);
    alerts.saveRule(null, { type: 'price', asset: 'ETH', cond: 'above', value: 2100, repeat: 'once' });
    alerts.saveRule(null, { type: 'assetDay', asset: 'ETH', value: 5, repeat: 'once' });
    expect([await tick(), await tick({ ETH: 2000 })]).toEqual([[], []]);
    expect(await tick({ ETH: 2200 })).toHaveLength(2);
  });

  it.each(['the connection', 'one price'])('a change of the portfolio while %s was missing', async (missing) => {
    const { tick, market } = await startAlerts(createDiaryWithHoldings([{ ...onPortfolio(), window: 5 }]));
    for (let i = 0; i < 3; i++) await tick({}, MINUTE);
    if (missing === 'one price') delete market.prices['BTC'];
    else market.isReachable = false;
    for (let i = 0; i < 20; i++) await tick({}, MINUTE);
    market.isReachable = true;
    expect([await tick({ BTC: 53_000 }), await tick({}, MINUTE)]).toEqual([[], []]);
    expect(await tick({ BTC: 55_190 })).toEqual(['Портфель: +3,00% за 5 мин']);
  });

  it('the step from the ruble’s stored rate to today’s', async () => {
    const { tick, engine } = await startAlerts(
      createDiaryWithHoldings([createTestRule('r', { type: 'jump', target: 'fx', value: 1 })]),
    );
    const told = (value: number, ts = Date.now()) => engine.setFxLive('RUB', 'cb', { value, ts });
    told(90, NOON - 7 * DAY);
    for (let i = 0; i < 3; i++) await tick();
    told(100);
    expect([await tick(), await tick({}, MINUTE)]).toEqual([[], []]);
    told(102);
    expect(await tick()).toEqual(['USD/RUB: +2,00% за 15 мин']);
  });

  it('a new exchange rate of a share’s currency, or another source of it', async () => {
    const rule = { type: 'jump', window: 60, value: 2, setAt: NOON } as const;
    const doc = withShare([
      createTestRule('p', { ...rule, target: 'portfolio' }),
      createTestRule('s', { ...rule, target: 'asset', asset: 'AAPL' }),
    ]);
    Object.assign(doc.assets.at(-1) ?? {}, { cur: 'RUB' });
    Object.assign(doc.settings, { fxMode: 'cbr', fxCbr: { value: 0.1, ts: NOON - 7 * DAY } });
    const { tick, app, engine, market } = await startAlerts(doc);
    market.shareCurrency = 'RUB';
    const pass = async () => {
      await app.tvTick();
      return [await tick(), await tick({}, MINUTE)].flat();
    };
    expect(await pass()).toEqual([]);
    engine.setFxLive('RUB', 'cb', { value: 0.11, ts: Date.now() });
    expect([await pass(), await pass()]).toEqual([[], []]);
    engine.setFiatCfg('RUB', { src: 'manual', manual: 0.12 });
    expect([await pass(), await pass()]).toEqual([[], []]);
    market.sharePrice = 190;
    expect(await pass()).toEqual(['Портфель: −3,52% за 1 час', 'AAPL: −5,00% за 1 час']);
  });

  it('but moves of the ruble still fire while the market price replaces exchanger quotes', async () => {
    const { tick, engine } = await startAlerts(
      createDiaryWithHoldings([createTestRule('r', { type: 'jump', target: 'fx', value: 1 })]),
    );
    const moved = (beside: number) => engine.setFxLive('RUB', 'cb', { value: beside - 2, beside, ts: Date.now() });
    for (const rate of [100, 100, 100]) {
      moved(rate);
      expect(await tick({}, MINUTE)).toEqual([]);
    }
    moved(102);
    expect(await tick()).toEqual(['USD/RUB: +2,00% за 15 мин']);
  });

  it('yesterday’s change, until yesterday is closed', async () => {
    const rules = (['assetDay', 'pnlDay'] as const).map((type) =>
      createTestRule(type, { type, asset: 'BTC', value: 3 }),
    );
    const { tick, app } = await startAlerts(createDiaryWithHoldings(rules));
    expect(await tick({ BTC: 55_000 })).toHaveLength(2);
    app.closing = true;
    expect(await tick({}, 12 * HOUR)).toEqual([]);
    app.closing = false;
    expect([await tick(), await tick({ BTC: 50_000 })]).toEqual([[], [expect.any(String), expect.any(String)]]);
  });

  it('a change of the day, until today’s exchange rate is known', async () => {
    const days = [createClosedDay('2024-03-05', { BTC: 50_000, ETH: 2000 }, { fx: 90 })];
    const doc = createDiaryWithHoldings([createTestRule('r', { type: 'pnlDay', value: 3 })], { days });
    Object.assign(doc.settings, { displayCur: 'RUB', curList: ['RUB'], fxCbr: { value: 90, ts: NOON - DAY } });
    const { tick, engine } = await startAlerts(doc);
    expect([await tick({ BTC: 55_000 }), await tick()]).toEqual([[], []]);
    engine.setFxLive('RUB', 'cb', { value: 91, ts: Date.now() });
    expect([await tick(), await tick()]).toEqual([[expect.stringContaining('за день')], []]);
  });

  it('a move that was already reported, when the alert’s cooldown ends', async () => {
    const { tick } = await startAlerts(createDiaryWithHoldings([{ ...onBitcoin(), window: 60 }]));
    for (let i = 0; i < 3; i++) await tick({}, MINUTE);
    expect(await tick({ BTC: 53_000 })).toHaveLength(1);
    for (let i = 0; i < 62; i++) expect(await tick({}, MINUTE)).toEqual([]);
  });
});

describe('an alert on a drawing', () => {
  const level = { id: 'd', type: 'hline', a: { t: NOON, v: 150 } };

  it('has its instrument polled, follows the drawing to another key, and is deleted with the drawing', async () => {
    const doc = createDiary();
    doc.settings.chartDraw = { 'aggregate:SOLUSDT': [level] };
    const { tick, alerts, app } = await startAlerts(doc);
    alerts.addDrawAlert('mexc:SOLUSDT', 'd', { title: 'SOL', name: 'Луч' });
    await tick({ SOL: 149 });
    expect([await tick(), await tick({ SOL: 151 })]).toEqual([[], ['SOL: цена 151,00 пересекла «Луч»']]);
    expect(alerts.drawAlertOf('aggregate:SOLUSDT', 'd')?.enabled).toBe(false);
    doc.settings.chartDraw = {};
    await tick();
    expect([alerts.list(), Object.keys(app.watch)]).toEqual([[], []]);
  });

  it('on a share extends a ray by candles, not by days without trading', async () => {
    const doc = withShare([createTestRule('r', { type: 'draw', key: 'tv:NASDAQ:AAPL', draw: 'd', setAt: NOON })]);
    const days = [-40, -39, -30, -29, -2, -1, 0].map((ago) => NOON - 12 * HOUR + ago * DAY);
    const ray = { id: 'd', type: 'ray', a: { t: days[0], v: 100 }, b: { t: days[2], v: 120 } };
    doc.settings.chartDraw = { 'tv:NASDAQ:AAPL': [ray] };
    const { tick, alerts, app, market, candles } = await startAlerts(doc);
    vi.spyOn(candles, 'rows').mockReturnValue(days.map((t) => [t, 1, 1, 1, 1]));
    for (market.sharePrice of [159, 161]) await app.tvTick().then(() => tick());
    expect(alerts.log().map(({ body }) => body)).toEqual(['▲ снизу вверх · линия 160,00']);
  });
});

describe('a share whose price is far lower in the morning', () => {
  const key = 'tv:NASDAQ:AAPL';
  const setAt = NOON - 9 * DAY;
  const rules = () => [
    createTestRule('price', { type: 'price', asset: 'AAPL', cond: 'below', value: 190, setAt }),
    createTestRule('line', { type: 'draw', key, draw: 'd', title: 'AAPL', name: 'Луч', setAt }),
    createTestRule('day', { type: 'assetDay', asset: 'AAPL', dir: 'down', value: 20 }),
    createTestRule('hour', { type: 'jump', target: 'asset', asset: 'AAPL', window: 60, value: 20 }),
  ];
  const fallen = [
    'AAPL: цена 110,00 $',
    'AAPL: цена 110,00 пересекла «Луч»',
    'AAPL: −45,00% за день',
    'AAPL: −45,00% за 1 час',
  ];

  it.each([
    ['was split: alert prices are adjusted and nothing fires', 20, [[Date.UTC(2024, 2, 6), 10] as const], [], [19, 19]],
    ['has really fallen: the alerts fire', 110, [], fallen, [190, 190]],
  ])('%s', async (_, share, splits, told, levels) => {
    const doc = createDiaryWithHoldings(rules());
    doc.assets.push({ ...APPLE });
    doc.ops.push(createOperation('2024-03-05', 'deposit', { asset: 'AAPL', qty: 1, price: 200 }));
    doc.days = [createClosedDay('2024-03-05', { BTC: 50_000, ETH: 2000, AAPL: 200 })];
    const level = { id: 'd', type: 'hline', a: { t: setAt, v: 190 }, setAt };
    doc.settings.chartDraw = { [key]: [level] };
    const { tick, alerts, app, market, candles } = await startAlerts(doc);
    const { candleArchive } = await import('../../market/archive/device-archive');
    const sync = vi.spyOn(candles, 'sync').mockResolvedValue(0);
    const quoted = async (price: number, after?: number) => {
      market.sharePrice = price;
      await app.tvTick();
      return tick({}, after);
    };
    const known = (ago: number, p: number) => {
      candleArchive.mergeRows(key, '1D', [[Date.UTC(2024, 2, 6 - ago), p, p, p, p, 1]]);
      Object.assign(candleArchive.getSeries(key, '1D'), { sync: Date.now(), splits: ago ? [] : splits });
    };
    known(1, 200);
    for (const price of [200, 200, share]) expect(await quoted(price, MINUTE)).toEqual([]);
    expect(sync).toHaveBeenCalledWith({ only: key, force: true });
    known(0, share);
    expect(await quoted(share)).toEqual(told);
    const drawn = (doc.settings.chartDraw as Record<string, (typeof level)[]>)[key];
    expect([alerts.list()[0]?.value, drawn?.[0]?.a.v]).toEqual(levels);
    // This price is below the adjusted levels.
    expect(await quoted(18)).toHaveLength(told.length ? 0 : 2);
  });
});

it('a share split fires no alerts about a loss before or after the user enters it, but a real loss does', async () => {
  const rules = [
    createTestRule('v', { type: 'value', cond: 'below', value: 80_000, pf: 'main' }),
    createTestRule('d', { type: 'pnlDay', dir: 'down', value: 5 }),
    createTestRule('j', { type: 'jump', target: 'portfolio', window: 60, value: 5 }),
  ];
  const doc = createDiaryWithHoldings(rules);
  doc.assets.push({ ...APPLE });
  doc.ops.push(createOperation('2024-03-05', 'deposit', { asset: 'AAPL', qty: 100, price: 200 }));
  doc.days = [createClosedDay('2024-03-05', { BTC: 50_000, ETH: 2000, AAPL: 200 })];
  const { tick, app, engine, market, candles } = await startAlerts(doc);
  const { candleArchive } = await import('../../market/archive/device-archive');
  const { findFirstMissedSplit, createSplitCorrection } = await import('../../forms/missed-splits');
  const key = 'tv:NASDAQ:AAPL';
  vi.spyOn(candles, 'sync').mockResolvedValue(0);
  const hour = async (bitcoin = 50_000) => {
    const told: string[] = [];
    for (let i = 0; i < 4; i++) {
      await app.tvTick();
      told.push(...(await tick({ BTC: bitcoin }, 5 * MINUTE)));
    }
    return told;
  };
  const known = (p: number, days: number[]) =>
    candleArchive.mergeRows(
      key,
      '1D',
      days.map((n) => [Date.UTC(2024, 2, n), p, p, p, p, 1]),
    );
  known(200, [4, 5]);
  Object.assign(candleArchive.getSeries(key, '1D'), { sync: Date.now(), splits: [] });
  expect(await hour()).toEqual([]);
  market.sharePrice = 20;
  expect(await hour()).toEqual([]);
  known(20, [4, 5, 6]);
  Object.assign(candleArchive.getSeries(key, '1D'), { sync: Date.now(), splits: [[Date.UTC(2024, 2, 6), 10]] });
  expect([await hour(), app.live?.usd]).toEqual([[], 72_000]);
  engine.addOp(createOperation('2024-03-06', 'deposit', { asset: 'USDT', qty: 1000 }));
  expect([await hour(), app.live?.usd]).toEqual([[], 73_000]);
  // The next day also closes with prices after the split.
  vi.setSystemTime(NOON + DAY);
  expect([await hour(), engine.lastClosed()?.d]).toEqual([[], '2024-03-06']);
  const missed = findFirstMissedSplit(engine.asset('AAPL') ?? APPLE);
  if (missed) engine.addOp(createSplitCorrection(missed));
  expect([await hour(), app.live?.usd]).toEqual([[], 91_000]);
  expect(await hour(38_000)).toHaveLength(3);
});

it.each([
  [
    'right after a start, before the split is known',
    undefined,
    createTestRule('v', { type: 'value', cond: 'below', value: 80_000 }),
  ],
  [
    'when the split becomes known',
    [],
    createTestRule('j', { type: 'jump', target: 'portfolio', window: 60, value: 5 }),
  ],
])('a share split fires no portfolio alert %s', async (_, unknown, watching) => {
  const doc = createDiaryWithHoldings([watching]);
  doc.assets.push({ ...APPLE });
  doc.ops.push(createOperation('2024-03-05', 'deposit', { asset: 'AAPL', qty: 100, price: 200 }));
  // The exchange already reports yesterday’s closing price adjusted for the split.
  doc.days = [createClosedDay('2024-03-05', { BTC: 50_000, ETH: 2000, AAPL: 20 })];
  const { tick, app, market } = await startAlerts(doc);
  const { candleArchive } = await import('../../market/archive/device-archive');
  candleArchive.mergeRows('tv:NASDAQ:AAPL', '1D', [[Date.UTC(2024, 2, 5), 20, 20, 20, 20, 1]]);
  const series = candleArchive.getSeries('tv:NASDAQ:AAPL', '1D');
  market.sharePrice = 20;
  for (const splits of [unknown, [[Date.UTC(2024, 2, 6), 10] as const]]) {
    Object.assign(series, { sync: Date.now(), splits });
    for (let i = 0; i < 2; i++) {
      await app.tvTick();
      expect(await tick({}, MINUTE / 2)).toEqual([]);
    }
  }
});

it('alert prices stored by an earlier version are adjusted for a split only if they were set before it', async () => {
  const before = `${(NOON - 9 * DAY).toString(36)}aaaaa`;
  const levels = { [`${before}1`]: 2500, [`${before}2`]: 250, [`${NOON.toString(36)}aaaaaa`]: 2500 };
  const rules = Object.entries(levels).map(([id, value]) =>
    createTestRule(id, { type: 'price', asset: 'AAPL', cond: 'above', value }),
  );
  const { tick, alerts, app, candles } = await startAlerts(withShare(rules));
  vi.spyOn(candles, 'splits').mockReturnValue([[Date.UTC(2024, 2, 6), 10]]);
  await app.tvTick();
  for (let i = 0; i < 2; i++) expect(await tick()).toEqual([]);
  expect(alerts.list().map(({ value }) => value)).toEqual([250, 250, 2500]);
});

it('prices that an earlier version has changed since a split are kept, and are adjusted for the next split only', async () => {
  const price = { type: 'price', asset: 'AAPL', cond: 'above', setAt: NOON - 9 * DAY } as const;
  const level = { id: 'd', type: 'hline', a: { t: NOON, v: 2500 }, setAt: NOON - 9 * DAY };
  const doc = withShare([
    createTestRule('new', { ...price, value: 2500 }),
    createTestRule('kept', { ...price, value: 250, asSet: 2500 }),
  ]);
  doc.settings.chartDraw = { 'tv:NASDAQ:AAPL': [level] };
  const { tick, alerts, app, candles } = await startAlerts(doc);
  const drawn = () => (doc.settings.chartDraw as Record<string, (typeof level)[]>)['tv:NASDAQ:AAPL'];
  const levels = () => [...alerts.list().map(({ value }) => value), drawn()?.[0]?.a.v];
  const splits = vi.spyOn(candles, 'splits').mockReturnValue([[Date.UTC(2024, 2, 6), 10]]);
  await app.tvTick();
  await tick();
  expect(levels()).toEqual([250, 250, 250]);
  for (const one of alerts.list()) one.value = 300;
  Object.assign(drawn()?.[0] ?? {}, { a: { t: NOON, v: 300 } });
  await tick();
  expect(levels()).toEqual([300, 300, 300]);
  splits.mockReturnValue([
    [Date.UTC(2024, 2, 6), 10],
    [Date.UTC(2024, 2, 8), 2],
  ]);
  // The second split is applied once, also on a device whose clock is behind.
  for (let i = 0; i < 2; i++) await tick();
  expect(levels()).toEqual([150, 150, 150]);
});

it('lineAt() returns no prices without a drawing', async () => {
  const { alerts } = await startAlerts(createDiaryWithHoldings());
  expect([alerts.lineAt(null, NOON), alerts.lineAt({ type: 'hline', a: { t: NOON, v: 5 } }, NOON)]).toEqual([[], [5]]);
});
