/**
 * What a dollar cost in a currency on past days: one answer for whoever asks. Where the exchangers count, they stand some
 * per cent beside the bank, also on the days on which nobody heard them.
 */
import { type KnownRate, knownRate, NEVER_HEARD, NOT_OVER } from '../../diary/days/known';
import { lastUpTo } from '../../diary/document/last-up-to';
import { engine } from '../../diary/engine';
import type { Day, DayRecord } from '../../diary/types';
import { diffDays } from '../../foundation/time/days';
import { DAY } from '../../foundation/time/durations';
import { fxError } from './fx-errors';
import { officialRates } from './official-rates';

interface HeardRate {
  d: Day;
  rate: number;
}

/** The days on which the exchangers were heard, today included. */
function heardRates(code: string): HeardRate[] {
  const doc = engine.get();
  const heard = new Map<Day, number>();
  for (const day of doc?.days ?? []) {
    const known = knownRate(day, code);
    if (known?.buy) heard.set(day.d, known.rate);
  }
  for (const [day, rates] of Object.entries(engine.heardSoFar())) if (rates[code]) heard.set(day, rates[code].rate);
  return [...heard].map(([d, rate]) => ({ d, rate })).toSorted((a, b) => (a.d < b.d ? -1 : 1));
}

function nearest(heard: readonly HeardRate[], day: Day): HeardRate | undefined {
  const place = lastUpTo(heard, day);
  const [before, after] = [heard[place], heard[place + 1]];
  if (!before || !after) return before ?? after;
  return diffDays(before.d, day) <= diffDays(day, after.d) ? before : after;
}

const awayFrom = (heard: HeardRate | undefined, day: Day): number =>
  heard ? Math.abs(diffDays(heard.d, day)) : NEVER_HEARD;

/** Currencies trade till midnight in London, hours after the one further east. The rouble's rate is set the day before. */
const isSettled = (code: string, day: Day): boolean => code === 'RUB' || Date.parse(day) + DAY <= Date.now();

/**
 * Answers whether by now more is known of a day's rate than when it was reckoned: the exchangers were heard nearer by, or
 * the day is over in London, too.
 */
export function isFarFetched(code: string): (day: DayRecord) => boolean {
  if (engine.fiatCfg(code).src !== 'bestchange')
    return (day) => day.fxAway?.[code] === NOT_OVER && isSettled(code, day.d);
  const heard = heardRates(code);
  return (day) => {
    const { away = 0 } = (day.fxAway && knownRate(day, code)) || {};
    return away > awayFrom(nearest(heard, day.d), day.d);
  };
}

/** At a start the exchangers haven't answered yet: in a moment they tell more than what was heard of them last. */
export function isUnanswered(code: string): boolean {
  return engine.fiatCfg(code).src === 'bestchange' && engine.fxSrc(code) !== 'bestchange' && !fxError(code, 'best');
}

/** How far the exchangers stood from the bank when they were heard last, as a factor; null when nobody can tell. */
export async function lastDistance(code: string): Promise<number | null> {
  const last = heardRates(code).at(-1);
  const official = last && (await officialRates(code, [last.d])).get(last.d);
  return official ? last.rate / official : null;
}

/** Units of the currency for one dollar. A day whose rate can't be had is missing. */
export async function pastRates(code: string, days: readonly Day[]): Promise<ReadonlyMap<Day, KnownRate>> {
  const { src, manual } = engine.fiatCfg(code);
  // The person's word for every day.
  if (src === 'manual' && manual) return new Map(days.map((day) => [day, { rate: manual }]));
  const heard = src === 'bestchange' ? heardRates(code) : [];
  if (days.length === 0 || isUnanswered(code)) return new Map();
  const beside = new Map(days.map((day) => [day, nearest(heard, day)]));
  const asked = new Set([...days, ...[...beside.values()].flatMap((one) => one?.d ?? [])]);
  const official = await officialRates(code, [...asked].toSorted());
  const rates = new Map<Day, KnownRate>();
  for (const [day, near] of beside) {
    const distance = near ? near.rate / (official.get(near.d) ?? NaN) : 1;
    const rate = (official.get(day) ?? NaN) * distance;
    const settled = isSettled(code, day) ? 0 : NOT_OVER;
    if (rate > 0) rates.set(day, { rate, away: src === 'bestchange' ? awayFrom(near, day) : settled });
  }
  return rates;
}
