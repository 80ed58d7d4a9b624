/** Merges the settings of two devices. */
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

/** The cash, positions and orders of a demo account belong together, so the account that was used last is kept. */
const lastUsed: MergeRule = (base, local, remote) => {
  const [last, other] =
    getLastManualActionTime(remote) > getLastManualActionTime(local) ? [remote, local] : [local, remote];
  return QZ.paper?.joined(base, last, other) ?? last;
};
const demoAccount = preferUserChanges(getLastManualActionTime, lastUsed).both;

const drawn = createListMerger(field('id'), preferUserChanges(extractUserDrawingData));

/** An instrument's entry is removed with its last drawing, so an empty list is stored as a missing one. */
const drawingsOfOne = takeChangedSide((base, local, remote) => {
  const drawings = drawn(base, local, remote);
  return drawings.length > 0 ? drawings : undefined;
});
const drawings = takeChangedSide((base, local, remote) => mergeKeys(base, local, remote, () => drawingsOfOne));

const favourites = holding('groups', createListMerger(field('id'), { both: holding('items', mergeListsById) }));

/** The list of quotes can contain the same instrument from several data sources. */
const quotes = mergeListEntries(
  (quote) => `${String(recordOrEmpty(quote)['src'])}:${String(recordOrEmpty(quote)['sym'])}`,
);

const RULES: ReadonlyMap<string, MergeRule> = new Map<keyof Settings, MergeRule>([
  ['server', mine],
  ...CURRENT_RATE_SETTINGS.map((key) => [key, mine] as const),
  // Quotes of the same day are merged so that both devices get the same result; the account's copy wins.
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
  // If there was no demo account before, each device may have created one since.
  const agreed = isRecord(base) ? { paper: {}, ...base } : base;
  return mergeKeys(agreed, local, remote, (key) => RULES.get(key) ?? usual);
}
