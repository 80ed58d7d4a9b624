/** Filters the journal by a search text and a type of operation. */
import type { JournalRecord } from '../../app/kit/operations/journal';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import { i18n } from '../../foundation/i18n';
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { ex } from '../../market/ex';
import { CoinSearch } from '../../market/exchanges/find-coins';

export interface JournalFilter {
  /** A key of the type filter, or "all". */
  type: string;
  query: string;
}

/**
 * The text of each record in which the search looks. It is cached, because thousands of records are searched at every
 * key press.
 */
let words = new WeakMap<JournalRecord, string>();
let wordsOf = '';

function wordsFor(record: JournalRecord): string {
  const key = `${engine.rev()} ${i18n.wording}`;
  if (wordsOf !== key) {
    words = new WeakMap();
    wordsOf = key;
  }
  const known = words.get(record);
  if (known !== undefined) return known;
  const note = 'note' in record ? record.note : '';
  const made = normalizeForSearch(
    [vc.opTitle(record), note, engine.asset(record.asset)?.name, record.ex && ex.name(record.ex)].join(' '),
  );
  words.set(record, made);
  return made;
}

/**
 * Returns the IDs of the cryptocurrencies that are commonly called by this name, even if the diary has another name for
 * them.
 */
function coinsCalled(query: string): ReadonlySet<string | undefined> {
  const coins = new CoinSearch(query);
  const found = engine.get()?.assets.filter((asset) => !engine.isTv(asset) && coins.matchesTicker(asset.ticker)) ?? [];
  return new Set(found.map(({ id }) => id));
}

export function filterRecords(records: readonly JournalRecord[], { type, query }: JournalFilter): JournalRecord[] {
  const wanted = normalizeForSearch(query);
  const coins = coinsCalled(query);
  return records.filter(
    (record) =>
      (type === 'all' || vc.typeMatch(record, type)) &&
      (!wanted || wordsFor(record).includes(wanted) || coins.has(record.asset)),
  );
}
