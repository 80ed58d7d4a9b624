/**
 * This test applies many changes to a diary and reads some figures in between, as screens do. After the last change,
 * all figures must equal those of a full rebuild, to the last digit.
 */
import { array, assert, constantFrom, property, record } from 'fast-check';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { QZ } from '../foundation/qz';
import { addDays } from '../foundation/time/days';
import { anyDiaryChange, anyDiary, anyNewOperation, openDiaryOnToday } from './any-change-fixture';
import { engine } from './engine';
import { ASSET_IDS } from './any-history-fixture';
import { requireOpenDiary } from './opening/open-diary';
import type { LiveView } from './types';

const CURRENCIES = ['USD', 'RUB', 'BTC', 'KZT'];

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  delete QZ.app;
});

/**
 * Returns figures as JSON text for an exact comparison. The text also keeps the order of keys, because sums may be
 * rounded differently in another order.
 */
function said(value: unknown): string {
  return JSON.stringify(value, (_, part: unknown) => {
    if (typeof part === 'number' && (Object.is(part, -0) || !Number.isFinite(part))) return `number ${part}`;
    if (part instanceof Map || part instanceof Set) return [...part];
    return part;
  });
}

const look = (): LiveView => engine.liveView(QZ.app?.prices ?? {});

/** The figures that the screens read. They are read separately, because some of them are computed on first access. */
const reads: Record<string, () => unknown> = {
  views: () => engine.views().map((view) => ({ ...view })),
  live: look,
  rows: () => CURRENCIES.map((currency) => [engine.assetRows(look(), currency), engine.soldRows(look(), currency)]),
  costs: () => engine.costBasis(),
  sales: () => engine.get()?.ops.map(({ id }) => engine.tradeResult(id)),
  averages: () => ASSET_IDS.map((id) => [engine.avgPrice(id), engine.lastPrice(id), engine.exHoldings(id)]),
  stats: () =>
    CURRENCIES.map((currency) => [
      engine.stats(null, null, look(), currency),
      engine.stats('2024-03-05', null, null, currency),
    ]),
  candles: () => CURRENCIES.map((currency) => engine.candles(null, null, currency, look())),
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
  missing: () => [engine.missingDays(), engine.missingCloses(), engine.firstAssetDay()],
  effects: () => engine.get()?.ops.map((op) => [engine.opEffects(op), engine.stateBefore(op)]),
  removal: () =>
    engine
      .get()
      ?.ops.slice(0, 3)
      .map((op) => engine.removal(op, true)),
  stakes: () => [engine.stakeJournal(), ASSET_IDS.map((id) => engine.stakedQty(id))],
  rates: () => [engine.ratesNow(), engine.fxNow()],
};

const figures = (): Record<string, string> =>
  Object.fromEntries(Object.entries(reads).map(([name, read]) => [name, said(read())]));

const turn = record({ change: anyDiaryChange, read: array(constantFrom(...Object.keys(reads)), { maxLength: 3 }) });

it('after any sequence of changes, all figures equal those of a full rebuild', () => {
  assert(
    property(anyDiary, array(turn, { minLength: 1, maxLength: 12 }), anyNewOperation, (doc, turns, last) => {
      openDiaryOnToday(doc);
      for (const { change, read } of turns) {
        change(requireOpenDiary());
        for (const name of read) reads[name]?.();
      }
      // The sequence ends with an operation, because data that the app received meanwhile, such as a current exchange
      // rate, counts only after the next operation.
      last(requireOpenDiary());
      const followed = figures();
      engine.rebuild();
      expect(followed).toEqual(figures());
    }),
    { numRuns: Number(process.env['RUNS'] ?? 80) },
  );
});
