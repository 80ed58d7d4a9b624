/** The rows in which the user edits the categories during setup, and how they are saved to the diary. */
import { findOrCreateCategoryByExactName, createCashFundCategory } from '../../diary/document/categories';
import type { Allocation, Category, Diary } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import {
  convertTypedToStoredCategoryName,
  type CategoryRename,
  renameCategoriesOrGetDuplicate,
} from '../../forms/category/rename-categories';
import { T } from '../../foundation/i18n';
import type { PortfolioTemplate } from './portfolio-templates';

export interface SetupCategoryRow {
  /**
   * The name that the row shows until the user types another one. For a category that the setup suggests, this is a
   * Russian phrase that is translated; otherwise it is the stored name.
   */
  phrase: string;
  typed?: string;
  /** The category's current name in the diary. Missing for a new category. */
  storedName?: string;
  plan: number;
  color: string;
  fund: boolean;
}

const COLORS = [
  '#F7931A',
  '#7B61FF',
  '#2F80FF',
  '#D4AF37',
  '#5AD8A6',
  '#E2462B',
  '#00C2FF',
  '#FF5FA2',
  '#A66CFF',
  '#F6BD16',
  '#9AA9C7',
] as const;

export function getCategoryRowName({ typed, phrase }: SetupCategoryRow): string {
  return typed ?? T(phrase);
}

function getStoredName(row: SetupCategoryRow): string {
  return convertTypedToStoredCategoryName(getCategoryRowName(row), row.storedName);
}

function createRow({ name, plan, color, fund }: Category): SetupCategoryRow {
  return { phrase: name, storedName: name, plan: plan || 0, color, fund: Boolean(fund) };
}

export function createCategoryRowsFromDiary(doc: Diary): SetupCategoryRow[] {
  return doc.categories.map(createRow);
}

export function createCategoryRowsFromTemplate(
  doc: Diary,
  { cats: categories, fund }: PortfolioTemplate,
): SetupCategoryRow[] {
  return [
    ...categories.map(([phrase, plan, color]) => ({ phrase, plan, color, fund: false })),
    { ...createRow(doc.categories.find((one) => one.fund) ?? createCashFundCategory()), plan: fund },
  ];
}

export function createEmptyCategoryRow(rows: readonly SetupCategoryRow[]): SetupCategoryRow {
  const color = COLORS.find((one) => rows.every((row) => row.color !== one)) ?? COLORS[0];
  return { phrase: '', typed: '', plan: 0, color, fund: false };
}

export function getNextCategoryColor(color: string): string {
  return COLORS[COLORS.findIndex((one) => one === color) + 1] ?? COLORS[0];
}

/** Returns the names of the categories to which an asset is assigned, or which hold units of an asset. */
export function findUsedCategoryNames(doc: Diary, allocation: Allocation): Set<string> {
  const nonEmptyCategories = Object.entries(allocation).filter(([, { a }]) =>
    Object.values(a).some((units) => Math.abs(units) > UNIT_EPSILON),
  );
  return new Set([...doc.assets.map(({ cat }) => cat), ...nonEmptyCategories.map(([name]) => name)]);
}

function formatDuplicateName(c: string): string {
  return T('Категория «{c}» уже есть', { c });
}

/** Returns a message for the user if a category has no name or the same name as another one, otherwise null. */
function findRowProblem(rows: readonly SetupCategoryRow[]): string | null {
  const seenNames = new Set<string>();
  for (const row of rows) {
    const name = getCategoryRowName(row).trim();
    if (!name) return T('Дайте название каждой категории');
    const spellings = [name, getStoredName(row)].map((one) => one.toLowerCase());
    if (spellings.some((one) => seenNames.has(one))) return formatDuplicateName(name);
    for (const one of spellings) seenNames.add(one);
  }
  return null;
}

/**
 * Saves the rows as the diary's categories and returns null. If a name is missing or used twice, nothing is changed,
 * and a message for the user is returned.
 * Categories without a row are deleted, except those in `keptCategories`. They are deleted before the others are
 * renamed, because a row may have got the name of a deleted category. The caller must call `engine.rebuild` afterwards.
 */
export function saveCategoryRows(
  doc: Diary,
  rows: readonly SetupCategoryRow[],
  keptCategories: ReadonlySet<string>,
): string | null {
  const problem = findRowProblem(rows);
  if (problem) return problem;
  const previousCategories = doc.categories;
  const usedNames = new Set(rows.map((row) => row.storedName ?? getStoredName(row)));
  doc.categories = previousCategories.filter(({ name }) => usedNames.has(name) || keptCategories.has(name));
  const duplicateName = renameCategoriesOrGetDuplicate(
    doc,
    rows.flatMap((row): CategoryRename[] => (row.storedName ? [[row.storedName, getStoredName(row)]] : [])),
  );
  if (duplicateName !== null) {
    doc.categories = previousCategories;
    return formatDuplicateName(T(duplicateName));
  }
  const orderedCategories = rows.map((row) => {
    const name = getStoredName(row);
    const one: Category = Object.assign(findOrCreateCategoryByExactName(doc, name), {
      plan: row.plan || 0,
      color: row.color,
    });
    if (row.fund) one.fund = true;
    else delete one.fund;
    row.phrase = row.storedName = name;
    delete row.typed;
    return one;
  });
  doc.categories = [...orderedCategories, ...doc.categories.filter((one) => !orderedCategories.includes(one))];
  return null;
}
