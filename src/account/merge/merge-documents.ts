/** Merges the documents of one portfolio from two devices. */
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { createClosedDayMergeRule } from './merge-closed-days';
import { type UnknownRecord } from './backup-data';
import { undoDuplicateCategoryDeletions, restoreDeletedCategoriesInUse } from './deleted-categories';
import { restoreStakeEndsLostInMerge } from './ended-stakes';
import { VOLATILE_DOCUMENT_FIELDS } from './fingerprint';
import { mergeAlertHistory, pickLaterFiredAlert, getTimestamp } from './alert-history';
import { replaceFormerCategoryNames, restoreReferencedAssets } from './restore-references';
import { applyCategoryRenamesToAllVersions } from './renamed-categories';
import {
  createRulePreferringChangedVersion,
  createItemKeyGetter,
  pickLongerVersion,
  createRuleForRecordWithList,
  createListMerger,
  mergeListsById,
  mergeRecordFields,
  preferLocal,
  createDeepMergeRule,
  addDeletionHandlingToMergeRule,
  createRulePreferringUserChanges,
  type MergeRule,
  mergeAsWhole,
} from './merge-rules';
import { mergeSettings } from './merge-settings';
import {
  extractUserEnteredAlertFields,
  extractUserEnteredAssetFields,
  extractLinkedAccountIdentity,
  extractUserEnteredOperationFields,
  extractUserEnteredStakeFields,
} from './user-data';

const getId = createItemKeyGetter('id');
const getDay = createItemKeyGetter('d');

function compareDays(a: unknown, b: unknown): number {
  const [one, other] = [getDay(a) ?? '', getDay(b) ?? ''];
  return Number(one > other) - Number(one < other);
}

function createSortedListRule(
  list: ReturnType<typeof createListMerger>,
  order: (a: unknown, b: unknown) => number,
): MergeRule {
  return (base, local, remote) => list(base, local, remote).toSorted(order);
}

/** Identifies a deletion by its time and name, because the same category name can be used and deleted several times. */
const getDeletionKey = (gone: unknown): string => `${getTimestamp(gone)}:${String(recordOrEmpty(gone)['name'])}`;

const defaultRule = addDeletionHandlingToMergeRule(createDeepMergeRule(2));
/** Merges a category field by field, so its planned weight may come from one side and its colour from the other. */
const mergeFields = createDeepMergeRule(1);

/**
 * Chooses between two versions of an operation or asset that was read from a linked account. Of two corrections
 * ("adjust") the later one wins, because the correction of a day grows with each reading and includes the earlier one.
 * Otherwise the longer version wins, because it has more details.
 */
function pickLaterReading(one: unknown, other: unknown): unknown {
  const [a, b] = [recordOrEmpty(one), recordOrEmpty(other)];
  const later = a['type'] === 'adjust' ? getTimestamp(a) - getTimestamp(b) : 0;
  return later ? (later > 0 ? one : other) : pickLongerVersion(one, other);
}

/**
 * Merges two versions of an operation or asset that both sides have added or changed. If both were read from a linked
 * account, the later or more detailed one wins. Otherwise this device's version wins.
 */
const mergeReadings: MergeRule = (_, local, remote) =>
  recordOrEmpty(local)['api'] && recordOrEmpty(remote)['api'] ? pickLaterReading(local, remote) : local;
const mergeLinkedAccountOps = addDeletionHandlingToMergeRule(
  createListMerger(
    getId,
    createRulePreferringUserChanges(extractUserEnteredOperationFields, mergeReadings, pickLaterReading),
  ),
);

const TWO_SIDED_RULES: Readonly<Record<string, MergeRule>> = {
  settings: mergeSettings,
  ops: mergeListsById,
  alerts: createListMerger(
    getId,
    createRulePreferringUserChanges(extractUserEnteredAlertFields, undefined, pickLaterFiredAlert),
  ),
  assets: createListMerger(getId, createRulePreferringUserChanges(extractUserEnteredAssetFields, mergeReadings)),
  stakes: createListMerger(getId, createRulePreferringUserChanges(extractUserEnteredStakeFields)),
  categories: createListMerger(createItemKeyGetter('name'), {
    both: (base = { plan: 0 }, local, remote) => mergeFields(base, local, remote),
  }),
  formerCats: createSortedListRule(
    createListMerger(getDeletionKey),
    (a, b) => compareDays(a, b) || getTimestamp(a) - getTimestamp(b),
  ),
  alertLog: mergeAlertHistory,
  // The baseline's day, units and categories belong together, so they aren't merged one by one.
  baseline: mergeAsWhole,
  inflowEdits: createRuleForRecordWithList('extra', mergeListsById, createDeepMergeRule(1)),
};

const FIELD_RULES = new Map<string, MergeRule>([
  ...Object.entries(TWO_SIDED_RULES).map(([key, rule]) => [key, addDeletionHandlingToMergeRule(rule)] as const),
  ...VOLATILE_DOCUMENT_FIELDS.map((key) => [key, preferLocal] as const),
  // If the user has unlinked the account on one device, the portfolio stays unlinked, even if another device has read
  // the account since.
  [
    'api',
    addDeletionHandlingToMergeRule(
      createDeepMergeRule(2),
      createRulePreferringUserChanges(extractLinkedAccountIdentity).untouched,
    ),
  ],
]);

/**
 * Merges two versions of a portfolio's document. `memberAssets` are the assets that a combined portfolio has from its
 * members, because its own document is stored without them.
 */
export function mergeDiaryDocuments(
  baseDocument: unknown,
  localDocument: UnknownRecord,
  remoteDocument: UnknownRecord,
  memberAssets: readonly unknown[] = [],
): UnknownRecord {
  const [base, local, remote] = applyCategoryRenamesToAllVersions([
    recordOrEmpty(baseDocument),
    localDocument,
    remoteDocument,
  ]);
  const isLinked = local['api'] && remote['api'];
  const assets = [...memberAssets, ...arrayOrEmpty(local['assets']), ...arrayOrEmpty(remote['assets'])];
  const days = addDeletionHandlingToMergeRule(
    createSortedListRule(
      createListMerger(getDay, { both: createRulePreferringChangedVersion(createClosedDayMergeRule(assets)) }),
      compareDays,
    ),
  );
  const ruleOf = (key: string): MergeRule => {
    if (key === 'days') return days;
    return key === 'ops' && isLinked ? mergeLinkedAccountOps : (FIELD_RULES.get(key) ?? defaultRule);
  };
  const merged = mergeRecordFields(base, local, remote, ruleOf);
  const withEnds = restoreStakeEndsLostInMerge(
    undoDuplicateCategoryDeletions(merged, base, local, remote),
    base,
    local,
    remote,
  );
  const withAssets = restoreReferencedAssets(withEnds, local, remote);
  return replaceFormerCategoryNames(restoreDeletedCategoriesInUse(withAssets, local, remote));
}
