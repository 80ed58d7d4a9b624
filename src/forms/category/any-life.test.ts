/**
 * Tests random sequences in which categories are renamed, deleted and created again. Deposits and withdrawals between
 * these changes may be dated up to twelve days back.
 */
import { array, assert, constantFrom, integer, nat, property, record } from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { createDiary, createOperation } from '../../diary/fixture';
import { addDays, getToday } from '../../foundation/time/days';
import { DAY } from '../../foundation/time/durations';
import type { OperationDraft } from '../draft/operation-draft';
import { OperationContextCache } from '../draft/operation-context';
import { validateAndCreateOperation } from '../draft/create-operation';
import { applyHoldingsChangeToDiary } from '../holdings/holdings-change';
import { prepareCategoryDeletion } from '../holdings/category-deletion';
import { getCurrentChangeContext } from '../holdings/save-change';
import { storeOperation } from '../operation/store-operation';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-20T12:00:00') });
  vi.spyOn(app, 'categoriesOn').mockReturnValue(true);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const unitsIn = (cat: string): number => engine.allocNow()[cat]?.a['BTC'] ?? 0;
const names = (): string[] => engine.get()?.categories.map(({ name }) => name) ?? [];

/** Saves an operation as the form does; a category that doesn't exist is created with the operation. */
function enter(type: 'deposit' | 'withdraw', daysAgo: number, qty: number, cat?: string): void {
  const when = { d: addDays(getToday(), -daysAgo), time: daysAgo ? '12:00' : engine.hhmm(Date.now()) };
  const fresh = cat === undefined || names().includes(cat) ? [] : [cat];
  const draft: OperationDraft = { ...when, type, asset: 'BTC', qty, price: 10, cat };
  const { op: made, problem } = validateAndCreateOperation(
    draft,
    new OperationContextCache(when).getContext(draft, fresh),
  );
  expect(problem).toBeUndefined();
  if (made) storeOperation(made, fresh);
}

interface Step {
  cat: string;
  other: string;
  daysAgo: number;
  qty: number;
}

const STEPS: Record<string, (step: Step) => void> = {
  rename({ cat, other }) {
    if (!names().includes(other)) engine.renameCategory(cat, other);
  },
  delete({ cat, other }) {
    const doc = engine.get();
    if (!doc || cat === other || !names().includes(cat) || !names().includes(other)) return;
    applyHoldingsChangeToDiary(doc, prepareCategoryDeletion(getCurrentChangeContext(), cat, other, 'move'));
    engine.replay();
  },
  buy({ cat, daysAgo, qty }) {
    const before = unitsIn(cat);
    enter('deposit', daysAgo, qty, cat);
    expect(unitsIn(cat)).toBeCloseTo(before + qty);
  },
  sell({ daysAgo, qty }) {
    enter('withdraw', daysAgo, qty);
  },
};

test('bought units are in the chosen category and all held units can be sold, whichever category had that name before', () => {
  const name = constantFrom('BTC', 'ETH', 'Gold');
  const step = record({
    what: constantFrom(...Object.keys(STEPS)),
    cat: name,
    other: name,
    daysAgo: nat(12),
    qty: integer({ min: 1, max: 3 }),
  });
  const life = property(array(step, { maxLength: 8 }), (steps) => {
    vi.setSystemTime(new Date('2026-03-20T12:00:00'));
    engine.set(
      createDiary({
        ops: [createOperation('2026-03-01', 'deposit', { asset: 'BTC', qty: 50, price: 10, cat: 'BTC' })],
      }),
    );
    let held = 50;
    for (const { what, ...more } of steps) {
      vi.advanceTimersByTime(DAY / 10);
      STEPS[what]?.(more);
      held += { buy: more.qty, sell: -more.qty }[what] ?? 0;
      const listed = names().reduce((sum, cat) => sum + unitsIn(cat), 0);
      expect([engine.qtyNow()['BTC'], listed]).toEqual([expect.closeTo(held), expect.closeTo(held)]);
    }
  });
  assert(life, { numRuns: Number(process.env['RUNS'] ?? 200) });
});
