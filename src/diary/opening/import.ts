/** Merges imported monthly reports into a diary: their days, assets, target shares and notes. */
import { T } from '../../foundation/i18n';
import { createStartingHoldings } from '../ledger/baseline';
import { createAmounts } from '../document/computed-diary';
import { getCurrentCategoryName, ensureCategory, getCashFundName } from '../document/categories';
import { getExchangeRateSettings } from '../document/currencies';
import { isImportedDay } from '../days/day-views';
import type { Amounts, Asset, StoredPrices, Day, DayRecord, Diary, EpochMilliseconds, Operation } from '../types';
import { round, createUniqueId } from '../../foundation/helpers';
import { getStartOfDay } from '../../foundation/time/days';

/** One day's figures from a monthly report, before they are stored in the diary. */
export type ReportDay = Pick<
  DayRecord,
  'd' | 'usd' | 'pnl' | 'rub' | 'btc' | 'fx' | 'fxBuy' | 'btcPx' | 'cats' | 'assets'
>;

/** The content of imported monthly reports. A history that is delivered with the app has the same structure. */
export interface ImportResult {
  /** The reported days, the earliest first. */
  days: ReportDay[];
  assets: Pick<Asset, 'id' | 'ticker' | 'name' | 'sym' | 'cat' | 'color' | 'kind'>[];
  plan?: Amounts | null;
  subPlans?: Record<string, Amounts> | null;
  notes?: { d: Day; text: string }[] | null;
  report?: { file: string; summary?: boolean; [key: string]: unknown }[] | null;
}

/**
 * The app's first version stored some categories as assets with the id "M:" and the category's name. Returns that name,
 * or null for an ordinary asset.
 */
function getPseudoAssetCategory(id: string | null | undefined): string | null {
  return id?.startsWith('M:') ? id.slice(2) : null;
}

/** Replaces former names of categories by their current ones. Values that get the same name are added up. */
function withCurrentNames(doc: Diary, result: ImportResult): ImportResult {
  if (Object.keys(doc.catAlias).length === 0) return result;
  const addedUp = (values: Amounts): Amounts => {
    const sums = createAmounts();
    for (const [cat, value] of Object.entries(values)) {
      const name = getCurrentCategoryName(doc, cat);
      sums[name] = (sums[name] ?? 0) + value;
    }
    return sums;
  };
  return {
    ...result,
    days: result.days.map((day) => (day.cats ? { ...day, cats: addedUp(day.cats) } : day)),
    assets: result.assets.map((asset) => ({ ...asset, cat: getCurrentCategoryName(doc, asset.cat) })),
    plan: result.plan && addedUp(result.plan),
    subPlans:
      result.subPlans &&
      Object.fromEntries(
        Object.entries(result.subPlans).map(([cat, plan]) => [getCurrentCategoryName(doc, cat), plan]),
      ),
  };
}

function importAssets(doc: Diary, result: ImportResult, now: EpochMilliseconds): void {
  doc.assets = doc.assets.filter(({ id }) => getPseudoAssetCategory(id) === null);
  for (const { id, ticker, name, sym, cat, color, kind } of result.assets) {
    if (getPseudoAssetCategory(id) !== null) continue;
    const home = ensureCategory(doc, cat).name;
    const known = doc.assets.find((asset) => asset.id === id);
    if (known) {
      known.kind = kind;
      known.sym ||= sym;
    } else {
      doc.assets.push({ id, ticker, name, sym, cat: home, color, kind, createdAt: now, archived: false });
    }
  }
}

function importPlan(doc: Diary, { plan, subPlans }: ImportResult, isNewDiary: boolean): void {
  if (plan) {
    for (const [cat, share] of Object.entries(plan)) ensureCategory(doc, cat).plan = share;
    const planned = new Set(Object.keys(plan).map((cat) => ensureCategory(doc, cat)));
    if (isNewDiary) for (const category of doc.categories) if (!planned.has(category)) category.plan = 0;
  }
  if (subPlans) doc.subPlans = Object.assign(Object.create(null), doc.subPlans, subPlans);
}

function createReportRecord({ d, usd, pnl, rub, btc, fx, fxBuy, btcPx, cats, assets }: ReportDay): DayRecord {
  const closes: StoredPrices = Object.create(null);
  for (const [id, { q, p }] of Object.entries(assets ?? {}))
    if (getPseudoAssetCategory(id) === null) closes[id] = { q, p };
  const totals = { usd, pnl, rub, btc, fx, fxBuy, btcPx };
  return { d, src: 'excel', ...totals, ...(cats && { cats }), ...(assets && { assets: closes }) };
}

/**
 * The app's first version stored some categories as assets. This function converts an operation on such an asset to one
 * on the category itself, or to a note if categories have no such operation.
 */
function convertPseudoAsset(doc: Diary, op: Operation): void {
  const cat = getPseudoAssetCategory(op.asset);
  if (cat !== null) {
    delete op.asset;
    if (op.type === 'valuation') op.cat = cat;
    else
      Object.assign(op, {
        type: 'note',
        note: [op.note, T('операция с «{c}» из версии 1.0', { c: cat })].filter(Boolean).join(' · '),
      });
  }
  const toCat = getPseudoAssetCategory(op.toAsset);
  if (toCat === null || op.type !== 'transfer') return;
  Object.assign(op, { type: 'realloc', fromCat: getCashFundName(doc), toCat, value: Number(op.qty) || 0 });
  delete op.toAsset;
  // Cash is moved by its value, because the cash fund may hold another stablecoin than the one named.
  if (op.asset === 'USDT' || doc.assets.find((asset) => asset.id === op.asset)?.kind === 'cash') {
    delete op.asset;
    delete op.qty;
  }
}

function importNotes(doc: Diary, { notes }: ImportResult): void {
  for (const { d, text } of notes ?? []) {
    if (doc.ops.some((op) => op.type === 'note' && op.d === d && op.note === text)) continue;
    doc.ops.push({ id: createUniqueId(), d, t: getStartOfDay(d), type: 'note', note: text, imported: true });
  }
}

/** Whether the user has set the manual ruble rate. False if the rate is missing or comes from an imported report. */
function hasManualRubleRate({ settings, days }: Diary): boolean {
  const { manual, src } = getExchangeRateSettings(settings, 'RUB');
  return (
    manual !== null &&
    (src === 'manual' || !days.some((day) => isImportedDay(day) && getRoundedRubleRate(day) === manual))
  );
}

function getRoundedRubleRate({ fx }: Pick<DayRecord, 'fx'>): number | null {
  return fx ? round(fx, 2) : null;
}

/** Merges imported reports into a diary. The caller must rebuild and save the diary afterwards. */
export function mergeImportedReports(doc: Diary, importResult: ImportResult, now: EpochMilliseconds): void {
  // A day without a total contains no information.
  const result = withCurrentNames(doc, { ...importResult, days: importResult.days.filter((day) => day.usd != null) });
  const isNewDiary = doc.days.length === 0;
  const ownRate = hasManualRubleRate(doc);
  importAssets(doc, result, now);

  const reportsByDay = new Map(result.days.map((day) => [day.d, createReportRecord(day)]));
  const earlier = doc.days.filter((day) => isImportedDay(day) && !reportsByDay.has(day.d));
  const lastEarlier = earlier.reduce((last, { d }) => (d > last ? d : last), '');
  const lastImported = result.days.at(-1);
  const newest = !lastImported || lastEarlier <= lastImported.d;
  if (newest) importPlan(doc, result, isNewDiary);

  const reports = [...earlier, ...reportsByDay.values()].toSorted((a, b) => (a.d < b.d ? -1 : 1));
  const lastReport = reports.at(-1)?.d ?? '';
  doc.days = [...reports, ...doc.days.filter((day) => !isImportedDay(day) && day.d > lastReport)];
  const counted = reports.findLast((day) => day.assets);
  if (counted) doc.baseline = createStartingHoldings(doc, counted);

  for (const op of doc.ops) convertPseudoAsset(doc, op);
  importNotes(doc, result);
  const rate = newest && !ownRate && lastImported && getRoundedRubleRate(lastImported);
  if (rate) doc.settings.fxManual = rate;

  const files = (result.report ?? []).filter(({ summary }) => !summary).map(({ file }) => file);
  doc.importInfo = {
    at: now,
    files: [...new Set([...(doc.importInfo?.files ?? []), ...files])],
    from: reports[0]?.d ?? null,
    to: reports.at(-1)?.d ?? null,
    days: reports.length,
  };
  doc.live = null;
  delete doc.needsReimport;
}
