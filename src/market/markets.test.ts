import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { DAY, MINUTE } from '../foundation/time/durations';
import { addDays } from '../foundation/time/days';
import { calculateDifficultyChanges, calculateNextHalving } from './datasets/difficulty';
import {
  getCumulativeFundFlows,
  sumFundFlows,
  sumFlowsByInterval,
  hasFlowsOfEveryTradingDay,
} from './datasets/etf-flows';
import { getBitcoinsHeldByEtfs, summarizeFunds } from './datasets/etf-funds';
import { formatCountdown, formatMillions, formatTimeLeft, explainDataSourceError } from './datasets/texts';
import { isUsTradingDay } from './shares/holidays';
import type { EtfFlows } from './datasets/types';
import type { markets as Markets } from './markets';

const outside = vi.hoisted(() => ({
  files: new Map<string, string>(),
  /** The responses of data sources. Each key is a part of the request's URL. */
  json: {} as Record<string, unknown>,
  asked: [] as string[],
  answer(address: string): Promise<unknown> {
    outside.asked.push(address);
    const found = Object.entries(outside.json).find(([part]) => address.includes(part));
    return found ? Promise.resolve(found[1]) : Promise.reject(new Error('no answer'));
  },
}));
vi.mock('../foundation/net', () => ({ net: { json: outside.answer } }));
vi.mock('./shares/history', () => ({ fetchTradingViewHistory: () => outside.answer('history') }));
vi.mock('../foundation/store', () => ({
  store: {
    loadAux: (name: string) => JSON.parse(outside.files.get(name) ?? 'null'),
    saveAux: (name: string, value: unknown) => Boolean(outside.files.set(name, JSON.stringify(value))),
  },
}));

const plain = (text: string): string => text.replace(/\s/g, ' ');
let markets: typeof Markets;

async function start(): Promise<void> {
  vi.resetModules();
  ({ markets } = await import('./markets'));
  const { QZ } = await import('../foundation/qz');
  QZ.server = { enabled: () => true, request: (_: string, path: string) => outside.answer(path) } as never;
}

beforeEach(async () => {
  vi.useFakeTimers({ now: new Date(2024, 4, 10, 12) });
  outside.files.clear();
  Object.assign(outside, { json: {}, asked: [] });
  await start();
});
afterEach(() => void vi.useRealTimers());

it('stored data stays when a response has none, and after a restart', async () => {
  const data = { rows: [['2024-05-09', 5]] };
  const steps = [
    [{ data, changedAt: 'a&b', okAt: 1 }, 'a&b'],
    [{ same: true, changedAt: 'y', okAt: 2 }, 'y'],
    [{ changedAt: 'z', failAt: 3, error: 'HTTP 503' }, 'y'],
  ] as const;
  for (const [answer, changedAt] of steps) {
    outside.json = { '/markets/etf': answer };
    expect(await markets.fetchOne('etf')).toMatchObject({ data, changedAt });
  }
  outside.json = {};
  await expect(markets.fetchOne('etf')).rejects.toThrow('no answer');
  await start();
  expect(markets.kept('etf')).toMatchObject({ data, failAt: 3 });
  expect(outside.asked.slice(0, 2)).toEqual(['/markets/etf', '/markets/etf?have=a%26b']);
});

it('amounts, remaining times and reasons of a failure are formatted', () => {
  expect(
    [formatMillions(1500), formatMillions(-120, false), formatMillions(0.04), formatMillions(null)].map(plain),
  ).toEqual(['+1,50 млрд $', '−120,0 млн $', '0,0 млн $', '—']);
  expect([59.48, 61, 1441, -5].map((minutes) => plain(formatTimeLeft(minutes * MINUTE)))).toEqual([
    '59 мин',
    '1 ч 1 мин',
    '1 д 0 ч',
    '0 мин',
  ]);
  expect(['HTTP 503 busy', 'HTTP 404', 'Timeout', undefined].map(explainDataSourceError)).toEqual([
    'сайт не пускает сервер (ошибка 503)',
    'сайт ответил ошибкой 404',
    'нет ответа',
    'ошибка связи',
  ]);
});

it.each([
  ['2024-05-10T12:00:00', '2024-06-11T11:59:59', '1 мес 0 д 23 ч 59 мин 59 с'],
  ['2024-05-10T12:00:00', '2024-05-10T18:30:05', '0 д 6 ч 30 мин 5 с'],
  ['2025-01-31T12:00:00', '2025-03-01T12:00:00', '1 мес 1 д 0 ч 0 мин 0 с'],
  ['2024-12-20T12:00:00', '2026-01-05T13:00:00', '1 г 0 мес 16 д 1 ч 0 мин 0 с'],
])('the countdown from %s to %s follows the calendar', (from, to, text) => {
  vi.setSystemTime(new Date(from));
  expect(plain(formatCountdown(Date.parse(to) - Date.now()).join(' '))).toBe(text);
});

describe('the fear and greed index', () => {
  it('is named by its value, unless the publisher gives a name', () => {
    expect([25, 26, 54, 55, 76, 101].map((value) => markets.fngName(value)).join()).toBe(
      'Крайний страх,Страх,Нейтрально,Жадность,Крайняя жадность,Крайняя жадность',
    );
    expect(markets.fngName(20, 'Greed')).toBe('Жадность');
  });

  it('comes from the publisher only if the server has none, and a missing day isn’t replaced by one too far from it', async () => {
    outside.json = { '/fng/': { data: ['61.6', '58', '40'].map((value) => ({ value, timestamp: '5' })) } };
    expect(await markets.fng()).toMatchObject({ now: { v: 62, t: 5000 }, prev: { v: 58 }, week: { v: 40 } });
    outside.json = { '/fng/': { data: [{ value: '' }] } };
    expect((await markets.fng())?.now.v).toBe(62);
    await expect(markets.fng(true)).rejects.toThrow('no data');

    const history = [
      ['2024-04-30', 11],
      ['2024-05-05', 22],
    ];
    outside.json = { '/markets/fng': { data: { now: { v: 30, d: '2024-05-10' }, history } } };
    expect(await markets.fng(true)).toMatchObject({ now: { v: 30 }, prev: null, week: { v: 11 } });
  });
});

it('older years of the market capitalisation are added before the server’s, by UTC days', async () => {
  const { downloadOlderMarketCapHistory, addOlderMarketCapHistory } = await import('./datasets/older-capitalisation');
  const bars = Array.from({ length: 40 }, (_, i) => [Date.UTC(2016, 1, 1) + i * DAY, 0, 0, 0, (1 + i) * 1e9]);
  outside.json = {
    '/markets/mcap': { data: { history: [['2016-02-04', 7]] } },
    history: { cap: bars, dom: { error: '' } },
  };
  const { data = {} } = await markets.fetchOne('mcap');
  expect([await downloadOlderMarketCapHistory(), await downloadOlderMarketCapHistory()]).toEqual([true, false]);
  expect(addOlderMarketCapHistory(data).history?.join(' ')).toBe('2016-02-02,2 2016-02-03,3 2016-02-04,7');
});

describe('the Bitcoin network', () => {
  it('changes of difficulty are listed with their block heights, without the points that are only for the chart', () => {
    const rows = calculateDifficultyChanges([
      { d: '2009-04-01', difficulty: 12, height: 10_080, change: 0.5 },
      { d: '2009-01-01', difficulty: 1 },
      { d: '2009-02-01', difficulty: 2, change: 9 },
      { d: '2009-03-01', difficulty: 3, height: 6048, change: 9 },
      { d: '2009-03-10', difficulty: 99 },
    ]);
    expect(rows.map(({ height, change }) => `${height} ${change}`)).toEqual([
      '2016 undefined',
      '4032 1',
      '6048 0.5',
      '10080 0.5',
    ]);
  });

  it('the time of the next halving is estimated from the last known block', () => {
    const tip = { height: 839_999, avg: 100_000, at: Date.now() };
    expect(calculateNextHalving({ tip })).toMatchObject({
      at: 840_000,
      left: 1,
      reward: 6.25,
      eta: tip.at + 10 * MINUTE,
    });
    vi.advanceTimersByTime(10 * MINUTE);
    expect(calculateNextHalving({ tip })).toMatchObject({
      at: 1_050_000,
      reward: 3.125,
      prev: { h: 840_000, d: '2024-04-20' },
    });
    expect(calculateNextHalving({ next: { height: 5 } })).toBeNull();
  });
});

const wholeSums = (data: EtfFlows) => [7, 30, 91, 365].map((count) => hasFlowsOfEveryTradingDay(data, count));

describe('flows of Bitcoin funds', () => {
  const data: EtfFlows = {
    funds: ['IBIT', 'GBTC', 'HODL', 'DEFI'],
    rows: [
      ['2024-04-29', 100],
      ['2024-05-06', 50, 70, -30],
      ['2024-05-08', -20, null, -20],
      ['2024-05-09', null, 5],
    ],
    months: [
      ['2024-01-01', 1000],
      ['2024-03-01', 300],
      ['2024-04-01', 100],
    ],
    fundInfo: { IBIT: { aum: 300 }, HODL: { aum: 100 } },
    issuers: [{ fund: 'IBIT', btc: 5000 }],
  };

  it('are summed up to the last day that is complete, and no month is counted twice', () => {
    expect(sumFundFlows(data)).toMatchObject({
      last: ['2024-05-08', -20],
      w: 30,
      m: 130,
      q: 430,
      y: 1430,
      byMonths: true,
    });
    expect(sumFundFlows(data).partial?.[0]).toBe('2024-05-09');
    expect(sumFlowsByInterval(data, 'M').map(([, flow]) => flow)).toEqual([1000, 300, 100, 30]);
    expect(sumFlowsByInterval(data, 'W').join(' ')).toBe('2024-04-29,100 2024-05-06,30');
    expect(getCumulativeFundFlows(data).at(-1)).toEqual(['2024-05-08', 1430]);
  });

  it('have no sum for a period in which a trading day is missing', () => {
    // Thanksgiving isn't a trading day.
    const days = Array.from({ length: 29 }, (_, i) => addDays('2026-11-23', i)).filter(isUsTradingDay);
    const month: EtfFlows = { rows: days.map((day) => [day, 1]) };
    expect([days.length, wholeSums(month)]).toEqual([20, [true, true, false, false]]);
    expect(wholeSums({ rows: month.rows?.filter(([day]) => day !== '2026-12-09') })).toEqual([
      true,
      false,
      false,
      false,
    ]);
    const months: EtfFlows['months'] = ['09', '10', '11'].map((number) => [`2026-${number}-01`, 100]);
    expect([wholeSums({ ...month, months }), sumFundFlows({ ...month, months }).q]).toEqual([
      [true, true, true, false],
      315,
    ]);
    // The last 30 days include the last days of November, whose flows can't be derived from the month's sum.
    const december = { months, rows: month.rows?.filter(([day]) => day >= '2026-12-01') };
    expect(wholeSums(december)).toEqual([true, false, true, false]);
    expect(summarizeFunds({ funds: ['IBIT'], rows: [['2026-12-21', 1, 1]] }, 'M', null).lateStart).toBe('2026-12-21');
  });

  it('include an incomplete day in the sum of each fund, but not in that of the other funds', () => {
    const week = summarizeFunds(data, 'W', 50_000);
    expect(week.funds.map(({ name, flow, btc, share }) => [name, flow, btc, share])).toEqual([
      ['IBIT', 75, 5000, 0.75],
      ['GBTC', -50, null, null],
      ['HODL', null, 2000, 0.25],
    ]);
    expect([week.others, week.lateStart, summarizeFunds(data, 'M', null).lateStart]).toEqual([10, null, '2024-05-06']);
    expect([
      getBitcoinsHeldByEtfs(data, 50_000),
      getBitcoinsHeldByEtfs(data, null),
      getBitcoinsHeldByEtfs({}, 50_000),
    ]).toEqual([7000, 5000, null]);
  });
});

function listing(count: number): unknown {
  const coins = Array.from({ length: count }, (_, i) => ({
    symbol: `c${i}`,
    quotes: [{ name: 'BTC' }, { name: 'USD', price: i, marketCap: i, percentChange24h: 5 }],
  }));
  return { data: { cryptoCurrencyList: coins } };
}

it('the largest coins come from the second data source when the first returns too few, and stay when both fail', async () => {
  await expect(markets.top()).rejects.toThrow('no answer');
  outside.json = { coinmarketcap: listing(12) };
  const { rows } = await markets.top();
  expect([rows.length, rows[0]]).toMatchObject([11, { r: 1, s: 'C11', c24: 0.05, c7: null }]);
  expect(['#2', 'c1', 'x'].map((words) => markets.topParse.find(rows, words).length)).toEqual([1, 3, 0]);

  const price = Array.from({ length: 168 }, (_, i) => i);
  const coin = { symbol: 'a', current_price: 1, market_cap: 1, image: 'http://a/a.png', sparkline_in_7d: { price } };
  outside.json = { coinmarketcap: listing(10), coingecko: Array.from({ length: 10 }, () => coin) };
  expect((await markets.top()).src).toBe('CoinMarketCap');
  const second = await markets.top(true);
  const { logo, spark = [] } = second.rows[0] ?? {};
  expect([second.src, logo, spark.length, spark.at(-1)]).toEqual(['CoinGecko', '', 56, 167]);
  outside.json = {};
  expect(await markets.top(true)).toBe(second);
});
