// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { server } from '../../account/server';
import { app } from '../../app/app';
import { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { engine } from '../../diary/engine';
import { emit } from '../../foundation/bus';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { toCandleRow } from '../../market/bars/candle-rows';
import type { ChartTimeframe } from '../../market/bars/timeframes';
import { candles } from '../../market/candles';
import type { LiquidationFeed } from '../../market/liquidations/types';
import { ticks } from '../../market/ticks';
import { liquidationBotModule } from '../liqbot';
import { paperModule } from '../paper';
import '../replay';
import { createCandles, NOW, openChart, mockMarket, advanceTime } from '../replay/fixture';
import type { LiquidationBotController } from './bot';

const SIGNAL_AT = NOW - 3 * DAY;

let widget: AssetChart;
let bot: LiquidationBotController;
/** The liquidations that the simulated server has recorded, and since when it records. */
let recorded: { t: number; side: string; usd: number }[];
let since: number | null;
let feeds: (Partial<LiquidationFeed> | Error)[];
let polls: (string | null)[];
let tests = 0;

async function request(_: string, path: string): Promise<unknown> {
  const query = new URLSearchParams(path.split('?')[1]);
  if (path.startsWith('/liq/bars')) {
    const inside = recorded.filter(({ t }) => t >= Number(query.get('from')) && t <= Number(query.get('to')));
    return { since, bars: inside.map((bar) => ({ ...bar, price: 100 })) };
  }
  if (path.startsWith('/liq/summary')) return { since };
  polls.push(query.get('after'));
  const answer = feeds.shift() ?? { last: Number(query.get('after')), more: false };
  if (answer instanceof Error) throw answer;
  return answer;
}

const avgCandles: typeof server.avgCandles = async (_, tf, from, to) =>
  createCandles(tf as ChartTimeframe, from, to).map((candle) => [...toCandleRow(candle), 1]);

const set = (changes: object) => Object.assign(liquidationBotModule.settings(), changes);
const event = (id: number, usd: number, side = 'long') =>
  ({ id, at: Date.now(), side, usd }) as LiquidationFeed['items'][number];
const quote = (p: number): void => {
  app.quotes[widget.paperKey()] = { p, ts: Date.now() };
  emit('quotes');
};
const said = (): string[] => bot.log.map(({ text }) => text.split(':')[0] ?? '').toReversed();

beforeEach(async () => {
  mockMarket({ liqBot: { tf: '1h' } });
  // Responses are cached for a few seconds, so each test starts at a later time.
  vi.setSystemTime(NOW + ++tests * 20_000);
  [recorded, since, feeds, polls] = [[{ t: SIGNAL_AT, side: 'long', usd: 5000.7 }], 0, [], []];
  vi.spyOn(server, 'enabled').mockReturnValue(true);
  vi.spyOn(server, 'request').mockImplementation(request);
  vi.spyOn(server, 'avgCandles').mockImplementation(avgCandles);
  widget = await openChart('1h');
  bot = liquidationBotModule.open(widget)?.bot as LiquidationBotController;
});

afterEach(() => {
  widget.destroy();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

it('damaged settings are repaired one by one in the stored record', () => {
  const all = engine.get()?.settings ?? engine.newDb().settings;
  all.liqBot = {
    dep: '250',
    lev: {},
    size: -5,
    sl: null,
    tp: '0',
    dir: 7,
    tf: 'constructor',
    from: '2026-02-30',
    risk: [],
  };
  expect(liquidationBotModule.settings()).toBe(all.liqBot);
  expect(all.liqBot).toEqual({ ...liquidationBotModule.DEFAULTS, dep: 250, tp: 0 });
  for (const damaged of ['text', [], null]) {
    all.liqBot = damaged;
    expect(liquidationBotModule.settings()).toEqual(liquidationBotModule.DEFAULTS);
  }
});

describe('a backtest', () => {
  it.each([
    [{ tf: '1m', days: 30 }, /^Слишком длинный период/],
    [{ days: 0, from: '2026-03-09', to: '2026-03-05' }, /^Конец раньше начала/],
    [{ days: 0, from: '2026-03-09' }, /^Укажите даты/],
    [{ days: 0, from: '2020-01-01', to: '2026-03-05' }, /^Сервер хранит ликвидации год/],
    [{ days: 1 }, /^Слишком мало свечей/],
  ])('rejects the settings %j', async (changes, message) => {
    set(changes);
    await bot.run();
    expect([bot.err, bot.busy, bot.res]).toEqual([expect.stringMatching(message), '', null]);
  });

  it.each(['run', 'auto', 'startSim', 'startLive'] as const)(
    '%s reports that the server records no liquidations',
    async (start) => {
      [recorded, since] = [[], null];
      await bot[start]();
      expect(widget.host.querySelector('.lb-state')?.textContent).toBe('Нет данных о ликвидациях');
      expect([bot.res, bot.sim, bot.live]).toEqual([null, null, null]);
    },
  );

  it('covers only the recorded time, and counts no candle twice when the candles are loaded in parts', async () => {
    since = NOW - 9 * DAY;
    recorded = createCandles('1m', since).map(({ t }) => ({ t, side: 'short', usd: 1 }));
    const { pts, liq, from } = await liquidationBotModule.history(widget, { tf: '1m', days: 10 });
    expect([from, pts.length, liq.length]).toEqual([since, recorded.length, recorded.length]);
    expect(liq.every((one) => one?.s === 1)).toBe(true);
  });

  it('uses the candles of the chart when the server fails, unless some are missing', async () => {
    vi.mocked(server.avgCandles).mockRejectedValue(new Error('busy'));
    expect((await liquidationBotModule.history(widget, 7)).pts).toHaveLength(7 * 24 - 1);
    vi.mocked(candles.range).mockResolvedValue(Object.assign(createCandles('1h'), { partial: true as const }));
    await expect(liquidationBotModule.history(widget, 7)).rejects.toThrow(/^Нет данных$/);
  });

  it('fails when the totals of liquidations cannot be loaded, instead of using the single liquidations', async () => {
    vi.mocked(server.request).mockImplementation(async (_, path) => {
      if (path.startsWith('/liq/bars')) throw new Error('busy');
      return { items: [], last: 0, more: false };
    });
    await expect(liquidationBotModule.history(widget, 7)).rejects.toThrow(/^Нет данных$/);
  });

  it('the optimisation stores settings that give the result shown', async () => {
    recorded = createCandles('1h').map(({ t }, i) => ({
      t,
      side: i % 2 ? 'long' : 'short',
      usd: 1000.7 + ((i * 37) % 101),
    }));
    await bot.auto();
    const shown = bot.res;
    await bot.run();
    expect([bot.picked?.tried, liquidationBotModule.settings().thr % 1]).toEqual([3456, 0]);
    expect(bot.res).toEqual(shown);
  });

  it.each(['run', 'auto', 'startSim', 'startLive'] as const)(
    '%s starts and stores nothing if its panel was closed meanwhile',
    async (start) => {
      const work = bot[start]();
      liquidationBotModule.close(widget);
      await work;
      expect([liquidationBotModule.settings().thr, bot.res, bot.live, widget.onReplayBar, polls]).toEqual([
        0,
        null,
        null,
        null,
        [],
      ]);
    },
  );
});

async function step(bars: number): Promise<void> {
  for (let bar = 0; bar < bars; bar++) widget.replayAction('step');
  await advanceTime();
}

describe('in a replay', () => {
  beforeEach(async () => {
    set({ thr: 1000, sl: 0, tp: 0, bars: 2, lev: 40 });
    await bot.startSim();
    widget.replayAt(SIGNAL_AT - HOUR);
  });

  it('makes the same trades as the backtest', async () => {
    await step(4);
    await bot.run();
    const [trade] = bot.res?.trades ?? [];
    expect(widget.tradeAccount().d).toMatchObject({
      start: 1000,
      fills: [{ price: trade?.exit }, { price: trade?.entry, lev: 25 }],
    });
  });

  it('forgets its signal when the replay starts again, and finds none on another timeframe', async () => {
    await step(1);
    widget.replayAt(SIGNAL_AT - 10 * HOUR);
    await step(1);
    widget.setTf('15m');
    await advanceTime();
    await step(60);
    expect(widget.tradeTime()).toBeGreaterThan(SIGNAL_AT + HOUR);
    expect(widget.tradeAccount().d.fills).toEqual([]);
  });
});

describe('live trading', () => {
  let quotes: ReturnType<typeof setInterval>;

  beforeEach(() => {
    vi.setSystemTime(NOW);
    set({ thr: 1000, bars: 1, tf: '5m' });
    quote(200);
    quotes = setInterval(() => quote(200), 5000);
  });

  it('opens and closes no position while the price is out of date', async () => {
    clearInterval(quotes);
    await bot.startLive();
    await advanceTime(MINUTE);
    feeds = [{ items: [event(1, 5000)], last: 1 }];
    await advanceTime(10_000);
    expect([bot.live?.statusText, paperModule.demo().d.fills]).toEqual(['Бот ждёт свежую цену', []]);
    quote(160);
    await advanceTime(10 * MINUTE);
    quote(161);
    await advanceTime(5000);
    expect(paperModule.demo().d.fills).toMatchObject([{ price: 161 }, { price: 160 }]);
  });

  it('opens a position at the latest price of the account, which follows trades, and not at the older quote', async () => {
    const ether = new AssetChart(document.createElement('div'), { sym: 'ETHUSDT', tf: '5m' });
    app.quotes[ether.paperKey()] = { p: 200, ts: Date.now() };
    emit('quotes');
    feeds = [{ last: 1 }, { items: [event(2, 5000)], last: 2 }];
    await liquidationBotModule.open(ether)?.bot.startLive();
    await advanceTime(4000);
    for (const p of [201, 203.01]) {
      vi.mocked(ticks.open).mock.lastCall?.[1]([{ t: Date.now(), p, q: 1, buy: true, id: String(p), ex: 'okx' }]);
      await advanceTime(300);
    }
    await advanceTime(1000);
    expect(paperModule.demo().d.fills).toMatchObject([{ price: 202 }]);
    ether.destroy();
  });

  it('opens one position in a candle, only on liquidations after its start, and closes it after the time limit', async () => {
    feeds = [{ items: [event(5, 1e6)], last: 7, more: true }, { items: [event(8, 600)], last: 9 }, new Error('busy')];
    feeds.push({ items: [event(10, 600)], last: 10 }, { items: [event(11, 1e6)], last: 11 });
    await bot.startLive();
    await advanceTime(10_000);
    expect([bot.live?.statusText, paperModule.demo().d.fills]).toEqual(['Нет связи с сервером: busy', []]);
    await advanceTime(6 * MINUTE);
    expect(said()).toEqual(['Бот запущен', 'Вход', 'Выход по времени']);
    expect(paperModule.demo().d.fills).toMatchObject([{ side: 'sell' }, { side: 'buy', qty: 5, price: 200 }]);
  });

  it('continues after the last received liquidation, also after a gap, and requests more at once while there are more', async () => {
    feeds = [{ last: 7 }, { last: 900, more: false }, { last: 40, more: true, gap: true }];
    feeds.push({ items: [event(41, 1)], last: 99, more: true }, { last: 99, more: false });
    await bot.startLive();
    await advanceTime(20_010);
    expect(polls).toEqual([null, '7', '900', '40', '41', '99']);
  });

  it('uses the live price during a replay and its own deposit, and leaves the margin settings of the user unchanged', async () => {
    const demo = paperModule.demo();
    demo.fund(100_000);
    demo.setMargin(10, 'cross');
    demo.place({ key: 'aggregate:ETHUSDT', side: 'buy', type: 'market', qty: 1, mkt: 100 });
    feeds = [{ last: 1 }, { items: [event(2, 5000, 'short')], last: 2 }];
    await bot.startLive();
    await advanceTime();
    widget.replayAt(NOW - 5 * HOUR);
    await advanceTime(5000);
    // The position is a fifth of the bot's own $1000 with fivefold leverage.
    const [made] = demo.d.fills;
    expect([demo.mode(), demo.lev(), made]).toMatchObject(['cross', 10, { side: 'sell', price: 200, qty: 5, lev: 5 }]);
  });

  it('does not start for a share or on one-second candles', async () => {
    set({ tf: '' });
    widget.setTf('1s');
    await bot.startLive();
    expect([bot.err, bot.live]).toEqual(['Бот работает на свечах от 1 минуты', null]);
    const inst = candles.instrument('tv', 'NASDAQ:AAPL');
    const share = new AssetChart(document.createElement('div'), { inst, tf: '1h' });
    const waiting = liquidationBotModule.open(share)?.bot;
    await waiting?.startLive();
    expect([waiting?.err, waiting?.live]).toEqual(['Нет данных о ликвидациях для этой монеты', null]);
    share.destroy();
  });

  it('reports that the server has no liquidations, and stops when its chart is removed', async () => {
    [since, feeds] = [null, [{ last: 1e12 }]];
    await bot.startLive();
    await advanceTime();
    expect(bot.live?.statusText).toBe('Нет данных о ликвидациях');
    widget.destroy();
    await advanceTime(MINUTE);
    expect([polls.length, liquidationBotModule.panels()]).toEqual([1, []]);
  });
});
