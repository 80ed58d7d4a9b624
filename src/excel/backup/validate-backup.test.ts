import { expect, it } from 'vitest';
import { openSampleDiary } from '../../dev/sample-diary';
import { engine } from '../../diary/engine';
import { deepCopy } from '../../foundation/helpers';
import { createEdgeCaseDiary } from '../fixture';
import { validateBackup } from './validate-backup';

const OLDEST = { days: [{ d: '2020-01-01', usd: 5 }], assets: [{ id: 'M:Трейдинг' }] };
const withOp = (fields: object) => ({ ...OLDEST, ops: [{ d: '2020-01-01', type: 'buy', ...fields }] });

it('accepts backups of the current version and of the first version', () => {
  openSampleDiary(3, 'USD');
  engine.trackLive(engine.liveView({}), {});
  const doc = deepCopy(engine.get());
  expect(validateBackup({ db: doc })).toEqual({ db: doc, others: [] });
  expect(validateBackup(withOp({ qty: null, later: {} })).db.ops).toHaveLength(1);
  const inflowEdits = { items: {}, extra: [{ id: 'a', d: '1025-03-01', v: 5, note: '' }] };
  expect(validateBackup({ ...OLDEST, inflowEdits }).db.inflowEdits).toEqual(inflowEdits);
});

it.each<[string, unknown]>([
  ['no record', null],
  ['no assets', { days: [] }],
  ['a list of something else', { ...OLDEST, ops: [5] }],
  ['operations that are no list', { ...OLDEST, ops: {} }],
  ['a day that no calendar has', withOp({ d: '2023-02-29' })],
  ['a record without its day', { ...OLDEST, days: [{ usd: 5 }] }],
  ['an amount as a text', withOp({ qty: '5' })],
  ['an amount without end', withOp({ prices: JSON.parse('{"BTC":1e999}') })],
  ['a note that is no text', withOp({ note: { length: 1 } })],
  ['a ticker that is no text', { ...OLDEST, assets: [{ id: 'a', ticker: 5 }] }],
  ['a price of a day as a text', { ...OLDEST, days: [{ d: '2020-01-01', assets: { BTC: { p: '1' } } }] }],
  ['a stake since the year 100', { ...OLDEST, stakes: [{ asset: 'a', start: '0100-01-01' }] }],
  ['an alert whose ticker is no text', { ...OLDEST, alerts: [{ id: 'a', ticker: {} }] }],
  ['a quote whose other tickers are no list', { ...OLDEST, settings: { quotes: [{ sym: 'A', alt: null }] } }],
  ['an account that is a text', { ...OLDEST, api: 'okx' }],
  ['a moment that no clock has', { ...OLDEST, lastBackup: 1e300 }],
])('refuses a backup with %s', (_, db) =>
  expect(() => validateBackup({ db })).toThrow('Неверный формат резервной копии'),
);

it('replaces invalid colours and removes the other device’s server address, without changing the given backup', () => {
  const db = createEdgeCaseDiary();
  db.settings.server = { base: 'https://elsewhere.example' };
  db.assets = db.assets.map((asset) => ({ ...asset, color: '#fff;background:url(//x)' }));
  const before = deepCopy(db);
  const { db: opened, others } = validateBackup({ db, portfolios: [{ id: 'p', db }] });
  for (const doc of [opened, others[0]?.db]) {
    expect(JSON.stringify(doc)).not.toMatch(/elsewhere|url\(|"red"/);
    expect(doc?.categories[1]?.color).toBe('#F7931A');
  }
  expect(db).toEqual(before);
});

it('reports a damaged portfolio and keeps the valid ones', () => {
  const portfolios = [{ id: 'a', name: 'Цел', db: OLDEST }, { id: 'b', name: 'Побит', db: withOp({ d: 5 }) }, 7];
  const bare = { ...OLDEST, pfId: 'c', settings: { portfolioName: 'Голый' } };
  const { others } = validateBackup({ db: OLDEST, portfolios: [...portfolios, bare, { ...bare, name: 'Двойник' }] });
  expect(others.map(({ id, name, db }) => [id, name, db !== null])).toEqual([
    ['a', 'Цел', true],
    ['b', 'Побит', false],
    [undefined, undefined, false],
    ['c', 'Голый', true],
    ['c', 'Двойник', false],
  ]);
});
