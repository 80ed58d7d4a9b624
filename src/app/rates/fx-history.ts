/** Gives closed days the rates that they lack: of a currency chosen later, or of a day without a connection. */
import { engine } from '../../diary/engine';
import type { Day, DayRecord, Diary, Ms } from '../../diary/types';
import { longAgo } from '../../foundation/time/age';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { save } from '../save';
import { dropDerived, lateRates, noteAsked, recountShares } from './late-rates';
import { askRatesByDay } from './rates-by-day';
import { sum } from '../../foundation/lists';

const AGAIN_AFTER = 6 * HOUR;
/** After a failure, which is no answer. */
const TRY_AGAIN = 10 * MINUTE;

/** By portfolio and currency. */
const filledAt = new Map<string, Ms>();
QZ.on('net:online', () => filledAt.clear());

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
  const mark = `${doc.pfId ?? 'main'}:${code}`;
  if (days.length === 0 || !(force || longAgo(filledAt.get(mark), AGAIN_AFTER))) return 0;
  filledAt.set(mark, Date.now());
  const asked = days.map(({ d }) => d);
  const rates = await askRatesByDay(code, asked).catch(() => {
    filledAt.set(mark, Date.now() - AGAIN_AFTER + TRY_AGAIN);
    return new Map<Day, number>();
  });
  if (engine.get() !== doc) return 0;
  store.knowDays();
  for (const day of days) {
    const rate = rates.get(day.d);
    if (rate && code === 'RUB' && late.has(day)) recountShares(doc, day, rate);
    if (rate) setRate(day, code, rate);
  }
  const mended = [...late].filter(({ d }) => rates.has(d));
  dropDerived(doc, mended, code);
  // An answer that broke off lacks the last ones: those are asked for another time.
  if (mended.length > 0 && mended.at(-1) === [...late].at(-1)) noteAsked(doc, code);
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
