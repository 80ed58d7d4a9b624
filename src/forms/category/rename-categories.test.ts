import { expect, onTestFinished, test } from 'vitest';
import { engine } from '../../diary/engine';
import { computeDiaryOn, createDiary, createOperation } from '../../diary/fixture';
import { i18n } from '../../foundation/i18n';
import {
  convertTypedToStoredCategoryName,
  type CategoryRename,
  renameCategoriesOrGetDuplicate,
} from './rename-categories';

function held() {
  const doc = createDiary({
    ops: [
      createOperation('2026-03-01', 'deposit', { asset: 'BTC', qty: 1, price: 100, cat: 'BTC' }),
      createOperation('2026-03-01', 'deposit', { asset: 'ETH', qty: 2, price: 10 }),
    ],
  });
  doc.subPlans['BTC'] = { BTC: 1 };
  return doc;
}

test.each<[what: string, ofBtc: string, ofEth: string, aliases: Record<string, string>]>([
  ['a swap', 'ETH', 'BTC', {}],
  ['a chain', 'ETH', 'Alt', { BTC: 'ETH' }],
])(
  'renaming categories in %s keeps the holdings and planned weights of each, in any order of renaming',
  (_, ofBtc, ofEth, aliases) => {
    const renames: CategoryRename[] = [
      ['BTC', ofBtc],
      ['ETH', ofEth],
    ];
    for (const order of [renames, renames.toReversed()]) {
      const doc = held();
      expect(renameCategoriesOrGetDuplicate(doc, order)).toBeNull();
      const { alloc } = computeDiaryOn(doc, '2026-03-02').ledger.finalState;
      expect([alloc[ofBtc]?.a, alloc[ofEth]?.a]).toEqual([{ BTC: 1 }, { ETH: 2 }]);
      expect([doc.subPlans, doc.catAlias]).toEqual([{ [ofBtc]: { BTC: 1 } }, aliases]);
    }
  },
);

test('renaming to a name that is still taken returns that name and renames nothing', () => {
  const doc = held();
  const before = JSON.stringify(doc);
  expect(
    renameCategoriesOrGetDuplicate(doc, [
      ['ETH', 'Alt'],
      ['BTC', 'Валютный фонд'],
    ]),
  ).toBe('Валютный фонд');
  expect(JSON.stringify(doc)).toBe(before);
});

test('a typed name that equals another category’s translated name means that category', () => {
  onTestFinished(() => void i18n.set('ru'));
  engine.set(held());
  i18n.add('en', { 'Валютный фонд': 'Currency fund' });
  i18n.set('en');
  expect(['Currency fund', ' Gold ', 'ETH'].map((label) => convertTypedToStoredCategoryName(label, 'BTC'))).toEqual([
    'Валютный фонд',
    'Gold',
    'ETH',
  ]);
});
