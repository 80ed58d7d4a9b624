// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createDeferred } from '../../charts/fixture';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { highlightLiquidationPrice } from '../../charts/widgets/annotations/reference-lines';
import { engine } from '../../diary/engine';
import { QZ } from '../../foundation/qz';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { type ChartTimeframe, getCandleEnd } from '../../market/bars/timeframes';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import type { Candle } from '../../market/types';
import '../replay';
import { createCandles, MARKET_START, NOW, openChart, mockMarket, advanceTime } from './fixture';
import { type ReplaySession, REPLAY_SPEEDS } from './replay-session';
import { formatPercent } from '../../foundation/text/numbers';
import { formatMoney } from '../../foundation/text/money';

/** The replay starts after the one-hour candle that opens at this time. */
const START = MARKET_START + 4 * DAY + 10 * HOUR;

let widget: AssetChart;
let toasts: string[];

const session = (): ReplaySession => widget.replay as ReplaySession;
const last = () => widget.chart.points().at(-1);
const press = (key: string, shiftKey = false) =>
  document.dispatchEvent(new KeyboardEvent('keydown', { key, shiftKey }));

const lowAt = ({ t, l }: Candle): number => createCandles('1h', t).find((hour) => hour.l === l)?.t ?? NaN;

async function start(at = START): Promise<void> {
  widget.replayAt(at, createCandles('1h'));
  widget.tradeAccount().reset(10_000);
  await advanceTime();
}

async function playFor(ms: number): Promise<void> {
  widget.replayAction('play');
  await advanceTime(ms);
  widget.replayAction('play');
}

async function turnTo(tf: ChartTimeframe): Promise<void> {
  widget.setTf(tf);
  await advanceTime();
}

/**
 * Checks that no visible price is from after the replay's time: all finished candles have ended by then, and the
 * current one contains only prices up to the current minute.
 */
function expectNoFuture(): void {
  const { moment, tf } = session();
  const shown = [...widget.chart.points()];
  const forming = getCandleEnd(last()?.t ?? 0, tf) > moment ? shown.pop() : undefined;
  expect(shown.at(-1)).toEqual(createCandles(tf).findLast(({ t }) => getCandleEnd(t, tf) <= moment));
  if (!forming) return;
  const past = createCandles('1m', forming.t, moment + MINUTE);
  expect(forming.h).toBeLessThanOrEqual(Math.max(...past.map(({ h }) => h)));
  expect(forming.l).toBeGreaterThanOrEqual(Math.min(...past.map(({ l }) => l)));
  expect(forming.c).toBe(widget.tradePrice());
}

beforeEach(async () => {
  toasts = mockMarket();
  widget = await openChart('1h');
});

afterEach(() => {
  widget.destroy();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

it.each([0, 700])(
  'orders have the same result at every speed and in single steps, with %i ms of delay of the data source',
  async (away) => {
    vi.mocked(candles.direct).mockImplementation(async (_, tf, from, to) => {
      await new Promise((done) => setTimeout(done, away));
      return tf === '1s' ? [] : createCandles(tf, from, to);
    });
    const outcomes = [];
    for (const speed of [...REPLAY_SPEEDS, null]) {
      await start();
      const account = widget.tradeAccount();
      const key = widget.paperKey();
      const mkt = session().price();
      account.setMargin(100);
      for (const part of [0.002, 0.004, 0.007, 0.01]) {
        const price = mkt * (1 - part);
        account.place({ key, side: 'buy', type: 'limit', qty: 5, price, tp: price * 1.003, sl: price * 0.997, mkt });
        account.place({ key, side: 'sell', type: 'limit', qty: 7, price: mkt * (1 + part), mkt });
      }
      widget.onReplayBar = ({ t }) => t === START + 12 * HOUR && session().play(false);
      if (speed) {
        session().speed = speed;
        widget.replayAction('play');
        await advanceTime(13 * speed + 2000);
      } else
        for (let bar = 0; bar < 12; bar++) {
          await advanceTime(away);
          widget.replayAction('step');
        }
      outcomes.push([
        session().moment,
        account.d.cash,
        ...account.d.fills.map(({ side, price, at }) => [side, price, at]),
      ]);
    }
    expect(outcomes[0]?.length).toBeGreaterThan(8);
    for (const outcome of outcomes) expect(outcome).toEqual(outcomes[0]);
  },
);

describe('a change of the timeframe', () => {
  it.each([0, 500])('keeps the time and the price and shows no future prices, %i ms into a candle', async (played) => {
    await start();
    await playFor(played);
    const before = [session().moment, widget.tradePrice()];
    for (const tf of ['1D', '1m', '4h', '1W', '15m', '1h'] as const) {
      const { t } = session();
      await turnTo(tf);
      expect([session().moment, widget.tradePrice(), session().tf]).toEqual([...before, tf]);
      expect(session().t).toBeGreaterThanOrEqual(t);
      expectNoFuture();
    }
  });

  it.each(['4h', '1D', '1W'] as const)(
    'shows, after a pause on %s, the price that the one-minute candles have at that time',
    async (tf) => {
      widget.replayAt(MARKET_START, createCandles('1h'));
      for (const played of [170, 450, 380]) {
        await turnTo(tf);
        await playFor(played);
        await turnTo('1m');
        const { t = 0, c } = last() ?? {};
        expect([c, t + MINUTE]).toEqual([widget.tradePrice(), session().moment]);
      }
    },
  );

  it('continues at the current hour of the day, even if the exchange trades only at some hours', async () => {
    const day = MARKET_START + 5 * DAY;
    const hours = createCandles('1h', day + 14 * HOUR, day + 21 * HOUR);
    vi.mocked(candles.direct).mockResolvedValue(hours);
    await turnTo('1D');
    widget.replayAt(day - DAY, createCandles('1D'));
    await advanceTime();
    await playFor(500);
    const { moment } = session();
    const running = hours.find(({ t }) => t <= moment && moment < t + HOUR);
    expect(running && [running.o, running.h, running.l, running.c]).toContain(widget.tradePrice());
  });

  it('continues the day from the current time, so that prices of the morning fill no order', async () => {
    const day = createCandles('1D', MARKET_START + DAY).find((one) => lowAt(one) < one.t + 12 * HOUR) as Candle;
    await start(lowAt(day));
    await turnTo('1D');
    const account = widget.tradeAccount();
    account.place({ key: widget.paperKey(), side: 'buy', type: 'limit', qty: 1, price: day.l, mkt: session().price() });
    widget.replayAction('step');
    expect([last(), session().moment, account.d.fills]).toEqual([day, day.t + DAY, []]);
  });

  it('waits for the lower candles of a candle whose beginning was not played', async () => {
    await start();
    await turnTo('1m');
    const late = createDeferred<Candle[]>();
    const { moment } = session();
    vi.mocked(candles.direct).mockReturnValueOnce(late.answer);
    await turnTo('1W');
    await playFor(2000);
    expect(session().moment).toBe(moment);
    late.give(createCandles('4h'));
    await playFor(500);
    expect(session().moment).toBeGreaterThan(moment);
  });

  it.each([
    ['begin after the moment', async () => createCandles('1m', NOW - HOUR)],
    ['fail', () => Promise.reject(new Error('offline'))],
    [
      'have holes',
      async () => Object.assign(createCandles('1m', START - HOUR, START + DAY), { partial: true as const }),
    ],
  ])('is refused when its candles %s', async (_, answer) => {
    await start();
    await playFor(500);
    const before = last();
    vi.mocked(candles.range).mockImplementationOnce(answer);
    await turnTo('1m');
    expect([toasts, widget.state.tf, last()]).toEqual([['Нет данных'], '1h', before]);
  });

  it('loads candles around the current time, and more while the replay plays, up to the last one', async () => {
    await start(NOW - 20 * HOUR);
    await turnTo('1m');
    expect(session().replayCandles.all.length).toBeLessThanOrEqual(1200);
    session().speed = 100;
    widget.replayAction('play');
    await advanceTime(19 * 60 * 100 + 5000);
    const times = widget.chart.points().map(({ t }) => t);
    expect(times).toEqual(createCandles('1m', times[0]).map(({ t }) => t));
    expect([session().playing, toasts]).toEqual([false, ['Симулятор дошёл до последнего бара']]);
  });

  it.each(['1h', '1m'] as const)(
    'keeps a replay at the present once it has played the current week, on %s',
    async (tf) => {
      await start(NOW - 20 * HOUR);
      await turnTo('1W');
      widget.replayAction('step');
      const { moment, t } = session();
      const price = widget.tradePrice();
      await advanceTime(5000);
      await turnTo(tf);
      expect([moment, session().moment, widget.tradePrice()]).toEqual([NOW, NOW, price]);
      expect(session().t).toBeGreaterThanOrEqual(t);
      expect([getCandleEnd(last()?.t ?? 0, tf), last()?.c]).toEqual([NOW, price]);
    },
  );

  it('pauses the replay when more candles cannot be loaded, and lets it continue once they can', async () => {
    await start();
    await turnTo('1m');
    vi.mocked(candles.range).mockRejectedValue(new Error('offline'));
    session().speed = 100;
    widget.replayAction('play');
    await advanceTime(60_000);
    const { moment, playing } = session();
    expect([playing, toasts]).toEqual([false, ['Нет данных']]);
    vi.mocked(candles.range).mockImplementation(async (_, tf, from, to) => createCandles(tf, from, to));
    await playFor(2000);
    expect(session().moment).toBeGreaterThan(moment);
  });

  it('ignores lower candles that were requested before it', async () => {
    const late = createDeferred<Candle[]>();
    vi.mocked(candles.direct).mockReturnValueOnce(late.answer).mockResolvedValue([]);
    await start();
    await turnTo('4h');
    late.give(createCandles('1m', START, START + DAY));
    await advanceTime();
    expect(session().dataLoader.getLowerCandles(session().replayCandles.next as Candle)).toBeNull();
  });
});

it('after a lost connection the replay follows the real prices inside its candles again', async () => {
  vi.mocked(candles.direct).mockRejectedValue(new Error('offline'));
  await start(MARKET_START + 2 * DAY);
  session().speed = 500;
  await playFor(30_000);
  vi.mocked(candles.direct).mockImplementation(async (_, tf, from, to) => createCandles(tf, from, to));
  await playFor(50_000);
  expect(session().dataLoader.getLowerCandles(session().replayCandles.next as Candle)).toHaveLength(60);
});

it('a replay isn’t held up when prices inside its candles are requested again that don’t exist', async () => {
  vi.mocked(candles.direct).mockImplementation(() => new Promise((done) => setTimeout(done, 2000, [])));
  await start(MARKET_START);
  session().speed = 500;
  await playFor(20_000);
  const { idx } = session().replayCandles;
  await playFor(80_000);
  expect(session().replayCandles.idx - idx).toBeGreaterThanOrEqual(160);
});

it('an unfinished candle is kept while the user picks a new start and after a reload, and then continues', async () => {
  await start();
  await playFor(500);
  const forming = last();
  widget.replayAction('pick');
  press('ArrowDown', true);
  press('ArrowRight', true);
  await advanceTime(5000);
  expect(last()?.t).toBe(NOW - HOUR);
  press('Escape');
  expect(last()).toEqual(forming);
  widget.load();
  await advanceTime();
  expect(last()).toEqual(forming);
  press('ArrowRight', true);
  expect(last()).toEqual(createCandles('1h', START + HOUR)[0]);
});

it('the exchange can be changed only without open positions and orders, since its other prices would look like a profit', async () => {
  await start();
  vi.spyOn(ex, 'price').mockResolvedValue(104);
  vi.mocked(candles.range).mockImplementation(async ({ src }, tf, from, to) =>
    createCandles(tf, from, to).map((bar) =>
      src === 'okx' ? { ...bar, o: bar.o + 4, h: bar.h + 4, c: bar.c + 4 } : bar,
    ),
  );
  const account = widget.tradeAccount();
  const key = widget.paperKey();
  account.place({ key, side: 'buy', qty: 1, mkt: session().price() });
  const okx = { ex: 'okx', sym: 'BTC-USDT' };
  widget.setVenue(okx);
  await advanceTime();
  expect([toasts, widget.source.venue, session().dataLoader.inst.key]).toEqual([
    ['Сначала закройте позицию и отмените ордера'],
    null,
    key,
  ]);
  account.close(key, session().price());
  widget.setVenue(okx);
  await advanceTime();
  expect([toasts.length, widget.source.venue]).toEqual([1, okx]);
});

it('the volume of an unfinished candle contains only the minutes played so far, or is unknown', async () => {
  vi.mocked(candles.direct).mockImplementationOnce(async (_, tf, from, to) =>
    createCandles(tf, from, to).map((bar) => ({ ...bar, v: new Date(bar.t).getUTCMinutes() })),
  );
  await start();
  await playFor(300);
  const gone = Math.floor((session().moment - START - HOUR) / MINUTE);
  expect(gone).toBeGreaterThan(5);
  const traded = (gone * (gone - 1)) / 2;
  expect(last()?.v).toBe(traded);
  await turnTo('4h');
  expect(last()?.v).toBe(3 * 60 + traded);
  await turnTo('15m');
  expect(last()?.v).toBeNull();
});

it('a replay that started on cached candles continues to the present once the data source has responded', async () => {
  widget.replayAt(START, createCandles('1h', 0, START + DAY));
  widget.load();
  await advanceTime();
  expect([session().replayCandles.all.at(-1)?.t, last()?.t]).toEqual([NOW - HOUR, START]);
});

it('a replay hides the average price, the alerts and the liquidation for which the chart was opened', async () => {
  const asset = engine.addAsset({ id: 'BTC', ticker: 'BTC', sym: 'BTCUSDT', cat: engine.FUND, kind: 'market' });
  const alerts = { list: () => [{ type: 'price', enabled: true, value: 110 }], idInOpen: () => asset.id };
  Object.assign(QZ, { alerts });
  Object.assign(widget, { avgFn: () => 90 });
  highlightLiquidationPrice({ sym: 'BTC', price: 95, side: 'long', usd: 1e6, ex: 'okx', at: NOW });
  expect(widget.refLines()).toMatchObject([{ v: 90 }, { v: 110 }, { v: 95, focus: true }]);
  await start();
  expect(widget.refLines()).toEqual([]);
  highlightLiquidationPrice(null);
  delete QZ.alerts;
});

it('drawings on later candles are hidden until the replay reaches them, and drawings made in the replay stay', async () => {
  widget.destroy();
  widget = await openChart('1h', { fullscreen: true });
  const board = widget.kit?.drawings;
  const draw = (text: string, from: number, to = from): void => {
    board?.add({ type: 'trend', a: { t: START + from * HOUR, v: 100 }, b: { t: START + to * HOUR, v: 101 }, text });
  };
  const shown = () => board?.visible().map(({ text }) => text);
  draw('past', -5, 0);
  draw('next bar', 1);
  draw('later', -5, 3);
  await start();
  expect([shown(), board?.sel]).toEqual([['past'], null]);
  draw('drawn ahead', 0, 50);
  expect(shown()).toEqual(['past', 'drawn ahead']);
  widget.replayAction('step');
  await advanceTime();
  expect(shown()).toEqual(['past', 'next bar', 'drawn ahead']);
  widget.replayAction('pick');
  expect(shown()).toHaveLength(4);
  widget.replayAction('cancel');
  expect(shown()).toHaveLength(3);
  widget.replayExit();
  expect(shown()).toHaveLength(4);
});

it('the replay controls show the result of a position as soon as it is open, also while the replay is paused', async () => {
  await start();
  const account = widget.tradeAccount();
  account.place({ key: widget.paperKey(), side: 'buy', type: 'market', qty: 2, mkt: session().price() });
  const told = (): string | null | undefined => widget.host.querySelector('.rp-result')?.textContent;
  expect(told()).toBe(`Лонг 2 · ${formatMoney(-account.fees(), 'USD', { sign: true })}`);
  account.close(widget.paperKey(), session().price(), session().t);
  expect(told()).toBe(formatMoney(-account.fees(), 'USD', { sign: true }));
});

it('leaving the replay shows the result at the price of the unfinished candle, and returns to the present', async () => {
  await start();
  const account = widget.tradeAccount();
  const entry = session().price();
  account.place({ key: widget.paperKey(), side: 'buy', type: 'market', qty: 50, mkt: entry });
  await playFor(500);
  const result = 50 * (session().price() - entry) - account.fees();
  widget.replayExit();
  await advanceTime();
  expect(toasts).toEqual([
    `Итог симулятора: ${formatMoney(result, 'USD', { sign: true })} (${formatPercent(result / 10_000)}) · сделок: 1`,
  ]);
  expect([widget.replay, last()?.t, widget.host.querySelector('.rp-bar')]).toEqual([null, NOW - HOUR, null]);
});

it('a replay cannot start at the last candle, and a new start keeps the deposit of the old one but none of its trades', async () => {
  await start();
  const old = widget.tradeAccount();
  old.setMargin(5, 'cross');
  old.setFee(0.02);
  old.place({ key: widget.paperKey(), side: 'buy', type: 'market', qty: 1, mkt: 100 });
  widget.replayAt(NOW, createCandles('1h'));
  expect([widget.tradeAccount(), widget.chart.picking]).toEqual([old, expect.anything()]);
  widget.replayAction('rand');
  expect(widget.tradeAccount().d).toMatchObject({ cash: 10_000, lev: 5, mode: 'cross', fee: 0.02, fills: [] });
  expectNoFuture();
});
