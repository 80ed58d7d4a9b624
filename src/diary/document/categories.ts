import { T } from '../../foundation/i18n';
import { fmtDate } from '../../foundation/time/date-text';
import type { Allocation, Category, Diary } from '../types';
import { updateDayRecords } from './update-day-records';
import { CATEGORY_FIELDS } from './operation-fields';

/** The default name of the cash fund. */
export const FUND = 'Валютный фонд';
/** Where an asset without a category goes. */
const OTHER = 'Прочее';
const MOST_RENAMES = 10;
/** What sums of fractions leave behind is nothing that lies there. */
const CRUMBS = 1e-9;

export const BITCOIN_ORANGE = '#F7931A';

export const PALETTE = [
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

/** For categories that only old reports know. */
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

export function getPaletteColor(place: number): string {
  return PALETTE[place % PALETTE.length] ?? PALETTE[0];
}

/** Of one that joins these: two of one colour can't be told apart in the ring. */
export function pickCategoryColor(others: readonly Pick<Category, 'color'>[]): string {
  const free = PALETTE.map((_, step) => getPaletteColor(others.length + step));
  return free.find((one) => others.every(({ color }) => color !== one)) ?? getPaletteColor(others.length);
}

export function fundCat(): Category {
  return { name: FUND, plan: 0, color: '#26A17B', fund: true };
}

export function category(doc: Diary, name: string | null | undefined): Category | null {
  return doc.categories.find((one) => one.name === name) ?? null;
}

/** The current name of a category that may have been renamed. */
export function catAlias(doc: Diary, name: string): string {
  let current = name;
  for (let step = 0; step < MOST_RENAMES && !category(doc, current); step++) {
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

/** For old reports, the account of a link and the defaults of assets: they may say a former name. */
export function ensureCategory(doc: Diary, name: string | null | undefined): Category {
  const current = catAlias(doc, name || OTHER);
  return category(doc, current) ?? makeCategory(doc, current);
}

/** For a person's word, which means the category that is called so now, or a new one: never one that was called so once. */
export function findOrCreateCategory(doc: Diary, name: string): Category {
  const known = category(doc, name);
  if (known) return known;
  freeName(doc, name);
  return makeCategory(doc, name);
}

/**
 * Units in a category that no list has can't be sold. Earlier versions left some so, and a page that still runs one may.
 * It isn't valued by hand, whatever its name: the figures stay as they were without it.
 */
export function addMissingCategories(doc: Diary, held: Allocation): void {
  for (const [name, { a }] of Object.entries(held)) {
    const lies = Object.values(a).some((units) => units > CRUMBS);
    if (lies && !category(doc, name)) makeCategory(doc, name).manual = false;
  }
}

export function catColor(doc: Diary, name: string): string {
  const known = category(doc, name);
  if (known) return known.color;
  let hash = 0;
  for (let i = 0; i < name.length; i++) hash = (hash * 31 + name.charCodeAt(i)) | 0;
  return REPORT_PALETTE[Math.abs(hash) % REPORT_PALETTE.length] ?? REPORT_PALETTE[0];
}

/** The category that pays for purchases. */
export function fundName(doc: Diary): string {
  const fund = doc.categories.find((one) => one.fund);
  return fund?.name ?? (doc.assets.find((asset) => asset.id === 'USDT')?.cat || FUND);
}

export function isManualCat(doc: Diary, name: string): boolean {
  return Boolean(category(doc, name)?.manual);
}

export function manualCats(doc: Diary): string[] {
  return doc.categories.filter((one) => one.manual).map((one) => one.name);
}

/** A trading bot's account, told by its name. */
export function isBotName(name: unknown): boolean {
  return typeof name === 'string' && /бот|bot/i.test(name);
}

/** Gives a record's entry another key in its place; an entry that stands under that key already joins it. */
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

const add = (a: number, b: number): number => (Number(a) || 0) + (Number(b) || 0);

function addUp(into: Record<string, number>, added: Record<string, number>): Record<string, number> {
  const sum = Object.assign(Object.create(null) as Record<string, number>, into);
  for (const [key, value] of Object.entries(added)) sum[key] = add(sum[key] ?? 0, value);
  return sum;
}

/** In all that names it but the category itself. */
function renameInHistory(doc: Diary, from: string, to: string): void {
  updateDayRecords(doc.days, (day) => {
    const cats = day.cats && renameKey(day.cats, from, to, add);
    return cats === day.cats ? day : { ...day, cats };
  });
  if (doc.baseline) {
    doc.baseline.alloc = renameKey(doc.baseline.alloc, from, to, (there, renamed) => ({
      a: addUp(there.a, renamed.a),
    }));
  }
  for (const op of doc.ops) {
    for (const field of CATEGORY_FIELDS) if (op[field] === from) op[field] = to;
  }
  for (const gone of doc.formerCats ?? []) {
    if (gone.name === from) gone.name = to;
    if (gone.heir === from) gone.heir = to;
    gone.manual = gone.manual.map((name) => (name === from ? to : name));
  }
}

/** A deleted category gives up its name and keeps its past: joined with another's, old valuations would count other money. */
function freeName(doc: Diary, name: string): void {
  const gone = doc.formerCats?.findLast((one) => one.name === name);
  if (!gone) return;
  // As a note, it is written in the language of this moment: it stands wherever the past is told.
  const readable = `${T(name)} · ${T('до {d}', { d: fmtDate(gone.d, 'numfull') })}`;
  let aside = readable;
  for (let n = 2; category(doc, aside) || doc.formerCats?.some((one) => one.name === aside); n++)
    aside = `${readable} (${n})`;
  renameInHistory(doc, name, aside);
}

/** Whoever still says `from`, or a name before it, means `to`. */
function followName({ catAlias }: Diary, from: string, to: string): void {
  delete catAlias[to];
  for (const [former, name] of Object.entries(catAlias)) if (name === from) catAlias[former] = to;
  catAlias[from] = to;
}

/** Of a category that is in no list: all that was ever told of it is told of another one. */
export function reassignCategoryHistory(doc: Diary, from: string, to: string): void {
  renameInHistory(doc, from, to);
  followName(doc, from, to);
}

/**
 * Renames a category wherever the diary names it; the former name stays as an alias for old reports.
 * The rebuild is the caller's.
 */
export function renameCategory(doc: Diary, from: string, wanted: string): boolean {
  const to = wanted.trim();
  const renamed = category(doc, from);
  if (!renamed || !to || to === from) return false;
  if (category(doc, to)) throw new Error(T('Категория «{c}» уже есть', { c: to }));

  freeName(doc, to);
  renamed.name = to;
  for (const asset of doc.assets) if (asset.cat === from) asset.cat = to;
  reassignCategoryHistory(doc, from, to);
  doc.subPlans = renameKey(doc.subPlans, from, to, (there, renamed) => ({ ...there, ...renamed }));
  const { settings } = doc;
  if (Array.isArray(settings.catsShown)) {
    settings.catsShown = settings.catsShown.map((key) => (key === `c:${from}` ? `c:${to}` : key));
  }
  if (settings.kpiCat === from) settings.kpiCat = to;
  return true;
}
