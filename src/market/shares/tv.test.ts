// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

const NOW = Date.UTC(2025, 5, 2, 12);
const HOURS = 3_600_000;

/**
 * The quotes that the fake TradingView screener returns, by market and ticker. Requests for a market that is null fail.
 */
type Screener = Record<string, Record<string, unknown[]> | null>;

async function start(screener: Screener = {}) {
  vi.resetModules();
  const [{ tv }, { net }, { engine }] = await Promise.all([
    import('./tv'),
    import('../../foundation/net'),
    import('../../diary/engine'),
  ]);
  const asked: string[] = [];
  const request = vi.spyOn(net, 'requestJson').mockImplementation(async (_method, url = '', _headers, body = '') => {
    const market = new URL(url).pathname.split('/')[1] ?? '';
    const { tickers } = (JSON.parse(body) as { symbols: { tickers: string[] } }).symbols;
    asked.push(`${market}: ${tickers.join(' ')}`);
    const known = screener[market];
    if (known === null) throw new Error('Нет соединения');
    return { data: tickers.flatMap((s) => (known?.[s] ? [{ s, d: known[s] }] : [])) };
  });
  return { tv, net, engine, request, asked };
}

async function host(members: Record<string, (...args: string[]) => unknown>) {
  vi.stubGlobal('QZAndroid', members);
  const { tv } = await start();
  return tv;
}

function finish(id: string, status: number): void {
  const page = globalThis as unknown as { QZNative: { _resolve(id: string, status: number): void } };
  queueMicrotask(() => page.QZNative._resolve(id, status));
}

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.restoreAllMocks());

describe('quotes from TradingView', () => {
  it('of a closed market have the time of their last trade, however often they are requested', async () => {
    const friday = Date.parse('2025-05-30T19:00Z');
    const apple = [200, null, null, 'Apple', 'USD', 'stock', 201, 199, 200];
    const { tv } = await start({ global: { 'NASDAQ:AAPL': apple } });
    const ask = async (time: number, price: number) => {
      vi.setSystemTime(time);
      apple[0] = price;
      return (await tv.quotes(['NASDAQ:AAPL']))['NASDAQ:AAPL']?.tradedAt;
    };
    expect([await ask(friday, 200), await ask(friday + 60_000, 201)]).toEqual([friday, friday + 60_000]);
    expect(await ask(friday + 18 * HOURS, 201)).toBe(friday + 60_000);
    // This closing price was set while the app didn't request quotes, so its time is unknown.
    expect(await ask(friday + 20 * HOURS, 202)).toBe(0);
    // A price that changes between two requests shows that the market is open at this time.
    expect(await ask(friday + 20 * HOURS + 30_000, 203)).toBe(friday + 20 * HOURS + 30_000);
  });

  it('received for the first time while their exchange is closed don’t count as current prices', async () => {
    const share = [200, null, null, 'Share', 'USD', 'stock', 201, 199, 200];
    const firstLook = async (time: string) => {
      vi.setSystemTime(Date.parse(time));
      const { tv } = await start({ global: { 'NASDAQ:AAPL': share, 'MOEX:SBER': share } });
      const found = await tv.quotes(['NASDAQ:AAPL', 'MOEX:SBER']);
      return Object.values(found).map(({ tradedAt }) => tradedAt === Date.now());
    };
    expect(await firstLook('2025-06-03T08:00Z')).toEqual([false, true]);
    expect(await firstLook('2025-06-03T13:30Z')).toEqual([true, true]);
    expect(await firstLook('2025-06-03T20:00Z')).toEqual([false, true]);
  });

  const eur = [1.08, 1.25, 0.01, 'Euro', '', 'forex', 1.09, null, 1.07];

  it('are requested from each market in turn if the first request didn’t return them, and the right market is remembered', async () => {
    const { tv, asked } = await start({
      global: { 'NASDAQ:AAPL': [200, null, null, 'Apple', 'usd', 'stock', 1, 1, 1] },
      forex: { 'FX:EUR': eur },
    });
    const found = await tv.quotes(['NASDAQ:AAPL', '', 'FX:EUR', 'X:NONE']);
    expect(found['FX:EUR']).toEqual({
      p: 1.08,
      ch: 0.0125,
      chAbs: 0.01,
      name: 'Euro',
      cur: 'USD',
      type: 'forex',
      hi: 1.09,
      lo: null,
      open: 1.07,
      ts: NOW,
      tradedAt: NOW,
    });
    expect(Object.keys(found)).toEqual(['NASDAQ:AAPL', 'FX:EUR']);
    expect(asked).toHaveLength(9);
    expect(asked.slice(0, 5)).toEqual([
      'global: NASDAQ:AAPL FX:EUR X:NONE',
      'america: FX:EUR X:NONE',
      'cfd: FX:EUR X:NONE',
      'forex: FX:EUR X:NONE',
      'crypto: X:NONE',
    ]);

    asked.length = 0;
    await tv.quotes(['FX:EUR', 'X:NONE']);
    expect(asked).toEqual(['forex: FX:EUR', 'global: X:NONE']);
    vi.setSystemTime(NOW + 6 * HOURS + 1);
    asked.length = 0;
    await tv.quotes(['X:NONE']);
    expect(asked).toHaveLength(9);
    expect(await tv.quotes(['', ''])).toEqual({});
  });

  it.each<[string, Screener, number]>([
    ['without a connection', { global: null }, 1],
    ['when one market of the sweep fails', { bonds: null }, 9],
  ])('that are missing %s don’t count as unknown instruments', async (_, screener, requests) => {
    const { tv, asked } = await start(screener);
    expect(await tv.quotes(['X:NONE'])).toEqual({});
    expect(asked).toHaveLength(requests);
    expect(tv.notFound).toEqual({});
  });
});

it('the search returns each instrument once, without HTML tags', async () => {
  const { tv, request } = await start();
  request.mockResolvedValue({
    symbols: [
      {
        symbol: '<em>SBER</em>',
        description: 'Sberbank <em>x</em>',
        type: 'stock',
        exchange: 'MOEX',
        currency_code: 'RUB',
        country: 'RU',
        logoid: 'sber',
      },
      { symbol: 'SBER', exchange: 'MOEX' },
      {
        symbol: 'BTCUSDT',
        prefix: 'BINANCE',
        exchange: 'Binance',
        type: 'SPOT',
        typespecs: ['crypto', 'cfd'],
        'base-currency-logoid': 'btc',
      },
      { description: 'no symbol' },
    ],
  });
  const found = await tv.search('сбер & co');
  expect(found).toEqual([
    {
      tv: 'MOEX:SBER',
      symbol: 'SBER',
      name: 'Sberbank x',
      type: 'stock',
      typespecs: '',
      exchange: 'MOEX',
      cur: 'RUB',
      country: 'RU',
      logo: 'sber',
    },
    {
      tv: 'BINANCE:BTCUSDT',
      symbol: 'BTCUSDT',
      name: 'BTCUSDT',
      type: 'SPOT',
      typespecs: 'crypto,cfd',
      exchange: 'Binance',
      cur: '',
      country: '',
      logo: 'btc',
    },
  ]);
  expect(found.map(tv.isCrypto)).toEqual([false, true]);
  expect(request.mock.lastCall?.[1]).toContain(`?text=${encodeURIComponent('сбер & co')}&hl=0&exchange=&lang=ru&`);
  request.mockResolvedValue('nonsense');
  expect(await tv.search('x')).toEqual([]);
});

it('prices are converted to dollars and formatted', async () => {
  const { tv, engine } = await start();
  const rates: Record<string, number> = { USD: 1, RUB: 80, EUR: 0.8, ILS: 4, ZAR: 18, KWD: 0.3125 };
  vi.spyOn(engine, 'rate').mockImplementation((code) => rates[code ?? ''] ?? null);
  expect(
    [
      ['', 5],
      ['point', 5],
      ['RUB', 400],
      ['EUR', 10],
      ['GBP', 10],
      ['ILA', 400],
      ['ZAC', 900],
      ['KWF', 800],
      ['USX', 450],
      ['USD', null],
    ].map(([cur, p]) => tv.toUsd({ cur: cur as string, p: p as number | null })),
  ).toEqual([5, 5, 5, 12.5, null, 1, 0.5, 2.56, 4.5, null]);
  expect(['ILA', 'ZAc', 'GBX'].map(tv.fxTicker)).toEqual(['FX_IDC:ILSUSD', 'FX_IDC:ZARUSD', 'FX_IDC:GBPUSD']);
  expect(tv.toUsd(null)).toBeNull();
  const nbsp = String.fromCharCode(0xa0);
  expect(
    [
      tv.fmt({ p: 9.5, cur: 'USD', type: 'index' }),
      tv.fmt({ p: 12, cur: 'USD' }, 'economic'),
      tv.fmt({ p: 12, cur: 'usdt' }),
      tv.fmt({ p: 12, cur: 'RUB' }),
      tv.fmt({ p: 0.0647, cur: 'RUB' }, 'stock'),
      tv.fmt({ p: 12, cur: 'eur' }),
      tv.fmt({ p: 1.0842, cur: 'USD' }, 'forex'),
      // A change is formatted with as many decimals as the price beside it.
      tv.fmt({ p: 0.0015, cur: 'USD' }, 'stock', 223.45),
      tv.fmt({ p: null, cur: '' }),
      tv.fmt(null),
    ].map((text) => text.replaceAll(nbsp, ' ')),
  ).toEqual(['9,5000', '12,00', '12,00 $', '12,00 ₽', '0,0647 ₽', '12,00 EUR', '1,0842 $', '0,00 $', '—', '—']);
});

describe('in a native host', () => {
  afterEach(() => void vi.unstubAllGlobals());

  it('candles of several instruments are requested with one call', async () => {
    let text = '';
    const answer = {
      a: {
        rows: [
          [1, 2, 3, 4, 5],
          [1, null, 3, 4, 5],
        ],
      },
      b: { error: 'no data' },
      c: {},
    };
    const jobs: unknown[] = [];
    const tv = await host({
      take: () => text,
      tvHistory: (id = '', list = '') => {
        jobs.push(JSON.parse(list));
        finish(id, text === 'closed' ? -1 : 1);
      },
    });
    text = JSON.stringify(answer);
    expect(
      await tv.history([
        { key: 'a', sym: 'X:Y', tf: '1h', bars: 1 },
        { key: 'b', sym: 'X:Z', tf: 'M1', bars: 9000.4 },
      ]),
    ).toEqual({
      a: [[1, 2, 3, 4, 5]],
      b: { error: 'no data' },
      c: { error: 'TradingView' },
    });
    expect(jobs[0]).toEqual([
      { key: 'a', sym: 'X:Y', tf: '60', bars: 2 },
      { key: 'b', sym: 'X:Z', tf: 'M1', bars: 5000 },
    ]);
    text = 'closed';
    await expect(tv.history([])).rejects.toThrow('closed');
  });

  it('TradingView’s chart opens in a window of its own, and the page loads no external script', async () => {
    const openChart = vi.fn<(...args: string[]) => void>();
    const tv = await host({ openChart });
    const element = document.createElement('div');
    const chart = tv.widget(element, 'NASDAQ:AAPL', { title: 'Apple' });
    element.querySelector('button')?.click();
    expect(openChart).toHaveBeenCalledTimes(2);
    expect(openChart.mock.lastCall?.slice(0, 2)).toEqual([
      expect.stringContaining('/chart/?symbol=NASDAQ%3AAAPL'),
      'Apple',
    ]);
    expect(element.querySelector('script')).toBeNull();
    chart.destroy();
    expect(element.childNodes).toHaveLength(0);
  });
});

it('in a browser TradingView’s chart is shown in a frame, and its price history isn’t available', async () => {
  const { tv } = await start();
  const element = document.createElement('div');
  tv.widget(element, 'NASDAQ:AAPL');
  const { origin, search, hash } = new URL(element.querySelector('iframe')?.src ?? '');
  expect([origin, search]).toEqual(['https://www.tradingview-widget.com', '?locale=ru']);
  expect(element.querySelector('script')).toBeNull();
  expect(JSON.parse(decodeURIComponent(hash.slice(1)))).toMatchObject({
    symbol: 'NASDAQ:AAPL',
    interval: '60',
    theme: 'dark',
    locale: 'ru',
  });
  await expect(tv.history([])).rejects.toThrow('История TradingView доступна в приложении Android');
});
