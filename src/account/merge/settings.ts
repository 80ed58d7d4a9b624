/** The merge of two devices' settings. */
import { mergeExchangerQuotes } from '../../diary/rates/exchanger-history';
import { CURRENT_RATE_SETTINGS } from '../../diary/registry/data-ownership';
import type { Settings } from '../../diary/settings';
import type { ExchangerQuotesByDay } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';
import { type UnknownRecord } from './backup-data';
import {
  mergeListEntries,
  takeChangedSide,
  field,
  holding,
  createListMerger,
  mergeListsById,
  mergeKeys,
  mine,
  mergeNested,
  allowDeletion,
  preferUserChanges,
  type MergeRule,
} from './merge-rules';
import { extractUserDrawingData, getLastManualActionTime } from './user-data';

/** Its cash, positions and orders belong together and are never mixed: of two persons' the one used last goes on. */
const lastUsed: MergeRule = (base, local, remote) => {
  const [last, other] =
    getLastManualActionTime(remote) > getLastManualActionTime(local) ? [remote, local] : [local, remote];
  return QZ.paper?.joined(base, last, other) ?? last;
};
const demoAccount = preferUserChanges(getLastManualActionTime, lastUsed).both;

const drawn = createListMerger(field('id'), preferUserChanges(extractUserDrawingData));

/** An instrument's key goes with its last drawing, so a missing list is an empty one. */
const drawingsOfOne = takeChangedSide((base, local, remote) => {
  const drawings = drawn(base, local, remote);
  return drawings.length > 0 ? drawings : undefined;
});
const drawings = takeChangedSide((base, local, remote) => mergeKeys(base, local, remote, () => drawingsOfOne));

const favourites = holding('groups', createListMerger(field('id'), { both: holding('items', mergeListsById) }));

/** One instrument may stand there from several sources. */
const quotes = mergeListEntries(
  (quote) => `${String(recordOrEmpty(quote)['src'])}:${String(recordOrEmpty(quote)['sym'])}`,
);

const RULES: ReadonlyMap<string, MergeRule> = new Map<keyof Settings, MergeRule>([
  ['server', mine],
  ...CURRENT_RATE_SETTINGS.map((key) => [key, mine] as const),
  // What two devices heard on one day: the account's word holds for both.
  [
    'heard',
    (_, local, remote) =>
      mergeExchangerQuotes(recordOrEmpty(remote) as ExchangerQuotesByDay, recordOrEmpty(local) as ExchangerQuotesByDay),
  ],
  ['paper', allowDeletion(demoAccount)],
  ['chartDraw', allowDeletion(drawings)],
  ['watchlist', allowDeletion(favourites)],
  ['quotes', allowDeletion(quotes)],
]);
const usual = allowDeletion(mergeNested(2));

export function mergeSettings(base: unknown, local: unknown, remote: unknown): UnknownRecord {
  // Who agreed on having no demo account may have begun one on each device since.
  const agreed = isRecord(base) ? { paper: {}, ...base } : base;
  return mergeKeys(agreed, local, remote, (key) => RULES.get(key) ?? usual);
}
