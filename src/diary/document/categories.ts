/** Finds, creates and renames the categories to which a diary's assets belong, and chooses their colors. */
import { T } from '../../foundation/i18n';
import { formatDate } from '../../foundation/time/date-text';
import type { Allocation, Category, Diary } from '../types';
import { updateDayRecords } from './update-day-records';
import { CATEGORY_FIELDS } from './operation-fields';

export const DEFAULT_CASH_FUND_NAME = 'Валютный фонд';
/** The category of an asset for which none was chosen. */
const OTHER_CATEGORY = 'Прочее';
const MAX_RENAMES = 10;
/** Quantities up to this are rounding errors. A category that holds no larger quantity of any asset counts as empty. */
const ROUNDING_TOLERANCE = 1e-9;

export const BITCOIN_ORANGE = '#F7931A';

export const CATEGORY_COLORS = [
  '#2F80FF',
  BITCOIN_ORANGE,
  '#7B61FF',
  '#26A17B',
  '#D4AF37',
  '#E2462B',
  '#00C2FF',
  '#A66CFF',
  '#FF5FA2',
  '#5AD8A6',
  '#F6BD16',
  '#9AA9C7',
] as const;

/** The colors of categories that occur only in old reports. */
const REPORT_PALETTE = [
  '#9AA9C7',
  '#E2462B',
  '#FF5FA2',
  '#5AD8A6',
  '#F6BD16',
  '#8E7CC3',
  '#4FC3F7',
  '#FF8A65',
  '#AED581',
  '#BA68C8',
  '#4DB6AC',
  '#FFD54F',
] as const;

export function getPaletteColor(index: number): string {
  return CATEGORY_COLORS[index % CATEGORY_COLORS.length] ?? CATEGORY_COLORS[0];
}

/**
 * Returns a color for a new category. If possible, no other category has this color, because equal colors can't be told
 * apart in the chart.
 */
export function pickCategoryColor(others: readonly Pick<Category, 'color'>[]): string {
  const free = CATEGORY_COLORS.map((_, step) => getPaletteColor(others.length + step));
  return free.find((one) => others.every(({ color }) => color !== one)) ?? getPaletteColor(others.length);
}

/** Creates the cash fund with its default name and color. The diary's list of categories isn't changed. */
export function createCashFundCategory(): Category {
  return { name: DEFAULT_CASH_FUND_NAME, plan: 0, color: '#26A17B', fund: true };
}

export function findCategory(doc: Diary, name: string | null | undefined): Category | null {
  return doc.categories.find((one) => one.name === name) ?? null;
}

/** Returns the current name of a category that may have been renamed. */
export function getCurrentCategoryName(doc: Diary, name: string): string {
  let current = name;
  for (let step = 0; step < MAX_RENAMES && !findCategory(doc, current); step++) {
    const next = doc.catAlias[current];
    if (!next) break;
    current = next;
  }
  return current;
}

function makeCategory(doc: Diary, name: string): Category {
  const made: Category = { name, plan: 0, color: pickCategoryColor(doc.categories) };
  doc.categories.push(made);
  return made;
}

/**
 * Finds a category by its current or a former name, or creates it. For names that the user enters, use
 * `findOrCreateCategoryByExactName`.
 */
export function ensureCategory(doc: Diary, name: string | null | undefined): Category {
  const current = getCurrentCategoryName(doc, name || OTHER_CATEGORY);
  return findCategory(doc, current) ?? makeCategory(doc, current);
}

/**
 * Finds a category by its current name, or creates it. Used for names that the user enters. Former names of other
 * categories are ignored, because the user wants a new category.
 */
export function findOrCreateCategoryByExactName(doc: Diary, name: string): Category {
  const existing = findCategory(doc, name);
  if (existing) return existing;
  releaseDeletedName(doc, name);
  return makeCategory(doc, name);
}

/**
 * Adds categories that hold units but are missing in the diary's list of categories. Otherwise their units couldn't be
 * sold. The added categories are never marked as valued manually, so that the diary's figures stay the same.
 */
export function addMissingCategories(doc: Diary, allocation: Allocation): void {
  for (const [name, { a }] of Object.entries(allocation)) {
    const lies = Object.values(a).some((units) => units > ROUNDING_TOLERANCE);
    if (lies && !findCategory(doc, name)) makeCategory(doc, name).manual = false;
  }
}

/** The color of a category, also of one that only old reports contain. */
export function getCategoryColor(doc: Diary, name: string): string {
  const existing = findCategory(doc, name);
  if (existing) return existing.color;
  let hash = 0;
  for (let i = 0; i < name.length; i++) hash = (hash * 31 + name.charCodeAt(i)) | 0;
  return REPORT_PALETTE[Math.abs(hash) % REPORT_PALETTE.length] ?? REPORT_PALETTE[0];
}

/**
 * Returns the name of the cash fund, the category that pays for a purchase if the purchase's own category has too
 * little money.
 */
export function getCashFundName(doc: Diary): string {
  const fund = doc.categories.find((one) => one.fund);
  return fund?.name ?? (doc.assets.find((asset) => asset.id === 'USDT')?.cat || DEFAULT_CASH_FUND_NAME);
}

/** Whether the user enters the value of a category manually. */
export function isManualCategory(doc: Diary, name: string): boolean {
  return Boolean(findCategory(doc, name)?.manual);
}

export function listManualCategories(doc: Diary): string[] {
  return doc.categories.filter((one) => one.manual).map((one) => one.name);
}

/**
 * Whether the name of a category suggests that it is a trading bot's account. Words such as «Заработок» and "Robotics"
 * only contain the same letters.
 */
export function isBotCategoryName(name: unknown): boolean {
  return typeof name === 'string' && /(?<!\p{L})бот|робот(?!от)|(?:бот|bots?)(?!\p{L})/iu.test(name);
}

/** Renames a key of a record and keeps its position. If the new key exists already, `join` merges the two values. */
function renameKey<V>(
  record: Record<string, V>,
  from: string,
  to: string,
  join: (there: V, renamed: V) => V,
): Record<string, V> {
  const renamed = Object.hasOwn(record, from) ? record[from] : undefined;
  if (renamed === undefined) return record;
  const there = Object.hasOwn(record, to) ? record[to] : undefined;
  const joined = there === undefined ? renamed : join(there, renamed);
  const result = Object.create(null) as Record<string, V>;
  for (const [key, value] of Object.entries(record)) {
    if (key === from || key === to) result[to] = joined;
    else result[key] = value;
  }
  return result;
}

const addNumbers = (a: number, b: number): number => (Number(a) || 0) + (Number(b) || 0);

function sumRecords(into: Record<string, number>, added: Record<string, number>): Record<string, number> {
  const sum = Object.assign(Object.create(null) as Record<string, number>, into);
  for (const [key, value] of Object.entries(added)) sum[key] = addNumbers(sum[key] ?? 0, value);
  return sum;
}

/** Renames a category wherever the history refers to it, but not the category itself. */
function renameInHistory(doc: Diary, oldName: string, newName: string): void {
  updateDayRecords(doc.days, (day) => {
    const cats = day.cats && renameKey(day.cats, oldName, newName, addNumbers);
    return cats === day.cats ? day : { ...day, cats };
  });
  if (doc.baseline) {
    doc.baseline.alloc = renameKey(doc.baseline.alloc, oldName, newName, (there, renamed) => ({
      a: sumRecords(there.a, renamed.a),
    }));
  }
  for (const op of doc.ops) {
    for (const field of CATEGORY_FIELDS) if (op[field] === oldName) op[field] = newName;
  }
  for (const deleted of doc.formerCats ?? []) {
    if (deleted.name === oldName) deleted.name = newName;
    if (deleted.heir === oldName) deleted.heir = newName;
    deleted.manual = deleted.manual.map((name) => (name === oldName ? newName : name));
  }
}

/**
 * Frees the name of a deleted category for a new one, by renaming the deleted category in the history. Otherwise the
 * histories of the two categories would be mixed, and old valuations would include the money of the new one.
 */
function releaseDeletedName(doc: Diary, name: string): void {
  const deleted = doc.formerCats?.findLast((one) => one.name === name);
  if (!deleted) return;
  // The new name is stored in the current language, because it appears wherever the history mentions the category.
  const readable = `${T(name)} · ${T('до {d}', { d: formatDate(deleted.d, 'numfull') })}`;
  let releasedName = readable;
  for (let n = 2; findCategory(doc, releasedName) || doc.formerCats?.some((one) => one.name === releasedName); n++)
    releasedName = `${readable} (${n})`;
  renameInHistory(doc, name, releasedName);
}

/** Makes the former name of a category, and all its earlier names, refer to the new name. */
function updateAliases({ catAlias }: Diary, oldName: string, newName: string): void {
  delete catAlias[newName];
  for (const [former, name] of Object.entries(catAlias)) if (name === oldName) catAlias[former] = newName;
  catAlias[oldName] = newName;
}

/**
 * Replaces a category's name by another one in the whole history and in the aliases for former names. The list of
 * categories isn't changed.
 */
export function reassignCategoryHistory(doc: Diary, oldName: string, newName: string): void {
  renameInHistory(doc, oldName, newName);
  updateAliases(doc, oldName, newName);
}

/**
 * Renames a category wherever the diary refers to it. The former name stays as an alias for old reports. Returns false
 * if there is nothing to rename, and throws if another category has the new name. The caller must rebuild the diary
 * afterwards.
 */
export function renameCategory(doc: Diary, oldName: string, newName: string): boolean {
  const to = newName.trim();
  const renamed = findCategory(doc, oldName);
  if (!renamed || !to || to === oldName) return false;
  if (findCategory(doc, to)) throw new Error(T('Категория «{c}» уже есть', { c: to }));

  releaseDeletedName(doc, to);
  renamed.name = to;
  for (const asset of doc.assets) if (asset.cat === oldName) asset.cat = to;
  reassignCategoryHistory(doc, oldName, to);
  doc.subPlans = renameKey(doc.subPlans, oldName, to, (there, renamed) => ({ ...there, ...renamed }));
  const { settings } = doc;
  if (Array.isArray(settings.catsShown)) {
    settings.catsShown = settings.catsShown.map((key) => (key === `c:${oldName}` ? `c:${to}` : key));
  }
  if (settings.kpiCat === oldName) settings.kpiCat = to;
  return true;
}
