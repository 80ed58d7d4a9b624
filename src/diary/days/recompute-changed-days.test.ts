/**
 * Tests that recomputing only the changed days gives the same figures as a full rebuild, to the last digit and in the
 * same order.
 */
import { array, assert, boolean, constantFrom, integer, option, property, record, tuple } from 'fast-check';
import { beforeAll, expect, it, vi } from 'vitest';
import { addDays, getStartOfDay } from '../../foundation/time/days';
import { addAsset } from '../document/assets';
import type { ComputedDiary } from '../document/computed-diary';
import { getCostBasis, findSaleResult } from '../figures/cost-basis';
import { anyHistory, anyClosedDay, anyOperation, TODAY } from '../any-history-fixture';
import { createStartingHoldings } from '../ledger/baseline';
import { NO_BITCOIN_AND_USDC_PRICES } from '../rates/market-snapshot';
import type { StoredPrices, DayRecord, Diary, Operation } from '../types';
import { appendClosedDayToDocument, recomputeChangedDays, computeDiary } from './compute-diary';

/**
 * The number of days before March 2024 that some of the random diaries also have. It is high enough for the ledger to
 * store checkpoints.
 */
const EARLIER = 100;
const EARLIEST = addDays('2024-03-01', -EARLIER);

/**
 * Returns figures as JSON text for an exact comparison. The text also keeps the order of keys, because sums may be
 * rounded differently in another order.
 */
function said(value: unknown): string {
  return JSON.stringify(value, (_, part: unknown) =>
    typeof part === 'number' && (Object.is(part, -0) || !Number.isFinite(part)) ? `number ${part}` : part,
  );
}

function figuresOf(computed: ComputedDiary): Record<string, string> {
  const { ledger, views, viewByDate, unpricedHoldings: guessed, currencyCodes: codes } = computed;
  return {
    steps: said(ledger.steps),
    final: said(ledger.finalState),
    marks: said([ledger.initialState, ...ledger.checkpoints]),
    views: said(views.map((view) => ({ ...view }))),
    byDate: said([...viewByDate.keys()]),
    guessed: said([guessed, codes]),
    costs: said(getCostBasis(computed)),
    sales: said(computed.doc.ops.map(({ id }) => findSaleResult(computed, id))),
  };
}

/** Adds a trade and a closed day for each of the `EARLIER` days before March 2024. */
function longAgo(doc: Diary): void {
  const days = Array.from({ length: EARLIER }, (_, i) => addDays(EARLIEST, i));
  doc.ops.push(
    ...days.map((d, i): Operation => {
      const trade = { asset: i % 3 ? 'BTC' : 'ETH', qty: 1 + i / 7, price: 3 + i / 9, fund: i % 5 ? 'USDT' : 'ext' };
      return { id: `old${i}`, d, t: getStartOfDay(d) + i, type: i % 4 ? 'buy' : 'sell', ...trade };
    }),
  );
  const closes = days.map((d, i): DayRecord => ({
    d,
    src: 'auto',
    assets: { BTC: { p: 3 + i / 11 } },
    fx: 90 + i / 3,
  }));
  doc.days.push(...closes);
}

/** Replaces the closed days up to `d` by an imported report with quantities, from which the ledger then starts. */
function reported(doc: Diary, d: string): void {
  const assets = { USDT: { p: 1, q: 300.3 }, BTC: { p: 20.2, q: 3.1 }, ETH: { p: 7.7, q: 11 } };
  const day: DayRecord = { d, src: 'excel', usd: 450, pnl: 3, assets, fx: 95 };
  doc.days = [...doc.days.filter((one) => one.d > d), day];
  doc.baseline = createStartingHoldings(doc, day);
}

const journal = record({
  doc: anyHistory,
  long: boolean(),
  report: option(constantFrom('2024-01-11', '2024-03-05')),
  gone: boolean(),
  unquoted: boolean(),
  listed: option(constantFrom('FX_IDC:RUBUSD', 'FX_IDC:PLNUSD', 'MOEX:ETH')),
}).map(({ doc, long, report, gone, unquoted, listed }) => {
  if (long) longAgo(doc);
  if (report) reported(doc, report);
  if (gone) {
    const d = '2024-03-06';
    doc.formerCats = [{ name: 'Трейдинг', d, t: getStartOfDay(d), heir: 'BTC', assets: ['ETH'], manual: ['Трейдинг'] }];
  }
  const [, , ether] = doc.assets;
  if (listed && ether) {
    Object.assign(ether, { source: 'tv', tv: listed, cur: listed.startsWith('MOEX') ? 'RUB' : 'USD', sym: null });
    doc.settings.curList = [listed.includes('PLN') ? 'PLN' : 'RUB'];
  }
  // Without some closing prices, days are valued at prices interpolated between other days and operations, including
  // later ones.
  if (unquoted) {
    doc.days = doc.days.map(({ assets, ...day }, place) => {
      const { BTC } = assets ?? {};
      return { ...day, assets: { ...(place % 2 === 0 && BTC && { BTC }) } as StoredPrices };
    });
  }
  return doc;
});

type Change = (doc: Diary, computed: ComputedDiary) => ComputedDiary;
const follow = (computed: ComputedDiary): ComputedDiary =>
  recomputeChangedDays(computed, NO_BITCOIN_AND_USDC_PRICES, TODAY);

const place = integer({ min: 0, max: 999 });
const anyDay = integer({ min: 0, max: EARLIER + 15 }).map((n) => addDays(EARLIEST, n));

function replaced(doc: Diary, at: number, change: (op: Operation) => Operation): void {
  doc.ops = doc.ops.map((op, i) => (i === at % doc.ops.length ? change(op) : op));
}

const changes = {
  entered: tuple(anyOperation, place, option(anyDay)).map(([op, n, d]): Change => (doc, computed) => {
    doc.ops.push({ ...op, id: `new${n}`, ...(d && { d }) });
    return follow(computed);
  }),
  changed: tuple(anyOperation, place).map(([op, at]): Change => (doc, computed) => {
    replaced(doc, at, ({ id }) => ({ ...op, id }));
    return follow(computed);
  }),
  moved: tuple(anyDay, place).map(([d, at]): Change => (doc, computed) => {
    replaced(doc, at, (op) => ({ ...op, d }));
    return follow(computed);
  }),
  deleted: place.map((at): Change => (doc, computed) => {
    doc.ops = doc.ops.filter((_, i) => i !== at % doc.ops.length);
    return follow(computed);
  }),
  newCoin: tuple(anyOperation, boolean()).map(([op, cash]): Change => (doc, computed) => {
    const ticker = ['SOL', 'TON'][doc.assets.length % 2];
    const { id } = addAsset(doc, { ...(ticker && { ticker }), cat: 'ETH', kind: cash ? 'cash' : 'market' });
    doc.ops.push({ ...op, id: `first${id}`, asset: id });
    return follow(computed);
  }),
  unknownCoin: tuple(anyOperation, place).map(([op, n]): Change => (doc, computed) => {
    doc.ops.push({ ...op, id: `unknown${n}`, fund: 'TON', toAsset: 'SOL' });
    return follow(computed);
  }),
  quoted: integer({ min: 1, max: 50 }).map((p): Change => (doc, computed) => {
    doc.live = { d: TODAY, prices: { ETH: p, SOL: p }, ts: 0, fx: null, btcPx: null, fxs: null };
    return follow(computed);
  }),
  closed: anyClosedDay.map((day): Change => (doc, computed) => {
    const d = addDays(doc.days.at(-1)?.d ?? '2024-03-12', 1);
    // A currency held as an asset has no closing price. Its price follows from the day's exchange rate.
    const { ETH: _, ...others } = day.assets ?? {};
    const closes = computed.index.getNonDollarFiatCurrency('ETH') ? { assets: others as StoredPrices } : {};
    return d < TODAY
      ? appendClosedDayToDocument(computed, { ...day, ...closes, d }, NO_BITCOIN_AND_USDC_PRICES, TODAY)
      : computed;
  }),
} as const;

beforeAll(() => {
  // The current exchange rate may follow from a recent purchase of a currency, so the test needs a fixed date.
  vi.useFakeTimers({ now: new Date(`${TODAY}T12:00`), toFake: ['Date'] });
  return () => vi.useRealTimers();
});

it('recomputing the changed days gives the same figures as a full rebuild, after any changes', () => {
  const change = constantFrom(...Object.values(changes)).chain((one) => one);
  assert(
    property(journal, array(change, { minLength: 1, maxLength: 6 }), (doc, list) => {
      let computed = computeDiary(doc, NO_BITCOIN_AND_USDC_PRICES, TODAY);
      for (const one of list) {
        getCostBasis(computed);
        computed = one(doc, computed);
        expect(figuresOf(computed)).toEqual(figuresOf(computeDiary(doc, NO_BITCOIN_AND_USDC_PRICES, TODAY)));
      }
    }),
    { numRuns: Number(process.env['RUNS'] ?? 1000) },
  );
});
