/** The closes of shares on days that nobody watched, from the archive's daily candles. */
import type { CloseOf, MissingClose } from '../../diary/days/closing';
import { engine } from '../../diary/engine';
import type { Asset, Day, DayRecord, Ms } from '../../diary/types';
import { longAgo } from '../../foundation/time/age';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { quietly } from '../../foundation/time/waiting';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { candles } from '../../market/candles';
import { tv } from '../../market/shares/tv';
import type { Instrument } from '../../market/types';
import { officialRates } from './day-rates';

/** Longer than an exchange's holidays. */
const CLOSURE = 10 * DAY;
const ASK_AGAIN = 10 * MINUTE;

const ratesFailedAt = new Map<string, Ms>();

function keyOf(share: Asset): string {
  return `${TRADINGVIEW}:${share.tv}`;
}

/** In the share's own currency; a day without trading keeps the close before it. Null until the day has ended there. */
export function archivedClose(share: Asset, day: Day): number | null {
  const end = Date.parse(day) + DAY;
  if (candles.settledTo(keyOf(share), '1D') < end) return null;
  return candles.rows(keyOf(share), '1D', end - CLOSURE, end).at(-1)?.[4] ?? null;
}

function isNewShare({ src, key, assetId }: Instrument): boolean {
  return src === TRADINGVIEW && Boolean(assetId) && candles.settledTo(key, '1D') === 0;
}

/** A share that is new to the archive doesn't wait for its next turn. */
export function askForCandles(): void {
  const share = candles.instruments().find(isNewShare);
  if (!share) return;
  // A run that is going was planned without it.
  const free = candles.syncing() ? candles.sync() : Promise.resolve();
  quietly(free.then(() => candles.sync({ only: share.key })));
}

/** Units of a currency for one dollar: the day's own rate, else the official one. */
async function ratesOn(code: string, days: readonly Day[]): Promise<Map<Day, number | null>> {
  const records = new Map(engine.get()?.days.map((record) => [record.d, record]));
  const rates = new Map(days.map((day) => [day, ownRate(code, records.get(day))]));
  const unknown = [...rates.keys()].filter((day) => !rates.get(day)).toSorted();
  if (unknown.length === 0 || !longAgo(ratesFailedAt.get(code), ASK_AGAIN)) return rates;
  const official = await officialRates(code, unknown);
  if (official.size < unknown.length) ratesFailedAt.set(code, Date.now());
  return new Map([...rates, ...official]);
}

/** As the day itself has it: a view shows a neighbour's where it lacks one. */
function ownRate(code: string, day: DayRecord | undefined): number | null {
  if (code === 'USD') return 1;
  return (code === 'RUB' ? day?.fx : day?.fxs?.[code]) || null;
}

/** Those of the missing closes that can be had, in dollars; null when there is none. */
export async function shareCloses(missing: readonly MissingClose[]): Promise<CloseOf | null> {
  const found = missing.flatMap(({ d, id }) => {
    const share = engine.asset(id);
    const p = share && archivedClose(share, d);
    return p ? [{ d, id, ...tv.inWhole(p, share.cur) }] : [];
  });
  const dollars = new Map<string, number>();
  for (const code of new Set(found.map(({ cur }) => cur))) {
    const own = found.filter(({ cur }) => cur === code);
    const days = own.map(({ d }) => d);
    const rates = await ratesOn(code, days);
    for (const { d, id, p } of own) {
      const rate = rates.get(d);
      if (rate) dollars.set(`${d} ${id}`, p / rate);
    }
  }
  return dollars.size > 0 ? (id, day) => dollars.get(`${day} ${id}`) : null;
}
