/** Upgrades diaries that were stored by earlier versions of the app, and repairs damaged ones. */
import { convertAccountCorrectionsToUnitChanges } from '../ledger/convert-account-corrections';
import { createStartingHoldings } from '../ledger/baseline';
import { createCashFundCategory, DEFAULT_CASH_FUND_NAME, isBotCategoryName } from '../document/categories';
import { isValidCurrencyCode } from '../document/currencies';
import { DIARY_SCHEMA_VERSION } from '../document/document';
import { formatTimeOfDay, getMomentAtTimeOfDay } from '../document/moments';
import { copyWithoutPrototype, isUndatedBaseline, repairDocumentShape } from './document-shape';
import type { Settings } from '../settings';
import type { Amounts, Category, Day, Diary, EpochMilliseconds, Operation } from '../types';
import { isRecord } from '../../foundation/type-guards';
import { getStartOfDay, formatIsoDay } from '../../foundation/time/days';
import { createUniqueId } from '../../foundation/helpers';

/**
 * The milliseconds from the start of a minute to its end. An operation with a typed time counts as made at the end of
 * that minute.
 */
const REST_OF_MINUTE = 59_999;
const MANUALLY_VALUED_CATEGORIES = new Set(['Трейдинг', 'Торговый бот']);

function markCategories(doc: Diary): void {
  if (doc.categories.length === 0) doc.categories = [createCashFundCategory()];
  const hasFund = doc.categories.some(({ fund }) => fund);
  for (const category of doc.categories) {
    if (category.name === DEFAULT_CASH_FUND_NAME && !hasFund) category.fund ??= true;
    if (MANUALLY_VALUED_CATEGORIES.has(category.name)) category.manual ??= true;
  }
}

function refreshSettings(settings: Settings): void {
  if (!settings.fxBestOffered) {
    settings.fxBestOffered = true;
    if (settings.fxMode !== 'cbr') settings.fxMode = 'bestchange';
    if (!settings.periodAnalytics || settings.periodAnalytics === '1M' || settings.periodAnalytics === '3M') {
      settings.periodAnalytics = 'YTD';
    }
  }
  if (!settings.quotes115) {
    settings.quotes115 = true;
    settings.quotes = null;
  }
  if (!settings.skin) {
    settings.skin = 'standard';
    settings.upColor = 'blue';
  }
}

function tidyCurrencies(settings: Settings): void {
  const wanted = settings.curList.length > 0 ? settings.curList : ['USD', 'RUB', 'BTC'];
  const codes = new Set(wanted.filter(isValidCurrencyCode));
  if (codes.size === 0) codes.add('USD');
  if (settings.displayCur) codes.add(settings.displayCur);
  settings.curList = [...codes];
  settings.fiats['RUB'] ??= { bank: 42, bankName: 'Сбербанк' };
}

/** Migrations that run once for each document. A flag in the document's settings records that a migration has run. */
const ONE_TIME_MIGRATIONS: readonly [flag: 'm180time' | 'm180bot' | 'm181t', mend: (op: Operation) => void][] = [
  [
    'm180time',
    (op) => {
      if (!op.time && !op.imported && !op.auto && op.t && formatIsoDay(new Date(op.t)) === op.d)
        op.time = formatTimeOfDay(op.t);
    },
  ],
  [
    'm180bot',
    (op) => {
      if (op.type !== 'compose' || op.auto || (op.source ?? 'fund') !== 'fund' || !isBotCategoryName(op.cat)) return;
      op.source = 'income';
      op.m180 = 'fund';
    },
  ],
  [
    'm181t',
    (op) => {
      if (op.time && op.t === getMomentAtTimeOfDay(op.d, op.time)) op.t += REST_OF_MINUTE;
    },
  ],
];

/**
 * The settings that record which one-time migrations have run. Each portfolio has its own, while most other settings
 * are the same in all portfolios.
 */
export const MIGRATION_FLAGS: readonly string[] = ONE_TIME_MIGRATIONS.map(([flag]) => flag);

/** The composition of a category as schema version 2 stored it. */
interface OldComposition {
  d: Day;
  t?: EpochMilliseconds;
  parts?: { asset?: string; q?: number }[];
  ref?: Amounts;
}

function createCompositionOperations(category: Category & { partsHist?: OldComposition[] }): Operation[] {
  const history = Array.isArray(category.partsHist) ? category.partsHist : [];
  delete category.partsHist;
  return history
    .filter(({ parts }) => parts && parts.length > 0)
    .map(({ d, t, parts = [], ref }): Operation => {
      const units = copyWithoutPrototype<number>({});
      for (const { asset, q } of parts) if (asset && Number(q)) units[asset] = (units[asset] ?? 0) + Number(q);
      return {
        id: createUniqueId(),
        d,
        t: t || getStartOfDay(d),
        type: 'compose',
        cat: category.name,
        parts: units,
        keepValue: true,
        prices: ref ?? {},
        source: 'fund',
        auto: true,
      };
    });
}

/** Sets the baseline to the holdings of the last imported report that contains quantities. */
function setBaselineFromReports(doc: Diary): void {
  const report = doc.days.findLast((day) => day.src === 'excel' && day.assets);
  if (report) doc.baseline = createStartingHoldings(doc, report);
}

function upgradeTo3(doc: Diary): void {
  doc.ops.push(...doc.categories.flatMap(createCompositionOperations));
  setBaselineFromReports(doc);
}

/**
 * A portfolio whose account data is missing, perhaps because its file was damaged, becomes an ordinary one. Otherwise
 * it would follow no account and still refuse all entries.
 */
function unlinkMissingAccount(doc: Diary): void {
  if (doc.settings.pfKind !== 'api' || isRecord(doc.api)) return;
  delete doc.settings.pfKind;
  delete doc.api;
}

/**
 * Upgrades and repairs a stored document in place. Damaged entries are removed, and unknown fields stay. Every step can
 * safely run again.
 */
export function migrateDiary(doc: Diary): void {
  const filled = [doc.assets, doc.days, doc.ops].some((list) => Array.isArray(list) && list.length > 0);
  if (isRecord(doc.settings)) doc.settings.setup ??= filled ? 'done' : 'new';
  const undated = isUndatedBaseline(doc.baseline);
  repairDocumentShape(doc);
  // Days from change notes are at the end of the list. Price lookups need the days in order, also in members of a
  // combined portfolio, which aren't opened themselves.
  doc.days.sort((a, b) => (a.d < b.d ? -1 : a.d > b.d ? 1 : 0));
  unlinkMissingAccount(doc);
  const { settings } = doc;
  markCategories(doc);
  refreshSettings(settings);
  tidyCurrencies(settings);
  for (const [flag, mend] of ONE_TIME_MIGRATIONS) {
    if (settings[flag]) continue;
    settings[flag] = true;
    doc.ops.forEach(mend);
  }

  const version = doc.schema || 1;
  if (version < 2) doc.needsReimport = true;
  if (version === 2) upgradeTo3(doc);
  else if (undated) setBaselineFromReports(doc);
  doc.schema = DIARY_SCHEMA_VERSION;
  // A diary without a linked account may still contain corrections by that account, because another device may have
  // continued to read the account after this one had unlinked it.
  if (!doc.api && !doc.sum) doc.ops = convertAccountCorrectionsToUnitChanges(doc, ({ qty }) => qty);
}
