/** Gives closed days the rates that they lack: of a currency chosen later, or of a day without a connection. */
import { engine } from '../../diary/engine';
import type { DayRecord, Diary, Ms } from '../../diary/types';
import { longAgo } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import { cb } from '../../market/rates/cb';
import { save } from '../save';
import { dropDerived, lateRates } from './late-rates';
import { ratesByDay } from './rates-by-day';
import { sum } from '../../foundation/lists';
import { addDays } from '../../foundation/time/days';

const AGAIN_AFTER = 6 * HOUR;
/** Banks rest over holidays: the first day's rate may be older than the day. */
const DAYS_BEFORE = 10;

/** By portfolio and currency. */
const filledAt = new Map<string, Ms>();

function lacks(day: DayRecord, code: string): boolean {
  // Reports have their own total in rubles.
  if (code === 'RUB') return Boolean(day.src) && day.src !== 'excel' && !day.fx;
  return !((day.fxs?.[code] ?? 0) > 0);
}

function setRate(day: DayRecord, code: string, rate: number): void {
  if (code === 'RUB') day.fx = rate;
  else day.fxs = Object.assign(Object.create(null), day.fxs, { [code]: rate });
}

async function fill(doc: Diary, code: string, force: boolean): Promise<number> {
  const late = lateRates(doc, code);
  const days = doc.days.filter((day) => lacks(day, code) || late.has(day));
  const [first, last] = [days[0], days.at(-1)];
  const mark = `${doc.pfId ?? 'main'}:${code}`;
  if (!first || !last || !(force || longAgo(filledAt.get(mark), AGAIN_AFTER))) return 0;
  filledAt.set(mark, Date.now());
  const history = await cb.history(code, addDays(first.d, -DAYS_BEFORE), last.d).catch(() => {
    // A silent bank is no answer.
    filledAt.delete(mark);
    return [];
  });
  if (engine.get() !== doc) return 0;
  const rates = ratesByDay(
    days.map(({ d }) => d),
    history,
  );
  for (const day of days) {
    const rate = rates.get(day.d);
    if (rate) setRate(day, code, rate);
  }
  if (late.size > 0 && rates.size > 0) dropDerived(doc, late, code);
  return rates.size;
}

/** Answers how many rates were filled in. Never fails. */
export async function backfillFx(force = false): Promise<number> {
  const doc = engine.get();
  if (!doc || doc.days.length === 0) return 0;
  const codes = engine.curCodes().filter((code) => code !== 'BTC' && code !== 'USDC');
  const counts = await Promise.all(codes.map((code) => fill(doc, code, force)));
  const filled = sum(counts);
  if (filled === 0 || engine.get() !== doc) return 0;
  engine.rebuild();
  save();
  QZ.emit('days:corrected');
  return filled;
}
