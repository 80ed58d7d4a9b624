import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { QZ } from '../foundation/qz';
import { engine } from './engine';
import { createClosedDay, createCoin, createDiary, createOperation } from './fixture';
import type { Diary, Operation } from './types';

const TODAY = '2024-03-07';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(`${TODAY}T12:00:00`) });
});
afterEach(() => {
  vi.useRealTimers();
  delete QZ.app;
});

describe('the open diary', () => {
  it('is the same object that was opened, and every change recomputes its figures', () => {
    const doc = createDiary({ days: [createClosedDay('2024-03-06', {})] });
    const heard = vi.fn<() => void>();
    const remove = QZ.on('db:rebuilt', heard);
    expect(engine.set(doc)).toBe(doc);
    expect(engine.get()).toBe(doc);
    const rev = engine.rev();
    const deposit = { d: TODAY, type: 'deposit', asset: 'USDT', qty: 100, price: 1 } as const;
    const stored = engine.addOp(deposit);
    expect(stored).toBe(deposit);
    expect(stored).toMatchObject({ id: expect.any(String), t: Date.now() });
    expect([engine.qtyNow()['USDT'], engine.rev(), heard.mock.calls.length]).toEqual([100, rev + 1, 2]);
    remove();
  });

  it('gets a category for each name under which something is held, but not for names that only the past has', () => {
    const lost = createOperation('2024-03-01', 'deposit', { asset: 'ETH', qty: 3, cat: 'Трейдинг' });
    const emptied = createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty: 1, cat: 'Продано' });
    const stored = createDiary({
      assets: [createCoin('BTC'), createCoin('ETH', { cat: 'Пусто' })],
      ops: [
        lost,
        emptied,
        createOperation('2024-03-02', 'sell', { asset: 'BTC', qty: 1, price: 9, cat: 'Продано', fund: 'ext' }),
      ],
      days: [createClosedDay('2024-03-06', {}, { cats: { Отчёт: 5 } })],
    });
    const names = stored.categories.map(({ name }) => name);
    const { categories } = engine.set(structuredClone(engine.set(stored)));
    expect(categories.map(({ name }) => name)).toEqual([...names, 'Трейдинг']);
    // The category must not count as manually valued just because of its name. Otherwise sales would take units from
    // other categories first.
    expect(engine.isManualCat('Трейдинг')).toBe(false);
  });

  it('stays open with its figures when another diary can’t be read', () => {
    const doc = engine.set(createDiary({ ops: [createOperation(TODAY, 'deposit', { asset: 'USDT', qty: 5 })] }));
    const rev = engine.rev();
    const broken = createDiary();
    Object.defineProperty(broken, 'days', {
      get() {
        throw new Error('unreadable');
      },
      enumerable: true,
    });
    expect(() => engine.set(broken)).toThrow('unreadable');
    expect(engine.get()).toBe(doc);
    expect([engine.qtyNow(), engine.rev()]).toEqual([{ USDT: 5 }, rev]);
  });
});

const conversion = (d: string) =>
  engine.addOp({ d, type: 'transfer', asset: 'BTC', qty: 1, toAsset: 'ETH', toQty: 20 });

describe('a conversion', () => {
  it('of today stores the current prices, and one of the past uses the prices of its day', () => {
    engine.set(
      createDiary({
        days: [createClosedDay('2024-03-05', { BTC: 300, ETH: 15 })],
        ops: [createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty: 2, price: 100 })],
      }),
    );
    QZ.app = { prices: { BTC: { p: 500 }, ETH: { p: 25 } } } as unknown as typeof QZ.app;
    expect(conversion(TODAY).prices).toEqual({ BTC: 500, ETH: 25 });
    expect(conversion('2024-03-05')).not.toHaveProperty('prices');
    expect(engine.costBasis()['ETH']).toMatchObject({ q: 40, cost: 300 + 500 });
  });
});

const at = (time: string, d = TODAY) => engine.momentOf(d, time);

describe('the time of an operation', () => {
  it.each<[name: string, fields: Partial<Operation>, time: string | null, moment: number]>([
    ['typed', { time: '9:05', t: at('18:00') }, '09:05', at('18:00')],
    ['taken from the clock', { t: at('10:15') }, '10:15', at('10:15')],
    ['written down a day later', { t: at('10:15', '2024-03-08') }, '10:15', at('10:15')],
    ['imported without a time', { t: at('00:00'), imported: true }, null, at('12:00')],
    ['unknown', { t: 0, time: 'x' }, null, at('12:00')],
  ])('%s', (_, fields, time, moment) => {
    const one: Operation = { ...createOperation(TODAY, 'buy'), ...fields };
    expect([engine.opTime(one), engine.opMoment(one)]).toEqual([time, moment]);
  });
});

it('only operations after the report from which the ledger starts affect the history', () => {
  engine.set(createDiary({ baseline: { d: '2024-03-31', q: {}, alloc: {}, flow: 0 } } satisfies Partial<Diary>));
  expect(['2024-03-31', '2024-04-01'].map((d) => engine.opAffectsHistory({ d }))).toEqual([false, true]);
});
