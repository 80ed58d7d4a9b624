import { describe, expect, test } from 'vitest';
import { type JournalRecord, sortNewestFirst } from '../../app/kit/operations/journal';
import { sortRecordsByGroup, groupJournalRecords, type JournalGrouping, calculateNetUnitChange } from './group-records';

function record(id: string, d: string, type: string, more: object = {}): JournalRecord {
  return { id, d, t: 0, type, ...more } as JournalRecord;
}

const JOURNAL = [
  record('a', '2026-03-01', 'buy', { asset: 'BTC', qty: 2 }),
  record('b', '2026-03-02', 'note'),
  record('c', '2026-03-02', 'sell', { asset: 'BTC', qty: 0.5, t: 9 }),
  record('d', '2026-03-02', 'transfer', { asset: 'BTC', qty: 1, toAsset: 'ETH', toQty: 20, t: 5 }),
  record('e', '2026-03-03', 'realloc', { fromCat: 'Крипта', toCat: 'Акции' }),
  record('f', '2026-02-01', 'deposit', { asset: 'ETH', qty: '3' }),
  record('g', '2026-02-01', 'stake-end', { asset: 'ETH', qty: 3, stake: 's' }),
  record('h', '2026-01-01', 'something new', { cat: 'Крипта' }),
];

const ids = (records: readonly JournalRecord[]): string => records.map(({ id }) => id).join('');

describe('the journal', () => {
  test('is sorted from newest to oldest; of several records with the same time, the last one comes first', () => {
    expect(ids(sortNewestFirst(JOURNAL))).toBe('ecdbagfh');
  });

  const CASES: [JournalGrouping, order: string, groups: string][] = [
    ['day', 'ecdbagfh', '2026-03-03 e, 2026-03-02 cdb, 2026-03-01 a, 2026-02-01 gf, 2026-01-01 h'],
    ['type', 'acfdgebh', 'buy a, sell c, deposit f, transfer d, stake-end g, realloc e, note bh'],
    ['asset', 'ehcdabgf', 'c:Крипта eh, a:BTC cda, - b, a:ETH gf'],
  ];
  test.each(CASES)('is grouped by %s', (by, order, groups) => {
    const arranged = sortRecordsByGroup(sortNewestFirst(JOURNAL), by);
    expect(ids(arranged)).toBe(order);
    expect([...groupJournalRecords(arranged, by)].map(([key, members]) => `${key} ${ids(members)}`).join(', ')).toBe(
      groups,
    );
  });

  test('gives the net change of an asset’s units', () => {
    const traded = ['buy', 'sell'].flatMap((type) =>
      [5000.1, 15_000.2].map((qty) => record(`${type} ${qty}`, '2026-03-05', type, { asset: 'DOGE', qty })),
    );
    const journal = [...JOURNAL, record('i', '2026-03-04', 'adjust', { asset: 'BTC', value: 7 }), ...traded];
    const changes = ['BTC', 'ETH', 'DOGE'].map((id) => calculateNetUnitChange(journal, id, () => 0.25));
    expect(changes).toEqual([0.75, 23, 0]);
  });
});
