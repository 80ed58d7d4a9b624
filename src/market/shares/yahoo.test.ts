import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DAY } from '../../foundation/time/durations';
import { net } from '../../foundation/net';
import { yahoo } from './yahoo';
import { getSpaceSeparatedYahooSymbols } from './yahoo-symbols';

const NOW = Date.UTC(2025, 5, 2, 12);
const request = vi.spyOn(net, 'request');

function answer(result: unknown, status = 200) {
  return async () => ({ status, text: JSON.stringify({ chart: { result: [result] } }) });
}
const periods = () =>
  request.mock.calls.map(([, url]) => {
    const query = new URL(url ?? '').searchParams;
    return ((Number(query.get('period2')) - Number(query.get('period1'))) * 1000) / DAY;
  });

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  request.mockReset();
});
afterEach(() => void vi.useRealTimers());

it('a quote is parsed, and its change is known only if there is a previous closing price', async () => {
  const meta = {
    regularMarketPrice: 5500,
    chartPreviousClose: 5000,
    regularMarketDayHigh: 5600,
    currency: 'EUR',
    shortName: 'Index',
  };
  request.mockImplementation(answer({ meta, indicators: { quote: [{ open: [null, 5100] }] } }));
  const quote = await yahoo.quote('^GSPC');
  expect(quote).toMatchObject({
    p: 5500,
    chAbs: 500,
    hi: 5600,
    lo: null,
    open: 5100,
    cur: 'EUR',
    name: 'Index',
    type: 'index',
    src: 'yahoo',
    ts: NOW,
  });
  expect(quote.ch).toBeCloseTo(0.1);
  expect(request.mock.lastCall?.[1]).toContain('/v8/finance/chart/%5EGSPC?range=1d&interval=5m');
  request.mockImplementation(answer({ meta: { regularMarketPrice: 5500 } }));
  expect(await yahoo.quote('^GSPC')).toMatchObject({ ch: null, chAbs: null, cur: 'USD', name: '^GSPC' });
});

it.each([
  ['another status', answer({}, 429), 'Yahoo HTTP 429'],
  ['no price', answer({ meta: {} }), 'Yahoo: ^GSPC'],
  ['a page', async () => ({ status: 200, text: '<html>' }), /JSON/],
])('a quote fails with %s', async (_, reply, error) => {
  request.mockImplementation(reply);
  await expect(yahoo.quote('^GSPC')).rejects.toThrow(error);
});

it.each([
  ['NYSE:BRK.B', 'BRK-B'],
  ['MOEX:SBER', 'SBER.ME'],
  ['LSE:RR.', 'RR.L'],
  ['OMXSTO:VOLV_B', 'VOLV-B.ST'],
  ['HKEX:700', '0700.HK'],
  ['BMV:AMX/B', 'AMXB.MX'],
  ['FX_IDC:EURUSD', 'EURUSD=X'],
  ['TVC:GOLD', null],
  ['NASDAQ:NDX', '^NDX'],
  ['CBOT_MINI:YM1!', 'YM=F'],
  ['CME:M6E1!', 'M6E=F'],
  ['COMEX:GC2!', null],
  ['SBER', null],
])('the symbol of %s at Yahoo Finance is %s', (ticker, symbol) => {
  expect(getSpaceSeparatedYahooSymbols(ticker)).toBe(symbol);
});

it('the exchange on which a stock is listed is found by trying several symbols, and remembered', async () => {
  const asked = () => request.mock.calls.map(([, url]) => new URL(url ?? '').pathname.split('/').at(-1));
  const found = answer({ meta: { regularMarketPrice: 900 } });
  request.mockImplementation(async (how, url) => (url?.includes('.AS') ? found() : answer(null, 404)()));
  const symbol = getSpaceSeparatedYahooSymbols('EURONEXT:ASML') ?? '';
  expect([(await yahoo.quote(symbol)).p, (await yahoo.quote(symbol)).p]).toEqual([900, 900]);
  expect([asked(), yahoo.nameOf(symbol)]).toEqual([['ASML.PA', 'ASML.AS', 'ASML.AS'], 'ASML.AS']);
  request.mockImplementation(answer(null, 503));
  await expect(yahoo.quote(symbol)).rejects.toThrow('Yahoo HTTP 503');
  expect(asked()).toHaveLength(4);
});

it('a candle’s missing high and low are taken from its open and close, and one without these is left out', async () => {
  const t = NOW / 1000 - 3600;
  const quote = {
    open: [1, null, 3, 4],
    high: [5, 5, null, 6],
    low: [0.5, 1, null, 2],
    close: [2, 2, 2, null],
    volume: [0, 1, -1, 1],
  };
  request.mockImplementation(answer({ timestamp: [t, t + 60, t + 120, t + 180], indicators: { quote: [quote] } }));
  expect(await yahoo.history('^GSPC', '1m', NOW - 3_600_000)).toEqual([
    [t * 1000, 1, 5, 0.5, 2, 0],
    [(t + 120) * 1000, 3, 3, 2, 2, null],
  ]);
});

it('requests made a few seconds apart have the same URL, so that a cached response can be used', async () => {
  request.mockImplementation(answer({}));
  for (const moment of [NOW + 1000, NOW + 9000]) {
    vi.setSystemTime(moment);
    await yahoo.history('GC=F', '15m', Date.now() - 5 * DAY, Date.now() + 1);
  }
  const [first, second] = request.mock.calls;
  expect(first?.[1]).toBe(second?.[1]);
});

it.each([
  ['1m', 60, [7, 7, 7, 7, 1]],
  ['1h', 3 * 365, [700, 29]],
  ['1D', 9000, [9001]],
])('candles of %s for %i days are requested in parts of %j days', async (tf, days, expected) => {
  request.mockImplementation(answer({}));
  expect(await yahoo.history('^GSPC', tf, NOW - days * DAY)).toEqual([]);
  expect(periods()).toEqual(expected);
});

it('candles are marked as partial when a part is missing, fail when all are, and aren’t requested if they are too old', async () => {
  const bar = answer({ timestamp: [NOW / 1000 - 60], indicators: { quote: [{ open: [1], close: [1] }] } });
  request.mockImplementationOnce(answer({}, 500)).mockImplementation(bar);
  const rows = await yahoo.history('^GSPC', '1h', NOW - 729 * DAY);
  expect([rows.length, rows.partial]).toEqual([1, true]);
  request.mockReset().mockImplementation(answer({}, 500));
  await expect(yahoo.history('^GSPC', '1h', NOW - DAY)).rejects.toThrow('Yahoo HTTP 500');
  await expect(yahoo.history('^GSPC', '4h', NOW - DAY)).rejects.toThrow('Yahoo: 4h');
  request.mockClear();
  expect(await yahoo.history('^GSPC', '1m', 0, NOW - 30 * DAY)).toEqual([]);
  expect(request).not.toHaveBeenCalled();
});

it('a daily candle has the date in its exchange’s time zone', async () => {
  const times = ['2025-05-28T23:00Z', '2025-05-30T22:30Z'].map((time) => Date.parse(time) / 1000);
  const quote = { open: [1, 2], close: [2, 3] };
  const meta = { exchangeTimezoneName: 'Europe/London' };
  request.mockImplementation(answer({ meta, timestamp: times, indicators: { quote: [quote] } }));
  const rows = await yahoo.history('EURUSD=X', '1D', NOW - 9 * DAY);
  expect(rows.map(([t]) => t)).toEqual([Date.parse('2025-05-29'), Date.parse('2025-05-30')]);
});

it.each([
  ['pence, of which some days and prices came in pounds', 'GBp', [0.88, 92, 0.93, 91], [0.9, 0.91, 0.94, 92]],
  ['pounds, as pence until some day', 'GBP', [8800, 9200, 93, 91], [9000, 9100, 94, 92]],
  ['dollars, which it really cost', 'USD', [0.88, 92, 0.93, 91], null],
])('a London stock’s prices get the same unit, given %s', async (_what, currency, open, close) => {
  const days = ['2025-05-27', '2025-05-28', '2025-05-29', '2025-05-30'];
  const meta = { currency, regularMarketPrice: 92, regularMarketTime: Date.parse('2025-05-30T15:30Z') / 1000 };
  const timestamp = days.map((day) => Date.parse(`${day}T07:00Z`) / 1000);
  const quote = { open, close: close ?? open };
  request.mockImplementation(answer({ meta, timestamp, indicators: { quote: [quote] } }));
  const rows = await yahoo.history('VOD.L', '1D', NOW - 9 * DAY);
  const seen = rows.map(([, o, h, l, c]) => [o, h, l, c]);
  const whole = [
    [88, 90, 88, 90],
    [92, 92, 91, 91],
    [93, 94, 93, 94],
    [91, 92, 91, 92],
  ];
  expect(seen).toEqual(close ? whole : open.map((p) => Array(4).fill(p)));
});

it('a stock’s splits are returned with their days', async () => {
  const t = Date.parse('2025-05-28T13:30Z') / 1000;
  const splits = { [t]: { date: t, numerator: 10, denominator: 1, splitRatio: '10:1' } };
  const quote = { open: [115], close: [118] };
  request.mockImplementation(answer({ timestamp: [t], indicators: { quote: [quote] }, events: { splits } }));
  expect((await yahoo.history('AAPL', '1D', NOW - 9 * DAY)).splits).toEqual([[Date.parse('2025-05-28'), 10]]);
  expect(request.mock.lastCall?.[1]).toContain('events=split');
});
