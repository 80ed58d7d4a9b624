/** The merge of two devices' settings. */
import { mergeExchangerQuotes } from '../../diary/rates/exchanger-history';
import { RATES_OF_NOW } from '../../diary/registry/owners';
import type { Settings } from '../../diary/settings';
import type { ExchangerQuotesByDay } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { isRecord, recordOr } from '../../foundation/untrusted';
import { type Loose } from './copy';
import {
  byEntry,
  changedSide,
  field,
  holding,
  listBy,
  listById,
  mergeKeys,
  mine,
  nested,
  orDeleted,
  personFirst,
  type Rule,
} from './rules';
import { drawingData, lastByHand } from './user-data';

/** Its cash, positions and orders belong together and are never mixed: of two persons' the one used last goes on. */
const lastUsed: Rule = (base, local, remote) => {
  const [last, other] = lastByHand(remote) > lastByHand(local) ? [remote, local] : [local, remote];
  return QZ.paper?.joined(base, last, other) ?? last;
};
const demoAccount = personFirst(lastByHand, lastUsed).both;

const drawn = listBy(field('id'), personFirst(drawingData));

/** An instrument's key goes with its last drawing, so a missing list is an empty one. */
const drawingsOfOne = changedSide((base, local, remote) => {
  const drawings = drawn(base, local, remote);
  return drawings.length > 0 ? drawings : undefined;
});
const drawings = changedSide((base, local, remote) => mergeKeys(base, local, remote, () => drawingsOfOne));

const favourites = holding('groups', listBy(field('id'), { both: holding('items', listById) }));

/** One instrument may stand there from several sources. */
const quotes = byEntry((quote) => `${String(recordOr(quote)['src'])}:${String(recordOr(quote)['sym'])}`);

const RULES: ReadonlyMap<string, Rule> = new Map<keyof Settings, Rule>([
  ['server', mine],
  ...RATES_OF_NOW.map((key) => [key, mine] as const),
  // What two devices heard on one day: the account's word holds for both.
  [
    'heard',
    (_, local, remote) =>
      mergeExchangerQuotes(recordOr(remote) as ExchangerQuotesByDay, recordOr(local) as ExchangerQuotesByDay),
  ],
  ['paper', orDeleted(demoAccount)],
  ['chartDraw', orDeleted(drawings)],
  ['watchlist', orDeleted(favourites)],
  ['quotes', orDeleted(quotes)],
]);
const usual = orDeleted(nested(2));

export function mergeSettings(base: unknown, local: unknown, remote: unknown): Loose {
  // Who agreed on having no demo account may have begun one on each device since.
  const agreed = isRecord(base) ? { paper: {}, ...base } : base;
  return mergeKeys(agreed, local, remote, (key) => RULES.get(key) ?? usual);
}
