import { describe, expect, it } from 'vitest';
import { computeDiaryOn, createClosedDay, createDiary, createOperation } from '../fixture';
import { listInflowsAndOutflows, getInflowCorrectionsByDay, getInflowCorrections } from './flows';
import type { Diary } from '../types';

/**
 * Creates a diary with operations in April and a baseline at the end of March, whose holdings are worth 120 dollars
 * more than the report's total.
 */
function april(): Diary {
  return createDiary({
    baseline: { d: '2024-03-31', q: { USDT: 1000 }, alloc: { 'Валютный фонд': { a: { USDT: 1000 } } }, flow: 120 },
    days: [
      { d: '2024-03-30', src: 'excel', usd: 500, pnl: 0 },
      { d: '2024-03-31', src: 'excel', usd: 880, pnl: 80 },
      createClosedDay('2024-04-01', {}),
    ],
    ops: [
      { ...createOperation('2024-04-01', 'deposit', { asset: 'USDT', qty: 50, price: 1, time: '10:00' }), id: 'in' },
      { ...createOperation('2024-04-01', 'buy', { asset: 'BTC', qty: 1, price: 10, fund: 'USDT' }), id: 'own money' },
      {
        ...createOperation('2024-04-01', 'buy', { asset: 'BTC', qty: 1, price: 10, fund: 'ext', time: '11:00' }),
        id: 'outside',
      },
      { ...createOperation('2024-04-02', 'adjust', { asset: 'USDT', value: 2000 }), id: 'counted' },
      { ...createOperation('2024-04-03', 'adjust', { asset: 'USDT', value: 2001, asFlow: true }), id: 'found' },
    ],
  });
}

const short = (doc: Diary, from: string | null, to: string | null) =>
  listInflowsAndOutflows(computeDiaryOn(doc, '2024-04-10'), from, to).map(({ key, flow, orig, edited }) => [
    key,
    flow,
    orig,
    ...(edited ? ['edited'] : []),
  ]);

describe('the flows of a period', () => {
  it('come from operations, the difference between the last report and its holdings, and reports, newest first', () => {
    expect(short(april(), '2024-04-01', null)).toEqual([
      ['op:found', 1, 1],
      ['op:outside', 10, 10],
      ['op:in', 50, 50],
      ['baseline', 120, 120],
    ]);
    expect(short(april(), null, '2024-03-31')).toEqual([['excel:2024-03-31', 300, 300]]);
  });

  it('can be corrected by the user, which changes only the inflow', () => {
    const doc = april();
    const { items, extra } = getInflowCorrections(doc);
    Object.assign(items, { 'op:in': 0, 'op:own money': 7, baseline: 100, 'excel:2024-03-31': 290, 'op:gone': 5 });
    extra.push({ id: 'x', d: '2024-04-05', v: -300, note: 'gift', t: 1 });

    expect(short(doc, '2024-03-31', null)).toEqual([
      ['manual:x', -300, 0],
      ['op:found', 1, 1],
      ['op:own money', 7, 0, 'edited'],
      ['op:outside', 10, 10],
      ['op:in', 0, 50, 'edited'],
      ['baseline', 100, 120, 'edited'],
      ['excel:2024-03-31', 290, 300, 'edited'],
    ]);
    expect(getInflowCorrectionsByDay(computeDiaryOn(doc, '2024-04-10'))).toEqual({
      '2024-03-31': -10,
      '2024-04-01': -50 + 7 - 20,
      '2024-04-05': -300,
    });
    expect(computeDiaryOn(doc, '2024-04-10').views).toEqual(computeDiaryOn(april(), '2024-04-10').views);
  });

  it('have no corrections if the stored ones are invalid', () => {
    const doc = createDiary({ inflowEdits: 'x' as unknown as Diary['inflowEdits'] });
    expect(getInflowCorrections(doc)).toEqual({ items: {}, extra: [] });
    expect(doc.inflowEdits).toBe(getInflowCorrections(doc));
  });
});
