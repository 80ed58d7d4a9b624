/** The merge of one portfolio's document. */
import { recordOr } from '../../foundation/untrusted';
import { bestDay } from './closed-days';
import { type Loose } from './copy';
import { deletedOnce, withUsedCategories } from './deleted-categories';
import { withKeptEnds } from './ended-stakes';
import { STAMPS } from './fingerprint';
import { firings, laterFired, momentOf } from './firings';
import { underNewNames, withNamedAssets } from './references';
import { underOneName } from './renamed-categories';
import {
  changedSide,
  field,
  fuller,
  holding,
  listBy,
  listById,
  mergeKeys,
  mine,
  nested,
  orDeleted,
  personFirst,
  type Rule,
  whole,
} from './rules';
import { mergeSettings } from './settings';
import { alertData, assetData, linkData, opData, stakeData } from './user-data';

const idOf = field('id');
const dayOf = field('d');

function byDay(a: unknown, b: unknown): number {
  const [one, other] = [dayOf(a) ?? '', dayOf(b) ?? ''];
  return Number(one > other) - Number(one < other);
}

function sorted(list: ReturnType<typeof listBy>, order: (a: unknown, b: unknown) => number): Rule {
  return (base, local, remote) => list(base, local, remote).toSorted(order);
}

/** A name may be given, and deleted, more than once. */
const deletionKey = (gone: unknown): string => `${momentOf(gone)}:${String(recordOr(gone)['name'])}`;

const usual = orDeleted(nested(2));
/** A category's plan may come from one side and its colour from the other, also of one that each has made by itself. */
const byField = nested(1);

/** A day's correction grows with each reading of that day, so the later one has found what the other had. */
function laterRead(one: unknown, other: unknown): unknown {
  const [a, b] = [recordOr(one), recordOr(other)];
  const later = a['type'] === 'adjust' ? momentOf(a) - momentOf(b) : 0;
  return later ? (later > 0 ? one : other) : fuller(one, other);
}

/** What each device read from the same account is the account's word, and no edit. */
const asRead: Rule = (_, local, remote) =>
  recordOr(local)['api'] && recordOr(remote)['api'] ? laterRead(local, remote) : local;
const opsOfAccount = orDeleted(listBy(idOf, personFirst(opData, asRead, laterRead)));

const OF_BOTH: Readonly<Record<string, Rule>> = {
  settings: mergeSettings,
  ops: listById,
  alerts: listBy(idOf, personFirst(alertData, undefined, laterFired)),
  assets: listBy(idOf, personFirst(assetData, asRead)),
  stakes: listBy(idOf, personFirst(stakeData)),
  categories: listBy(field('name'), { both: (base = { plan: 0 }, local, remote) => byField(base, local, remote) }),
  formerCats: sorted(listBy(deletionKey), (a, b) => byDay(a, b) || momentOf(a) - momentOf(b)),
  alertLog: firings,
  // Its day, units and their owners are one statement.
  baseline: whole,
  inflowEdits: holding('extra', listById, nested(1)),
};

const RULES = new Map<string, Rule>([
  ...Object.entries(OF_BOTH).map(([key, rule]) => [key, orDeleted(rule)] as const),
  ...STAMPS.map((key) => [key, mine] as const),
  // Taken off its account on one device, the portfolio stays so, however often another one has read that since.
  ['api', orDeleted(nested(2), personFirst(linkData).untouched)],
]);

export function mergeDocuments(agreed: unknown, here: Loose, there: Loose): Loose {
  const [base, local, remote] = underOneName([recordOr(agreed), here, there]);
  const isLinked = local['api'] && remote['api'];
  const days = orDeleted(sorted(listBy(dayOf, { both: changedSide(bestDay(local, remote)) }), byDay));
  const ruleOf = (key: string): Rule => {
    if (key === 'days') return days;
    return key === 'ops' && isLinked ? opsOfAccount : (RULES.get(key) ?? usual);
  };
  const merged = mergeKeys(base, local, remote, ruleOf);
  const withEnds = withKeptEnds(deletedOnce(merged, base, local, remote), base, local, remote);
  const withAssets = withNamedAssets(withEnds, local, remote);
  return underNewNames(withUsedCategories(withAssets, local, remote));
}
