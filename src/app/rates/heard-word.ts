/** The exchangers' last word of a day that is over. */
import { engine } from '../../diary/engine';
import type { Day, Heard, HeardRate, Ms } from '../../diary/types';
import { longAgo } from '../../foundation/time/age';
import { dayNow } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { save } from '../save';
import { marketRates } from './market-rates';

/** Mostly that day is closed by then, and both go up to the account in one copy. */
const CLOSED_BY = 15_000;
const ASK_AGAIN = 10 * MINUTE;

/** To be called before newer rates come, and before days are closed. */
export function keepHeard(): void {
  if (!engine.keepHeard()) return;
  if (engine.missingDays().length > 0) setTimeout(save, CLOSED_BY);
  else save();
}

/** When the market was last asked for the midnights of those words. */
let asked: { of: string; at: Ms } = { of: '', at: 0 };

/** Said on a day that is over, at whatever hour, and still as it was said. */
function unmoved(heard: Heard): Map<string, Day[]> {
  const days = new Map<string, Day[]>();
  for (const [day, rates] of Object.entries(heard)) {
    for (const [code, { market, over }] of Object.entries(rates))
      if (market && !over && day < dayNow()) days.set(code, [...(days.get(code) ?? []), day]);
  }
  return days;
}

function moved({ rate, buy, market = NaN }: HeardRate, atMidnight: number): HeardRate {
  const moves = atMidnight / market;
  return { rate: rate * moves, ...(buy && { buy: buy * moves }), market: atMidnight, over: true };
}

/**
 * The exchangers were heard when somebody looked, and everything else counts from midnight: so their word goes there, as the
 * market has gone since. It does so once, in the one record that all portfolios and devices follow. Answers whether any did.
 */
export async function bringToMidnight(): Promise<boolean> {
  const doc = engine.get();
  const words = unmoved(doc?.settings.heard ?? {});
  const of = JSON.stringify([...words]);
  if (!doc || words.size === 0 || (of === asked.of && !longAgo(asked.at, ASK_AGAIN))) return false;
  asked = { of, at: Date.now() };
  const ends = await Promise.all(
    [...words].map(async ([code, days]) => [code, await marketRates(code, days.toSorted())] as const),
  );
  const { heard } = doc.settings;
  if (engine.get() !== doc || !heard) return false;
  let any = false;
  for (const [code, rates] of ends) {
    for (const [day, { rate, away }] of rates) {
      const word = heard[day]?.[code];
      if (away || !word?.market || word.over) continue;
      heard[day] = { ...heard[day], [code]: moved(word, rate) };
      any = true;
    }
  }
  return any;
}
