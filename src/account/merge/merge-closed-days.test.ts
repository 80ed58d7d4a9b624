import { expect, test, vi } from 'vitest';
import { applyExchangerQuotesToClosedDays } from '../../diary/days/apply-exchanger-quotes';
import { createAssetsByCurrencyLookup } from '../../diary/document/asset-currency';
import type { DayRecord, ExchangerQuote } from '../../diary/types';
import { getToday } from '../../foundation/time/days';
import { mergeDiaryDocuments } from './merge-documents';
import { withDifferingDaysMarkedForRecheck } from './days-to-recheck';
import { createTestBackup, doc as diary } from './fixture';
import { addLastExchangerQuotesToHistory } from './last-exchanger-quotes';
import { mergeBackups } from './merge';

// The day doesn't change between two steps of a test.
vi.useFakeTimers({ toFake: ['Date'] });

const SHARE = { id: 'SBER', source: 'tv', tv: 'MOEX:SBER', cur: 'RUB' };
const day = (prices: Record<string, number>, more: Partial<DayRecord> = {}): DayRecord => ({
  d: '2026-03-02',
  src: 'auto',
  assets: Object.fromEntries(Object.entries(prices).map(([id, p]) => [id, { p }])),
  ...(prices['BTC'] && { btcPx: prices['BTC'] }),
  ...more,
});

/**
 * Creates a diary with this closed day, or with none. The cases below list the day in the merge base, on this device,
 * in the account and after the merge.
 */
const doc = (day: DayRecord | null) => ({ assets: [SHARE], days: day ? [day] : [] });

test.each<[string, DayRecord | null, DayRecord, DayRecord, DayRecord]>([
  [
    'a closing price replaces a live one, any price replaces none, and otherwise the account’s is used',
    null,
    day({ BTC: 5, ETH: 2, SOL: 7, TON: 1 }, { awaits: ['ETH', 'TON'] }),
    day({ BTC: 4, ETH: 3, TON: 2 }, { awaits: ['BTC', 'TON'] }),
    day({ BTC: 5, ETH: 3, TON: 2, SOL: 7 }, { awaits: ['TON'] }),
  ],
  [
    'an exchanger quote replaces an estimated rate, and a ruble share keeps its price in rubles',
    null,
    day({ BTC: 5 }, { fx: 100, fxBuy: 101 }),
    day({ SBER: 3 }, { fx: 50 }),
    day({ SBER: 1.5, BTC: 5 }, { fx: 100, fxBuy: 101 }),
  ],
  [
    'of two estimated rates, the one from the nearer exchanger quote is used',
    null,
    day({ SBER: 2 }, { fx: 60, fxAway: { RUB: 2 } }),
    day({ SBER: 3 }, { fx: 50, fxAway: { RUB: 9 } }),
    day({ SBER: 2.5 }, { fx: 60, fxAway: { RUB: 2 } }),
  ],
  [
    'a correction of the merge base is used from either side',
    day({ BTC: 5, ETH: 2 }),
    day({ BTC: 6, ETH: 2 }),
    day({ BTC: 5, ETH: 3 }),
    day({ ETH: 3, BTC: 6 }),
  ],
])('merging a day that two devices closed: %s', (_, base, local, remote, expected) => {
  const merged = mergeDiaryDocuments(doc(base), doc(local), doc(remote));
  expect(merged['days']).toEqual([expected]);
});

test('a ruble share also keeps its price in rubles in a combined portfolio, even if only one device has added the share’s portfolio', () => {
  const [device, account] = [
    { members: [], days: [day({ BTC: 5 }, { fx: 100, fxBuy: 101 })] },
    { members: ['main'], days: [day({ SBER: 3 }, { fx: 50 })] },
  ].map(({ members, days }) =>
    createTestBackup(diary('sum', { sum: { members }, days }), diary('main', { assets: [SHARE] })),
  );
  expect(mergeBackups(null, device, account).db.days).toEqual([day({ SBER: 1.5, BTC: 5 }, { fx: 100, fxBuy: 101 })]);
});

const holding = (...days: DayRecord[]) => diary('main', { assets: [SHARE, { id: 'BTC' }], days });

test('closed days in a copy from an earlier app version are marked for a recheck unless this device has the same', () => {
  const [ours, next] = [day({ SBER: 2, BTC: 5 }, { rules: 3 }), { ...day({ SBER: 3 }, { rules: 3 }), d: '2026-03-03' }];
  const mixed = { ...ours, fx: 78 };
  const here = () => createTestBackup(holding(ours));
  const told = (days: DayRecord[], writer = {}) =>
    withDifferingDaysMarkedForRecheck(
      { ...createTestBackup(holding(...days), diary('other', { days: [next] })), ...writer },
      here,
    );
  const rulesOf = ({ db, portfolios = [] }: ReturnType<typeof told>) =>
    [db, ...portfolios.map((one) => one.db)].map(({ days }) => days.map(({ rules }) => rules));
  expect(rulesOf(told([ours, next]))).toEqual([[3, undefined], [undefined]]);
  expect(rulesOf(told([mixed]))).toEqual([[undefined], [undefined]]);
  expect(rulesOf(told([mixed], { closes: 'graded' }))).toEqual([[3], [3]]);
});

const heardOn = (day: string, heard = {}) =>
  diary('main', { settings: { fxMode: 'bestchange', fxBest: { at: 5, day, sell: { rate: 80 } }, heard } });

test('the last exchanger quote in such a copy is stored for its day once that day is over and has no quote yet', () => {
  const told = (copy: object, here = heardOn('2026-03-05')) =>
    addLastExchangerQuotesToHistory({ ...createTestBackup(heardOn('2026-03-02')), ...copy }, () =>
      createTestBackup(here),
    ).db.settings.heard;
  expect(told({})).toEqual({ '2026-03-02': { RUB: { rate: 80, at: 5 } } });
  expect(told({ closes: 'graded' })).toEqual({});
  expect(told({}, heardOn('2026-03-05', { '2026-03-02': { RUB: { rate: 81 } } }))).toEqual({});
  expect(told({ db: heardOn(getToday()) })).toEqual({});
});

test.each<[string, ExchangerQuote, ExchangerQuote, number]>([
  ['that is adjusted to midnight', { rate: 102, market: 100, over: true }, { rate: 100, market: 98 }, 102],
  ['from the account, if both are adjusted to midnight', { rate: 102, over: true }, { rate: 101.8, over: true }, 101.8],
  ['that can still be adjusted to midnight', { rate: 100 }, { rate: 101, market: 98 }, 101],
])('two devices with different exchanger quotes for a day both use the one %s', (_, here, there, expected) => {
  const [device, account] = [here, there].map((word) => {
    const closed = day({ BTC: 5 }, { fx: word.rate, fxBuy: word.rate + 1 });
    return createTestBackup(diary('main', { days: [closed], settings: { heard: { [closed.d]: { RUB: word } } } }));
  });
  const merged = mergeBackups(null, device, account).db;
  // By the next closing, the quote has been adjusted to midnight.
  for (const word of Object.values(merged.settings.heard?.['2026-03-02'] ?? {})) word.over = true;
  applyExchangerQuotesToClosedDays(merged, createAssetsByCurrencyLookup(merged));
  expect(merged.days.map(({ fx }) => fx)).toEqual([expected]);
  expect(mergeBackups(null, createTestBackup(merged), account).db.settings.heard).toEqual(merged.settings.heard);
});
