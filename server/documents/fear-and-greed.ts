/** The Fear & Greed Index, with one value per day. */
import { DAY, MINUTE } from '../../src/foundation/time/durations';
import { valueAtPath, arrayOrEmpty } from '../../src/foundation/type-guards';
import { num, seconds, text } from '../../src/market/exchanges/adapters/adapter';
import { parseJsonWith, requireValue } from '../gathering/source-reader';
import { byDay, type DayValue, utcDay } from './days';
import { UPDATE_INTERVAL_MS, type MarketDocument, type SourceSite } from './document';

const ADDRESS = 'https://api.alternative.me/fng/';
const SITE: SourceSite = { name: 'Alternative.me', url: 'https://alternative.me/crypto/fear-and-greed-index/' };

/**
 * `now` is the latest reading: its value from 0 to 100, the source's word for it, its UTC day and,
 * when the source tells it, the time of the next update in milliseconds.
 */
interface Index {
  now: { v: number; c: string; d: string; next?: number };
  history: DayValue[];
  source: SourceSite;
}

/**
 * Rows with a missing time or a value outside 0 to 100 are dropped rather than failing the whole
 * answer. The first row left counts as the latest, so this relies on the source listing the newest
 * day first.
 */
function readIndex(response: unknown, now: number): Index {
  const rows = arrayOrEmpty(valueAtPath(response, 'data')).flatMap((row) => {
    const [v, t] = [num(valueAtPath(row, 'value')), seconds(valueAtPath(row, 'timestamp'))];
    if (v === null || v < 0 || v > 100 || t === null) return [];
    return [
      {
        v,
        c: text(valueAtPath(row, 'value_classification')),
        d: utcDay(t),
        left: seconds(valueAtPath(row, 'time_until_update')),
      },
    ];
  });
  // Taking `left` out keeps the raw countdown, which differs with each request, out of the result.
  const { left: msUntilUpdate, ...latest } = requireValue(rows[0]);
  // Rounded to the minute. Otherwise each request would look like changed data.
  const next = msUntilUpdate === null ? {} : { next: Math.round((now + msUntilUpdate) / MINUTE) * MINUTE };
  return { now: { ...latest, ...next }, history: rows.map(({ d, v }) => [d, v]), source: SITE };
}

export const fearAndGreedDocument: MarketDocument<Index> = {
  id: 'fng',
  intervalMs: UPDATE_INTERVAL_MS,
  // Eight recent values are read on each run, the whole history once a day. `allTime` may be
  // missing; the days kept from the previous document then still stand. A failure of the short
  // request fails the run.
  async fetchData(reader, previous) {
    const read = parseJsonWith((response) => readIndex(response, Date.now()));
    const latest = await reader.now(`${ADDRESS}?limit=8`, read);
    const allTime = await reader.readOncePerDay(`${ADDRESS}?limit=0`, read);
    return { ...latest, history: byDay(previous?.history, allTime?.history, latest.history) };
  },
  summary({ now: { v, c, d }, history }) {
    // Counted from the day of the latest value, not from the clock: for 2024-03-01 this looks up
    // 2024-02-29. Without a value for exactly that day, `prev` stays undefined.
    const yesterday = utcDay(Date.parse(d) - DAY);
    return { v, c, prev: history.findLast(([day]) => day === yesterday)?.[1] };
  },
};
