/** The moments that a simulation runs over. */
import { dayStartMs, isoDate } from '../../foundation/time/days';
import type { Closes, Series, Step } from './types';

const dateOf = (moment: number): string => isoDate(new Date(moment));

export const momentOf = (step: Step): number => (typeof step === 'string' ? dayStartMs(step) : step);
export const dayOf = (step: Step): string => (typeof step === 'string' ? step : dateOf(step));

/** Of two closes on one day the later counts. */
export function byStep(closes: Series | undefined, daily: boolean): Map<Step, number> {
  return new Map(closes?.map(([moment, close]) => [daily ? dateOf(moment) : moment, close]));
}

function common(closes: Closes, symbols: readonly string[], daily: boolean): Step[] {
  const [first, ...others] = symbols.map((sym) => byStep(closes[sym], daily));
  const shared = [...(first?.keys() ?? [])].filter((step) => others.every((table) => table.has(step)));
  return shared.toSorted((a, b) => (a < b ? -1 : 1));
}

/** The days on which every one of the pairs has a close. */
export const days = (closes: Closes, symbols: readonly string[]): Step[] => common(closes, symbols, true);

/** The candles that every one of the pairs has. */
export const steps = (closes: Closes, symbols: readonly string[]): Step[] => common(closes, symbols, false);
