/** Merges the documents of one portfolio from two devices. */
import { recordOrEmpty } from '../../foundation/type-guards';
import { createDayMergeRule } from './merge-closed-days';
import { type UnknownRecord } from './backup-data';
import { dropDuplicateDeletions, restoreUsedCategories } from './deleted-categories';
import { keepStakesEnded } from './ended-stakes';
import { VOLATILE_DOCUMENT_FIELDS } from './fingerprint';
import { mergeAlertHistory, pickLaterFiring, momentOf } from './alert-history';
import { applyCategoryRenames, restoreReferencedAssets } from './references';
import { unifyCategoryNames } from './renamed-categories';
import {
  takeChangedSide,
  field,
  pickMoreDetailed,
  holding,
  createListMerger,
  mergeListsById,
  mergeKeys,
  mine,
  mergeNested,
  allowDeletion,
  preferUserChanges,
  type MergeRule,
  mergeAsWhole,
} from './merge-rules';
import { mergeSettings } from './settings';
import {
  extractUserAlertData,
  extractUserAssetData,
  extractLinkIdentity,
  extractUserOpData,
  extractUserStakeData,
} from './user-data';

const idOf = field('id');
const dayOf = field('d');

function byDay(a: unknown, b: unknown): number {
  const [one, other] = [dayOf(a) ?? '', dayOf(b) ?? ''];
  return Number(one > other) - Number(one < other);
}

function sorted(list: ReturnType<typeof createListMerger>, order: (a: unknown, b: unknown) => number): MergeRule {
  return (base, local, remote) => list(base, local, remote).toSorted(order);
}

/** The same category name can be used and deleted several times. */
const deletionKey = (gone: unknown): string => `${momentOf(gone)}:${String(recordOrEmpty(gone)['name'])}`;

const usual = allowDeletion(mergeNested(2));
/** Merges a category field by field, so its target share may come from one side and its colour from the other. */
const byField = mergeNested(1);

/** The correction of a linked account's day grows with each reading, so the later one includes the earlier one. */
function laterRead(one: unknown, other: unknown): unknown {
  const [a, b] = [recordOrEmpty(one), recordOrEmpty(other)];
  const later = a['type'] === 'adjust' ? momentOf(a) - momentOf(b) : 0;
  return later ? (later > 0 ? one : other) : pickMoreDetailed(one, other);
}

/** Two readings of the same linked account aren't edits by the user, so the later or more detailed one wins. */
const asRead: MergeRule = (_, local, remote) =>
  recordOrEmpty(local)['api'] && recordOrEmpty(remote)['api'] ? laterRead(local, remote) : local;
const opsOfAccount = allowDeletion(createListMerger(idOf, preferUserChanges(extractUserOpData, asRead, laterRead)));

const OF_BOTH: Readonly<Record<string, MergeRule>> = {
  settings: mergeSettings,
  ops: mergeListsById,
  alerts: createListMerger(idOf, preferUserChanges(extractUserAlertData, undefined, pickLaterFiring)),
  assets: createListMerger(idOf, preferUserChanges(extractUserAssetData, asRead)),
  stakes: createListMerger(idOf, preferUserChanges(extractUserStakeData)),
  categories: createListMerger(field('name'), {
    both: (base = { plan: 0 }, local, remote) => byField(base, local, remote),
  }),
  formerCats: sorted(createListMerger(deletionKey), (a, b) => byDay(a, b) || momentOf(a) - momentOf(b)),
  alertLog: mergeAlertHistory,
  // The baseline's day, units and categories belong together.
  baseline: mergeAsWhole,
  inflowEdits: holding('extra', mergeListsById, mergeNested(1)),
};

const RULES = new Map<string, MergeRule>([
  ...Object.entries(OF_BOTH).map(([key, rule]) => [key, allowDeletion(rule)] as const),
  ...VOLATILE_DOCUMENT_FIELDS.map((key) => [key, mine] as const),
  // If the user has unlinked the account on one device, the portfolio stays unlinked, even if another device has read
  // the account since.
  ['api', allowDeletion(mergeNested(2), preferUserChanges(extractLinkIdentity).untouched)],
]);

export function mergeDocuments(
  agreedDocument: unknown,
  localDocument: UnknownRecord,
  remoteDocument: UnknownRecord,
): UnknownRecord {
  const [base, local, remote] = unifyCategoryNames([recordOrEmpty(agreedDocument), localDocument, remoteDocument]);
  const isLinked = local['api'] && remote['api'];
  const days = allowDeletion(
    sorted(createListMerger(dayOf, { both: takeChangedSide(createDayMergeRule(local, remote)) }), byDay),
  );
  const ruleOf = (key: string): MergeRule => {
    if (key === 'days') return days;
    return key === 'ops' && isLinked ? opsOfAccount : (RULES.get(key) ?? usual);
  };
  const merged = mergeKeys(base, local, remote, ruleOf);
  const withEnds = keepStakesEnded(dropDuplicateDeletions(merged, base, local, remote), base, local, remote);
  const withAssets = restoreReferencedAssets(withEnds, local, remote);
  return applyCategoryRenames(restoreUsedCategories(withAssets, local, remote));
}
