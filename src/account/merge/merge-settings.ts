/**
 * Merges the settings of this device's diary with those of the account's copy. Some settings, such as chart drawings
 * and the watchlist, have merge rules of their own.
 */
import { mergeExchangerQuotes } from '../../diary/rates/exchanger-history';
import { CURRENT_RATE_SETTINGS } from '../../diary/registry/data-ownership';
import type { Settings } from '../../diary/settings';
import type { ExchangerQuotesByDay } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';
import { type UnknownRecord } from './backup-data';
import {
  createListMergeRule,
  createRulePreferringChangedVersion,
  createItemKeyGetter,
  createRuleForRecordWithList,
  createListMerger,
  mergeListsById,
  mergeRecordFields,
  preferLocal,
  createDeepMergeRule,
  addDeletionHandlingToMergeRule,
  createRulePreferringUserChanges,
  type MergeRule,
} from './merge-rules';
import { extractUserEnteredDrawingFields, getDemoAccountLastUseTime } from './user-data';

/**
 * Merges the changes that both sides made in the demo account. If that isn't possible, for example after a reset, the
 * side that used the account last wins as a whole, because cash, positions and orders must match.
 */
const mergeDemoAccounts: MergeRule = (base, local, remote) => {
  const [last, other] =
    getDemoAccountLastUseTime(remote) > getDemoAccountLastUseTime(local) ? [remote, local] : [local, remote];
  return QZ.paper?.joined(base, last, other) ?? last;
};
const demoAccountRule = createRulePreferringUserChanges(getDemoAccountLastUseTime, mergeDemoAccounts).both;

const mergeDrawings = createListMerger(
  createItemKeyGetter('id'),
  createRulePreferringUserChanges(extractUserEnteredDrawingFields),
);

/**
 * Merges the drawings on one instrument's chart. Returns undefined instead of an empty list, because an instrument
 * without drawings has no entry.
 */
const instrumentDrawingsRule = createRulePreferringChangedVersion((base, local, remote) => {
  const drawings = mergeDrawings(base, local, remote);
  return drawings.length > 0 ? drawings : undefined;
});
const drawingsRule = createRulePreferringChangedVersion((base, local, remote) =>
  mergeRecordFields(base, local, remote, () => instrumentDrawingsRule),
);

const watchlistRule = createRuleForRecordWithList(
  'groups',
  createListMerger(createItemKeyGetter('id'), { both: createRuleForRecordWithList('items', mergeListsById) }),
);

/**
 * Merges the instruments in the list of quotes. The data source and the symbol identify an instrument, because the list
 * can contain the same one from several sources.
 */
const quotesRule = createListMergeRule(
  (quote) => `${String(recordOrEmpty(quote)['src'])}:${String(recordOrEmpty(quote)['sym'])}`,
);

const SETTING_RULES: ReadonlyMap<string, MergeRule> = new Map<keyof Settings, MergeRule>([
  ['server', preferLocal],
  ...CURRENT_RATE_SETTINGS.map((key) => [key, preferLocal] as const),
  // Quotes of the same day are merged so that both devices get the same result; the account's copy wins.
  [
    'heard',
    (_, local, remote) =>
      mergeExchangerQuotes(recordOrEmpty(remote) as ExchangerQuotesByDay, recordOrEmpty(local) as ExchangerQuotesByDay),
  ],
  ['paper', addDeletionHandlingToMergeRule(demoAccountRule)],
  ['chartDraw', addDeletionHandlingToMergeRule(drawingsRule)],
  ['watchlist', addDeletionHandlingToMergeRule(watchlistRule)],
  ['quotes', addDeletionHandlingToMergeRule(quotesRule)],
]);
const defaultRule = addDeletionHandlingToMergeRule(createDeepMergeRule(2));

export function mergeSettings(base: unknown, local: unknown, remote: unknown): UnknownRecord {
  // A last common copy without a demo account gets an empty one, because each device may have created a demo account
  // since.
  const agreed = isRecord(base) ? { paper: {}, ...base } : base;
  return mergeRecordFields(agreed, local, remote, (key) => SETTING_RULES.get(key) ?? defaultRule);
}
