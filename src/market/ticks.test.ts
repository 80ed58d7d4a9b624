import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { LiveTrade } from './ticks';

const NOW = Date.UTC(2025, 5, 2, 12);

/** A fake WebSocket that records the messages sent to an exchange and can simulate the exchange's responses. */
class Socket extends EventTarget {
  static all: Socket[] = [];
  sent: string[] = [];
  closed = false;
  constructor(readonly url: string) {
    super();
    Socket.all.push(this);
  }
  send(text: string): void {
    this.sent.push(text);
  }
  close(): void {
    this.closed = true;
  }
  open(): this {
    this.dispatchEvent(new Event('open'));
    return this;
  }
  say(message: unknown): this {
    this.dispatchEvent(
      new MessageEvent('message', { data: typeof message === 'string' ? message : JSON.stringify(message) }),
    );
    return this;
  }
  drop(): void {
    this.dispatchEvent(new Event('close'));
  }
}
const last = () => Socket.all.at(-1) ?? new Socket('none');
const hosts = () => Socket.all.map(({ url }) => new URL(url).hostname.split('.').at(-2));

const okx = (id: number, price = 100, ts = NOW) => ({
  ts: String(ts),
  px: String(price),
  sz: '1',
  side: 'buy',
  tradeId: String(id),
});
const okxTrades = (...data: unknown[]) => ({ arg: { channel: 'trades', instId: 'BTC-USDT' }, data });
const bybitTrades = (...ids: number[]) => ({
  topic: 'publicTrade.BTCUSDT',
  data: ids.map((i) => ({ T: NOW, p: '100', v: '1', S: 'Sell', i })),
});

/**
 * Advances the clock by `minutes` and returns the minutes in which a connection was opened. Every connection is closed
 * without a response.
 */
async function triedAfter(minutes: number): Promise<number[]> {
  const times: number[] = [];
  for (let minute = 1; minute <= minutes; minute++) {
    await vi.advanceTimersByTimeAsync(60_000);
    if (Socket.all.length > 0) times.push(minute);
    while (Socket.all.length > 0) Socket.all.shift()?.drop();
  }
  return times;
}

const trade = (t: number): LiveTrade => ({ t, p: 1, q: 1, buy: true, id: `a${t}`, ex: 'a' });
const row = (t: number) => [String(t), '1', '1', '1', '1', '1'];

type Json = (url: string) => Promise<unknown>;
async function start(json: Json = () => Promise.reject(new Error('offline'))) {
  vi.resetModules();
  const [{ ticks }, { net }, { QZ }] = await Promise.all([
    import('./ticks'),
    import('../foundation/net'),
    import('../foundation/qz'),
  ]);
  const asked = vi.spyOn(net, 'json').mockImplementation(json);
  const heard = vi.fn<(trades: LiveTrade[]) => void>();
  return { ticks, asked, heard, QZ, ids: () => heard.mock.calls.flatMap(([trades]) => trades.map(({ id }) => id)) };
}

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  vi.stubGlobal('WebSocket', Socket);
  Socket.all = [];
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

describe('a stream of trades', () => {
  it('is shared by all charts of a coin, and closed two minutes after the last of them', async () => {
    const { ticks, heard } = await start();
    const other = vi.fn<(trades: LiveTrade[]) => void>();
    const first = ticks.open('BTCUSDT', heard);
    const second = ticks.open('btc-usdt', other);
    expect(first.exchange()).toBe('');
    last()
      .open()
      .say(okxTrades(okx(1), okx(2, 0), okx(1)));
    expect(Socket.all).toHaveLength(1);
    expect(last().sent).toEqual(['{"op":"subscribe","args":[{"channel":"trades","instId":"BTC-USDT"}]}']);
    expect(heard).toHaveBeenCalledExactlyOnceWith([{ t: NOW, p: 100, q: 1, buy: true, id: 'okx1', ex: 'okx' }]);
    expect(other).toHaveBeenCalledTimes(1);
    expect(first.exchange()).toBe('okx');

    first.close();
    first.close();
    second.close();
    await vi.advanceTimersByTimeAsync(20_000);
    last().say('pong');
    ticks.open('BTC_USDT', heard).close();
    expect(Socket.all).toHaveLength(1);
    for (let i = 0; i < 5; i++) {
      await vi.advanceTimersByTimeAsync(20_000);
      last().say('pong');
    }
    expect(last().closed).toBe(false);
    await vi.advanceTimersByTimeAsync(20_000);
    expect(last().closed).toBe(true);
  });

  it('switches to the next exchange when one doesn’t respond, refuses or disconnects, and remembers the one that worked', async () => {
    const { ticks, heard, ids } = await start();
    ticks.open('BTCUSDT', heard);
    last().open();
    await vi.advanceTimersByTimeAsync(6000);
    last().open().say({ success: false, ret_msg: 'Invalid symbol', op: 'subscribe' });
    last().drop();
    last().open().say({ event: 'error', code: 30001, msg: 'not exist' });
    expect(hosts()).toEqual(['okx', 'bybit', 'binance', 'bitget']);
    expect(Socket.all.every(({ closed }) => closed)).toBe(true);

    const again = await start();
    again.ticks.open('BTCUSDT', again.heard);
    last().drop();
    last().open().say({ success: true, op: 'subscribe' }).say(bybitTrades(7));
    expect(again.ids()).toEqual(['bybit7']);
    expect(again.ticks.order().map(({ id }) => id)).toEqual(['bybit', 'okx', 'binance', 'bitget']);
    expect(ids()).toEqual([]);
  });

  it('reconnects to an exchange that had responded, after growing delays', async () => {
    const { ticks, heard } = await start();
    ticks.open('BTCUSDT', heard);
    for (const wait of [1500, 3000, 6000, 12_000, 24_000, 30_000, 30_000]) {
      last().open().say({ event: 'subscribe' }).drop();
      const before = Socket.all.length;
      await vi.advanceTimersByTimeAsync(wait - 1);
      expect(Socket.all).toHaveLength(before);
      await vi.advanceTimersByTimeAsync(1);
      expect(Socket.all).toHaveLength(before + 1);
    }
    expect(new Set(hosts())).toEqual(new Set(['okx']));
    last().open().say({ event: 'subscribe' });
    await vi.advanceTimersByTimeAsync(35_000);
    expect(last().closed).toBe(false);
    await vi.advanceTimersByTimeAsync(5000);
    expect(last().closed).toBe(true);
  });

  it('is replaced by polling when no exchange can be connected, and clears the trades when the exchange changes', async () => {
    let okxWorks = true;
    const { ticks, heard, asked, ids } = await start(async (url) => {
      if (url.includes('mexc')) return [{ id: null, time: NOW, price: '100', qty: '1', isBuyerMaker: false }];
      if (!okxWorks) throw new Error('HTTP 500');
      return { code: '0', data: [okx(2), okx(1, 100, NOW - 5)] };
    });
    const handle = ticks.open('BTCUSDT', heard);
    for (let i = 0; i < 4; i++) last().drop();
    await vi.advanceTimersByTimeAsync(1200);
    expect(ids()).toEqual(['okx1', 'okx2']);
    expect(asked).toHaveBeenCalledTimes(2);
    okxWorks = false;
    await vi.advanceTimersByTimeAsync(2400);
    expect(handle.exchange()).toBe('mexc');
    expect(ids().slice(2)).toEqual([`mexc${NOW}:100:1`]);

    await vi.advanceTimersByTimeAsync(60_000);
    expect(Socket.all).toHaveLength(5);
    last().drop();
    last().open().say(bybitTrades(1));
    expect(handle.exchange()).toBe('bybit');
    asked.mockClear();
    await vi.advanceTimersByTimeAsync(5000);
    expect(asked).not.toHaveBeenCalled();
    expect(await ticks.history('BTCUSDT')).toEqual([expect.objectContaining({ id: 'bybit1' })]);
  });

  it('is tried less and less often while offline, and soon after polling succeeds', async () => {
    let online = false;
    const { ticks, heard } = await start(async () => {
      if (!online) throw new Error('offline');
      return { code: '0', data: [okx(1)] };
    });
    ticks.open('BTCUSDT', heard);
    expect(await triedAfter(16)).toEqual([1, 2, 4, 8, 16]);
    online = true;
    expect(await triedAfter(3)).toEqual([2, 3]);
  });

  it('reconnects as soon as the device is online again', async () => {
    const { ticks, heard, QZ } = await start();
    ticks.open('BTCUSDT', heard);
    last().open().say({ event: 'subscribe' }).drop();
    QZ.emit('net:online');
    expect(Socket.all).toHaveLength(2);
    QZ.emit('net:online');
    await vi.advanceTimersByTimeAsync(1500);
    expect(Socket.all).toHaveLength(2);
  });
});

it('only the latest trades are kept, sorted by time and without duplicates', async () => {
  const { RecentMarketTrades } = await import('./ticks/recent-trades');
  const tape = new RecentMarketTrades();
  tape.add(Array.from({ length: 22_000 }, (_, i) => trade(i + 10)));
  expect(tape.add([trade(3), trade(22_010), trade(12), { ...trade(5), ex: 'b' }]).map(({ t }) => t)).toEqual([
    3, 22_010,
  ]);
  expect([tape.trades.length, tape.trades[0]?.t, tape.trades.at(-1)?.t]).toEqual([20_000, 2011, 22_010]);
  expect(tape.add([trade(12)])).toHaveLength(1);
});

it('trades are combined into candles', async () => {
  const { ticks } = await start();
  const trades = [
    [1000, 10],
    [1400, 12],
    [1900, 9],
    [900, 99],
    [3000, 11],
  ].map(([t = 0, p = 0]) => ({ t, p, q: 2 }) as LiveTrade);
  const bars = ticks.timeBars(trades, 1000);
  expect(bars).toEqual([
    { t: 1000, o: 10, h: 12, l: 9, c: 9, v: 6 },
    { t: 3000, o: 11, h: 11, l: 11, c: 11, v: 2 },
  ]);
  const [past, now] = bars;
  expect(ticks.step(now, { t: 3400, p: 20, q: 1 }, { ms: 1000 })).toEqual({
    t: 3000,
    o: 11,
    h: 20,
    l: 11,
    c: 20,
    v: 3,
  });
  expect(ticks.step(now, { t: 2999, p: 20, q: 1 }, { ms: 1000 })).toBeNull();
  expect(ticks.step(past && { ...past, v: null }, { t: 1999, p: 20, q: 1 }, { ms: 1000 })?.v).toBe(1);
});

describe('one-second candles', () => {
  it('are requested page by page, with at most four requests', async () => {
    let next = NOW;
    const { ticks, asked } = await start(async (url) => {
      const count = url.includes('limit=300') ? 300 : 100;
      const data = Array.from({ length: count }, () => row((next -= 1000)));
      return { code: '0', data };
    });
    const candles = await ticks.seconds('BTC-USDT', NOW - 900_000, NOW);
    expect([candles.length, candles[0]?.t, candles.at(-1)?.t]).toEqual([600, NOW - 600_000, NOW - 1000]);
    expect(asked).toHaveBeenCalledTimes(4);
    expect(asked.mock.calls[1]?.[0]).toContain(
      `history-candles?instId=BTC-USDT&bar=1s&limit=100&after=${NOW - 300_000}`,
    );
  });

  it('come from Binance for the last hour if OKX has none', async () => {
    const { ticks, asked } = await start(async (url) => {
      if (url.includes('okx')) return { code: '51001', data: [] };
      return [row(Number(new URL(url).searchParams.get('startTime')))];
    });
    expect((await ticks.seconds('BTCUSDT', NOW - 7_200_000, NOW))[0]?.t).toBe(NOW - 3_600_000);
    expect(asked.mock.calls[1]?.[0]).toContain('interval=1s');
  });
});

it('live trades are available only for pairs with USDT', async () => {
  const { ticks } = await start();
  const known = [
    ['okx', 'BTC-USDT'],
    ['htx', 'btcusdt'],
    ['aggregate', 'BTCUSDT'],
    ['mexc', 'BTCUSDC'],
    ['tv', 'BINANCE:BTCUSDT'],
  ];
  expect(known.map(([src = '', sym = '']) => ticks.supports({ src, sym }))).toEqual([true, true, true, false, false]);
  await expect(ticks.history('BTCUSDT')).rejects.toThrow('Сделки этой пары сейчас недоступны');
});
