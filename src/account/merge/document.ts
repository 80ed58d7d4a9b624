/** The merge of one portfolio's document. */
import { recordOr } from '../../foundation/untrusted';
import { same } from './canonical';
import { type Loose } from './copy';
import { deletedOnce, withUsedCategories } from './deleted-categories';
import { STAMPS } from './fingerprint';
import { underNewNames, withNamedAssets } from './references';
import { underOneName } from './renamed-categories';
import {
  changedSide,
  field,
  holding,
  listBy,
  listById,
  type ListRule,
  mergeKeys,
  mine,
  nested,
  orDeleted,
  type Rule,
  whole,
} from './rules';
import { mergeSettings } from './settings';
import { assetData, isImported, stakeData } from './user-data';

const idOf = field('id');
const dayOf = field('d');
const momentOf = (record: unknown): number => Number(recordOr(record)['t']) || 0;

function byDay(a: unknown, b: unknown): number {
  const [one, other] = [dayOf(a) ?? '', dayOf(b) ?? ''];
  return Number(one > other) - Number(one < other);
}

function sorted(list: ReturnType<typeof listBy>, order: (a: unknown, b: unknown) => number): Rule {
  return (base, local, remote) => list(base, local, remote).toSorted(order);
}

/** What the app noted on a record by itself neither undoes the other side's edit nor its deletion. */
function personFirst(dataOf: (record: unknown) => Loose): Partial<ListRule<unknown>> {
  const untouched = (base: unknown, now: unknown): boolean => base !== undefined && same(dataOf(base), dataOf(now));
  return {
    untouched,
    both: changedSide((base, local, remote) => (untouched(base, local) && !untouched(base, remote) ? remote : local)),
  };
}

function logKey(entry: unknown): string {
  const { t, alert, title } = recordOr(entry);
  return idOf(entry) ?? `${String(t ?? '')}:${String(alert ?? title ?? '')}`;
}

/** A name may be given, and deleted, more than once. */
const deletionKey = (gone: unknown): string => `${momentOf(gone)}:${String(recordOr(gone)['name'])}`;

const reportFirst = changedSide((_, local, remote) => (isImported(remote) && !isImported(local) ? remote : local));
const usual = orDeleted(nested(2));

const OF_BOTH: Readonly<Record<string, Rule>> = {
  settings: mergeSettings,
  ops: listById,
  alerts: listById,
  assets: listBy(idOf, personFirst(assetData)),
  stakes: listBy(idOf, personFirst(stakeData)),
  categories: listBy(field('name')),
  formerCats: sorted(listBy(deletionKey), (a, b) => byDay(a, b) || momentOf(a) - momentOf(b)),
  days: sorted(listBy(dayOf, { both: reportFirst }), byDay),
  alertLog: sorted(listBy(logKey), (a, b) => momentOf(b) - momentOf(a)),
  // Its day, units and their owners are one statement.
  baseline: whole,
  inflowEdits: holding('extra', listById, nested(1)),
};

const RULES = new Map<string, Rule>([
  ...Object.entries(OF_BOTH).map(([key, rule]) => [key, orDeleted(rule)] as const),
  ...STAMPS.map((key) => [key, mine] as const),
]);

export function mergeDocuments(agreed: unknown, here: Loose, there: Loose): Loose {
  const [base, local, remote] = underOneName([recordOr(agreed), here, there]);
  const merged = mergeKeys(base, local, remote, (key) => RULES.get(key) ?? usual);
  const withAssets = withNamedAssets(deletedOnce(merged, base, local, remote), local, remote);
  return underNewNames(withUsedCategories(withAssets, local, remote));
}
