/** What a coin closed at on a day that the diary has no price of, because the coin wasn't held then. */
import { onExchange } from '../../diary/days/exchange-holdings';
import { engine } from '../../diary/engine';
import type { Day } from '../../diary/types';
import { dayEndMs, dayNow, dayStartMs } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { ex } from '../../market/ex';

/** By market and day; null while it is asked for, and for a while after nobody answered. */
const closes = new Map<string, number | null>();

function marketOf(id: string | undefined, day: Day): string | null {
  const asset = engine.asset(id);
  return asset && onExchange(asset) && day < dayNow() && !engine.isPriced(asset.id, day) ? engine.mk(asset) : null;
}

export function pastClose(id: string | undefined, day: Day): number | null {
  return closes.get(`${marketOf(id, day)} ${day}`) ?? null;
}

/** Whether the price of that day is known, not only that of another. */
export function isPriceOfDay(id: string | undefined, day: Day): boolean {
  return Boolean(id && (engine.isPriced(id, day) || pastClose(id, day)));
}

/** Asks once; true when it was found. */
export async function findPastClose(id: string | undefined, day: Day): Promise<boolean> {
  const market = marketOf(id, day);
  const key = `${market} ${day}`;
  if (!market || closes.has(key)) return false;
  closes.set(key, null);
  const hours = await ex.klinesRange(market, '60m', dayStartMs(day), dayEndMs(day)).catch(() => []);
  const close = hours.at(-1)?.c;
  if (close) closes.set(key, close);
  else setTimeout(() => closes.delete(key), MINUTE);
  return Boolean(close);
}
