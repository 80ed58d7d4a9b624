import { expect, onTestFinished, test } from 'vitest';
import { computeDiaryOn, createDiary, createOperation } from '../../diary/fixture';
import type { Diary } from '../../diary/types';
import { i18n } from '../../foundation/i18n';
import {
  saveCategoryRows,
  createEmptyCategoryRow,
  getCategoryRowName,
  type SetupCategoryRow,
  createCategoryRowsFromDiary,
} from './category-rows';

const FUND = 'Валютный фонд';
const NONE = new Set<string>();

/**
 * Returns the setup's category rows after the user has typed `names` for the cash fund, "BTC" and "ETH", in this order.
 * Null removes a row, and further names add rows.
 */
function typed(doc: Diary, ...names: (string | null)[]): SetupCategoryRow[] {
  const rows = createCategoryRowsFromDiary(doc);
  return names.flatMap((name, place) =>
    name === null ? [] : [{ ...(rows[place] ?? createEmptyCategoryRow(rows)), typed: name }],
  );
}

function withBitcoin(): Diary {
  return createDiary({
    ops: [createOperation('2026-03-01', 'deposit', { asset: 'BTC', qty: 1, price: 100, cat: 'BTC' })],
  });
}

const namesOf = (doc: Diary): string[] => doc.categories.map(({ name }) => name);

test.each<[what: string, names: (string | null)[]]>([
  ['two swap their names', [FUND, 'ETH', 'BTC']],
  ['one takes the name of a row that was taken out', [FUND, 'ETH', null]],
  ['a new one takes the name that another gave up', [FUND, 'Монеты', 'ETH', 'BTC']],
])('each category keeps its holdings when %s', (_, names) => {
  const doc = withBitcoin();
  expect(saveCategoryRows(doc, typed(doc, ...names), NONE)).toBeNull();
  expect(namesOf(doc)).toEqual(names.filter(Boolean));
  expect(computeDiaryOn(doc, '2026-03-02').ledger.finalState.alloc[names[1] ?? '']?.a).toEqual({ BTC: 1 });
});

test.each<[names: (string | null)[], problem: string]>([
  [[FUND, '  ', 'ETH'], 'Дайте название каждой категории'],
  [[FUND, 'Акции', 'акции'], 'Категория «акции» уже есть'],
  [[FUND, null, 'BTC'], 'Категория «BTC» уже есть'],
])('the category names %j are refused, and the diary doesn’t change', (names, problem) => {
  const doc = withBitcoin();
  expect(saveCategoryRows(doc, typed(doc, ...names), new Set(['BTC']))).toBe(problem);
  expect(doc).toEqual({ ...doc, categories: createDiary().categories, catAlias: {} });
});

test('changing the language between two steps of the setup doesn’t rename the cash fund', () => {
  onTestFinished(() => void i18n.set('ru'));
  const doc = createDiary();
  i18n.add('en', { [FUND]: 'Cash fund' });
  i18n.set('en');
  const rows = createCategoryRowsFromDiary(doc);
  expect(rows.map(getCategoryRowName)).toContain('Cash fund');
  saveCategoryRows(doc, rows, NONE);
  i18n.set('ru');
  saveCategoryRows(doc, rows, NONE);
  expect(namesOf(doc)).toEqual([FUND, 'BTC', 'ETH']);
});
