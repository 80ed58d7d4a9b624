/**
 * A diary lives through many changes, each derived from what the one before left, with screens that read in between.
 * After any of them every figure is that of a diary made anew, to the last digit.
 */
import { array, assert, boolean, constantFrom, integer, option, property, record, tuple } from 'fast-check';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { QZ } from '../foundation/qz';
import { addDays } from '../foundation/time/days';
import { engine } from './engine';
import { closed } from './fixture';
import { anyHistory, closedDay, IDS, operation, TODAY } from './histories';
import { momentOf } from './document/moments';
import { applyChange, type Standing } from '../forms/holdings/change';
import { categoryDeletion } from '../forms/holdings/delete-category';
import { openDoc } from './opening/open';
import type { Diary, LiveView, Op, PriceTable } from './types';

const CURRENCIES = ['USD', 'RUB', 'BTC', 'KZT'];

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  delete QZ.app;
});

const market = (p: number): PriceTable => ({ BTC: { p: 30 + p / 7, ch24: 0.1 }, ETH: { p: 7 + p / 3, ch24: -0.1 } });

/** JSON tells a number by its shortest digits, and keeps the order of names, in which sums are added up. */
function said(value: unknown): string {
  return JSON.stringify(value, (_, part: unknown) => {
    if (typeof part === 'number' && (Object.is(part, -0) || !Number.isFinite(part))) return `number ${part}`;
    if (part instanceof Map || part instanceof Set) return [...part];
    return part;
  });
}

const look = (): LiveView => engine.liveView(QZ.app?.prices ?? {});

/** What the screens ask for, each by itself: some are made on first use. */
const reads: Record<string, () => unknown> = {
  views: () => engine.views().map((view) => ({ ...view })),
  live: look,
  rows: () => CURRENCIES.map((cur) => [engine.assetRows(look(), cur), engine.soldRows(look(), cur)]),
  costs: () => engine.costBasis(),
  sales: () => engine.get()?.ops.map(({ id }) => engine.tradeResult(id)),
  averages: () => IDS.map((id) => [engine.avgPrice(id), engine.lastPrice(id), engine.exHoldings(id)]),
  stats: () =>
    CURRENCIES.map((cur) => [engine.stats(null, null, look(), cur), engine.stats('2024-03-05', null, null, cur)]),
  candles: () => CURRENCIES.map((cur) => engine.candles(null, null, cur, look())),
  structure: () => [engine.allocation(look()), engine.composition(look())],
  held: () => [engine.qtyNow(), engine.allocNow(), engine.idsNow(), engine.heldOnAnyDay()],
  days: () =>
    Array.from({ length: 24 }, (_, i) => addDays('2024-02-28', i)).map((d) => [
      engine.qtyForDay(d),
      engine.allocAt(d),
      engine.flowOn(d),
      engine.intraday(d),
    ]),
  flows: () => [engine.flowItems(null, null), engine.inflowAdj()],
  missing: () => [engine.missingDays(), engine.pricelessDays(), engine.pricelessShares(), engine.firstAssetDay()],
  effects: () => engine.get()?.ops.map((op) => [engine.opEffects(op), engine.stateBefore(op)]),
  removal: () =>
    engine
      .get()
      ?.ops.slice(0, 3)
      .map((op) => engine.removal(op, true)),
  stakes: () => [engine.stakeJournal(), IDS.map((id) => engine.stakedQty(id))],
  rates: () => [engine.ratesNow(), engine.fxNow()],
};

const figures = (): Record<string, string> =>
  Object.fromEntries(Object.entries(reads).map(([name, read]) => [name, said(read())]));

type Step = (doc: Diary) => void;
const place = integer({ min: 0, max: 99 });
const anyDay = integer({ min: 0, max: 26 }).map((n) => addDays('2024-02-27', n));
const pick = <T>(list: readonly T[], at: number): T | undefined => list[at % Math.max(1, list.length)];

const steps = {
  add: tuple(operation, anyDay).map(([op, d]): Step => () => {
    engine.addOp({ ...op, d, t: momentOf(d, op.time), id: '' });
  }),
  edit: tuple(operation, anyDay, place).map(([op, d, at]): Step => ({ ops }) => {
    const old = pick(ops, at);
    if (old) engine.updateOp({ ...op, d, id: old.id });
  }),
  redate: tuple(anyDay, place).map(([d, at]): Step => ({ ops }) => {
    const old = pick(ops, at);
    if (old) engine.updateOp({ ...old, d });
  }),
  editInPlace: tuple(integer({ min: 1, max: 50 }), place).map(([qty, at]): Step => ({ ops }) => {
    const old = pick(ops, at);
    if (old) engine.updateOp(Object.assign(old, { qty }));
  }),
  remove: place.map((at): Step => ({ ops }) => {
    const old = pick(ops, at);
    if (old) engine.removeOp(old.id);
  }),
  rename: tuple(constantFrom('BTC', 'ETH', 'Валютный фонд'), place).map(([from, n]): Step => () => {
    engine.renameCategory(from, `${from} ${n}`);
  }),
  // A share's ticker may be a number, which a record puts before all names.
  newAsset: tuple(operation, constantFrom('SOL', '600519'), boolean()).map(([op, ticker, cash]): Step => () => {
    const { id } = engine.addAsset({ ticker, cat: 'ETH', kind: cash ? 'cash' : 'market' });
    engine.addOp({ ...op, id: '', asset: id });
  }),
  changedAsset: tuple(constantFrom('BTC', 'ETH'), constantFrom('BTC', 'ETH', 'Прочее'), boolean()).map(
    ([id, cat, cash]): Step =>
      () => {
        const one = engine.asset(id);
        if (one) Object.assign(one, { cat: engine.ensureCategory(cat).name, kind: cash ? 'cash' : 'market' });
        engine.rebuild();
      },
  ),
  deletedCategory: tuple(constantFrom('BTC', 'ETH', 'Валютный фонд'), constantFrom('BTC', 'ETH')).map(
    ([name, heir]): Step =>
      (doc) => {
        if (name === heir || !engine.category(name) || !engine.category(heir)) return;
        const standing = { doc, now: Date.now(), price: (id: string) => QZ.app?.prices[id]?.p ?? 0 };
        applyChange(doc, categoryDeletion(standing as Standing, name, heir, 'move'));
        engine.replay();
      },
  ),
  currencies: constantFrom(['USD'], ['USD', 'KZT'], ['USD', 'EUR', 'KZT', 'USDC']).map(
    (curList): Step =>
      ({ settings }) => {
        settings.curList = [...curList];
        engine.rebuild();
      },
  ),
  close: tuple(closedDay, place).map(([{ assets, fxs }, at]): Step => () => {
    const d = pick(engine.missingDays(), at);
    if (d)
      engine.closeDay(d, { BTC: assets?.['BTC']?.p, ETH: assets?.['ETH']?.p }, { src: 'auto', ...(fxs && { fxs }) });
  }),
  fill: integer({ min: 1, max: 50 }).map((p): Step => () => {
    engine.fillPrices(() => p);
  }),
  reprice: integer({ min: 1, max: 50 }).map((p): Step => () => {
    engine.reprice((id) => (id === 'BTC' ? p : null));
  }),
  midnight: integer({ min: 1, max: 2 }).map((days): Step => () => {
    vi.setSystemTime(Date.now() + days * 86_400_000);
    // As the live loop does.
    if (engine.stakesStale() || engine.closedTooEarly()) engine.rebuild();
  }),
  quotes: integer({ min: 0, max: 50 }).map((p): Step => () => {
    QZ.app = { prices: market(p) } as unknown as typeof QZ.app;
    engine.trackLive(look(), QZ.app?.prices ?? {});
  }),
  rate: option(integer({ min: 1, max: 500 })).map((value): Step => () => {
    engine.setFxLive('KZT', 'cb', { value: value ?? 0 });
  }),
  ownRate: integer({ min: 1, max: 500 }).map((manual): Step => () => {
    engine.setFiatCfg('RUB', { manual });
  }),
  ownPrice: tuple(constantFrom('BTC', 'ETH'), option(integer({ min: 1, max: 50 }))).map(([id, avg]): Step => () => {
    engine.setEntryPrice(id, avg);
  }),
  stake: tuple(anyDay, constantFrom(...IDS)).map(([start, asset]): Step => () => {
    engine.saveStake({ asset, qty: 10, start, apr: 36.5, term: 0, payout: 'D' });
  }),
  unstake: place.map((at): Step => ({ stakes }) => {
    const old = pick(stakes, at);
    if (old) engine.removeStake(old.id);
  }),
  report: tuple(anyDay, boolean()).map(([d, counted]): Step => () => {
    const assets = { USDT: { p: 1, q: 300.3 }, BTC: { p: 20.2, q: 3.1 } };
    if (d < '2024-03-05')
      engine.applyImport({ days: [{ d, usd: 450, pnl: 3, fx: 95, ...(counted && { assets }) }], assets: [] });
  }),
  reopened: boolean().map((): Step => (doc) => {
    engine.set(structuredClone(doc));
  }),
} as const;

/** One trade and one close on each of a hundred earlier days: enough for figures that remember states on their way. */
function longAgo(doc: Diary): void {
  const days = Array.from({ length: 100 }, (_, i) => addDays('2023-11-20', i));
  doc.ops.push(
    ...days.map((d, i): Op => {
      const trade = { asset: i % 3 ? 'BTC' : 'ETH', qty: 1 + i / 7, price: 3 + i / 9, fund: i % 5 ? 'USDT' : 'ext' };
      return { id: `old${i}`, d, t: momentOf(d) + i, type: i % 4 ? 'buy' : 'sell', ...trade };
    }),
  );
  doc.days.push(...days.map((d, i) => closed(d, { BTC: 3 + i / 11 }, { fx: 90 + i / 3 })));
}

const step = record({
  change: constantFrom(...Object.values(steps), steps.add, steps.add, steps.edit, steps.remove).chain((one) => one),
  read: array(constantFrom(...Object.keys(reads)), { maxLength: 3 }),
});

it('has the figures of a diary made anew, after any sequence of changes', () => {
  assert(
    property(
      anyHistory,
      boolean(),
      array(step, { minLength: 1, maxLength: 12 }),
      steps.add,
      (given, long, list, last) => {
        vi.setSystemTime(new Date(`${TODAY}T12:00:00`));
        QZ.app = { prices: market(1) } as unknown as typeof QZ.app;
        const doc = structuredClone(given);
        if (long) longAgo(doc);
        engine.set(doc);
        for (const { change, read } of list) {
          change(openDoc());
          for (const name of read) reads[name]?.();
        }
        // What the app noted meanwhile, as a rate of the moment, counts from the next entry on.
        last(openDoc());
        const followed = figures();
        engine.rebuild();
        const anew = figures();
        expect(followed).toEqual(anew);
      },
    ),
    { numRuns: Number(process.env['RUNS'] ?? 80) },
  );
});
