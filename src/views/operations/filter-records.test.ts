import { expect, test } from 'vitest';
import '../../app/app';
import '../../market/ex';
import { engine } from '../../diary/engine';
import { createDiary, createOperation } from '../../diary/fixture';
import { filterJournalRecords } from './filter-records';
import { listJournalRecords } from './journal-records';

const OPS = [
  createOperation('2026-01-05', 'buy', {
    asset: 'BTC',
    qty: 1,
    price: 100,
    fund: 'ext',
    note: 'Первая покупка',
    ex: 'okx',
  }),
  createOperation('2026-01-04', 'sell', { asset: 'ETH', qty: 1, price: 100, fund: 'ext' }),
  createOperation('2026-01-03', 'transfer', { asset: 'ETH', qty: 1, toAsset: 'BTC', toQty: 1 }),
  createOperation('2026-01-02', 'note', { note: 'Купить позже' }),
  createOperation('2026-01-01', 'income', { asset: 'GONE', qty: 1 }),
];

test.each([
  ['all', '', 'buy sell transfer note income'],
  ['sell', '', 'sell'],
  ['all', 'BTC', 'buy transfer'],
  ['all', 'первая', 'buy'],
  ['all', 'OKX', 'buy'],
  ['all', 'продажа eth', 'sell'],
  ['all', 'эфир', 'sell transfer'],
  ['all', 'биткоин', 'buy transfer'],
  ['note', 'купить', 'note'],
  ['buy', 'eth', ''],
  ['stake', '', 'stake-end'],
])('with the type "%s", searching the journal for «%s» finds %s', (type, query, found) => {
  const doc = createDiary({ ops: [...OPS] });
  Object.assign(doc.assets.find(({ id }) => id === 'ETH') ?? {}, { name: 'Эфириум' });
  if (type === 'stake')
    doc.stakes.push({
      id: 's',
      asset: 'ETH',
      qty: 1,
      apr: 5,
      term: 30,
      start: '2025-01-01',
      payout: 'M',
      ended: '2025-01-20',
    });
  engine.set(doc);
  expect(
    filterJournalRecords(listJournalRecords(), { type, query })
      .map((record) => record.type)
      .join(' '),
  ).toBe(found);
});
