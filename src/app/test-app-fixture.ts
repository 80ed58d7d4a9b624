/** Starts the app for tests, with newly loaded modules and a simulated market of a few coins and one stock. */
import { vi } from 'vitest';
import type { Diary, EpochMilliseconds } from '../diary/types';
import { sum } from '../foundation/lists';
import { addDays, getToday, formatIsoDay } from '../foundation/time/days';
import { HOUR } from '../foundation/time/durations';
import type { DailyRate } from '../market/rates/cbr';
import type { Candle } from '../market/types';
// This import loads the modules once before the first test begins. The first loading takes longer than all tests
// together, and would otherwise count as part of the first one. Later loadings are fast.
import './app';

class TestMarket {
  /** The price of each coin in dollars. Requests for other coins fail. */
  prices: Record<string, number> = { BTC: 50_000, ETH: 2000 };
  /** How much each coin's price rises per hour since midnight, so that a closing price shows from which hour it is. */
  hourlyRise = 0;
  sharePrice = 200;
  shareCurrency = 'USD';
  /**
   * Daily rates that are used for every currency, as the market's and as the central bank's. `d` is the day on which
   * the bank sets the rate, which is the day before the bank's own date for it.
   */
  rates: DailyRate[] = [];
  isReachable = true;
  /** How long a request for candles or rates takes, in milliseconds. */
  delay = 0;

  /**
   * Returns the stock's last trade, with the previous day's closing price as `closed`. `last` is the result of the
   * previous call, which is returned again while the price is the same.
   */
  getLastShareTrade(last: { p: number; at: EpochMilliseconds; closed: number }): typeof last {
    if (this.sharePrice === last.p) return last;
    const sameDay = formatIsoDay(new Date(last.at)) === getToday();
    return { p: this.sharePrice, at: Date.now(), closed: sameDay ? last.closed : last.p };
  }

  getCoinPrice(key: string, t: EpochMilliseconds): number {
    const coin = /(\w+)USDT$/.exec(key)?.[1] ?? '';
    const price = this.prices[coin];
    if (!this.isReachable || price === undefined) throw new Error(`no market: ${key}`);
    return price + this.hourlyRise * new Date(t).getHours();
  }

  candles(key: string, length: EpochMilliseconds, from: EpochMilliseconds, to: EpochMilliseconds): Candle[] {
    const list: Candle[] = [];
    for (let t = Math.ceil(from / length) * length; t < to && t <= Date.now(); t += length) {
      const [o, c] = [this.getCoinPrice(key, t), this.getCoinPrice(key, Math.min(Date.now(), t + length - 1))];
      list.push({ t, o, h: Math.max(o, c), l: Math.min(o, c), c, v: 1 });
    }
    if (list.length === 0) this.getCoinPrice(key, from);
    return list;
  }
}

function wait(ms: number): Promise<void> {
  return ms > 0
    ? new Promise((done) => {
        setTimeout(done, ms);
      })
    : Promise.resolve();
}

/** Starts the app with this diary. The simulated market replaces all requests to the network. */
export async function startTestApp(doc: Diary) {
  vi.resetModules();
  delete (globalThis as { QZ?: unknown }).QZ;
  const market = new TestMarket();
  const { on } = await import('../foundation/bus');
  const { QZ } = await import('../foundation/qz');
  const { store } = await import('../foundation/store');
  const { engine } = await import('../diary/engine');
  const { ex } = await import('../market/ex');
  const { tv } = await import('../market/shares/tv');
  const { yahoo } = await import('../market/shares/yahoo');
  const { cb } = await import('../market/rates/cb');
  const { cbr } = await import('../market/rates/cbr');
  const { app } = await import('./app');

  // Requests that are still running when a test has ended must not reach the network either.
  vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));
  vi.spyOn(store, 'loadAux').mockReturnValue(null);
  vi.spyOn(store, 'saveAux').mockReturnValue(true);
  const saved = vi.spyOn(store, 'save').mockReturnValue();
  vi.spyOn(ex, 'prefetch').mockResolvedValue(0);
  vi.spyOn(ex, 'price').mockImplementation(async (key) => market.getCoinPrice(key, Date.now()));
  vi.spyOn(ex, 'ticker24').mockImplementation(async (key) => ({
    sym: key,
    p: market.getCoinPrice(key, Date.now()),
    open: null,
    ch24: null,
  }));
  vi.spyOn(ex, 'klinesRange').mockImplementation(async (key, tf, from, to) => {
    await wait(market.delay);
    return market.candles(key, tf === '15m' ? HOUR / 4 : HOUR, from, to ?? Date.now());
  });
  let trade = { p: market.sharePrice, at: Date.now(), closed: market.sharePrice };
  vi.spyOn(tv, 'quotes').mockImplementation(async () => ({
    'NASDAQ:AAPL': {
      p: market.sharePrice,
      ch: market.sharePrice / (trade = market.getLastShareTrade(trade)).closed - 1,
      chAbs: 0,
      name: 'Apple',
      cur: market.shareCurrency,
      type: 'stock',
      hi: null,
      lo: null,
      open: null,
      ts: Date.now(),
      tradedAt: trade.at,
    },
  }));
  vi.spyOn(yahoo, 'quote').mockRejectedValue(new Error('silent'));
  vi.spyOn(yahoo, 'history').mockRejectedValue(new Error('silent'));
  vi.spyOn(cbr, 'quote').mockRejectedValue(new Error('silent'));
  vi.spyOn(cbr, 'onDate').mockRejectedValue(new Error('silent'));
  vi.spyOn(cb, 'today').mockRejectedValue(new Error('silent'));
  vi.spyOn(cb, 'onMarket').mockRejectedValue(new Error('silent'));
  const between = async (rates: readonly DailyRate[], from: string, to: string): Promise<DailyRate[]> => {
    await wait(market.delay);
    const found = rates.filter(({ d }) => d >= from && d <= to);
    if (found.length === 0) throw new Error('no rate');
    return found;
  };
  /** Returns the rates with the dates that central banks give them: the day after the one on which a rate was set. */
  const dated = (): DailyRate[] => market.rates.map(({ d, v }) => ({ d: addDays(d, 1), v }));
  const asked = [
    vi.spyOn(cb, 'closes').mockImplementation(async (_code, from, to) => between(market.rates, from, to)),
    vi.spyOn(cbr, 'dynamic').mockImplementation(async (from, to) => between(dated(), from, to)),
    vi.spyOn(cb, 'onDate').mockImplementation(async (code, day) => {
      const [rate] = (await between(dated(), '', day)).slice(-1);
      return { value: rate?.v ?? NaN, date: rate?.d ?? '', src: cb.of(code) };
    }),
  ];

  engine.set(doc);
  const closed: unknown[] = [];
  on('days:closed', (days) => closed.push(days));
  /** Returns how often the diary was saved because of a change. Saves of live prices alone don't count. */
  const changes = (): number => saved.mock.calls.filter(([, quiet]) => !quiet).length;
  return {
    QZ,
    engine,
    app,
    ex,
    market,
    closed,
    changes,
    rateRequests: () => sum(asked, ({ mock }) => mock.calls.length),
  };
}
