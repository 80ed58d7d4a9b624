/** The moments that a simulation runs over. */
import { dayStartMs, isoDate } from '../../foundation/time/days';
import type { ClosesByPair, ValueHistory, SimulationStep } from './types';

const dateOf = (moment: number): string => isoDate(new Date(moment));

export const momentOf = (step: SimulationStep): number => (typeof step === 'string' ? dayStartMs(step) : step);
export const getStepDay = (step: SimulationStep): string => (typeof step === 'string' ? step : dateOf(step));

/** Of two closes on one day the later counts. */
export function mapClosesByStep(closes: ValueHistory | undefined, daily: boolean): Map<SimulationStep, number> {
  return new Map(closes?.map(([moment, close]) => [daily ? dateOf(moment) : moment, close]));
}

function common(closes: ClosesByPair, symbols: readonly string[], daily: boolean): SimulationStep[] {
  const [first, ...others] = symbols.map((sym) => mapClosesByStep(closes[sym], daily));
  const shared = [...(first?.keys() ?? [])].filter((step) => others.every((table) => table.has(step)));
  return shared.toSorted((a, b) => (a < b ? -1 : 1));
}

/** The days on which every one of the pairs has a close. */
export const days = (closes: ClosesByPair, symbols: readonly string[]): SimulationStep[] =>
  common(closes, symbols, true);

/** The candles that every one of the pairs has. */
export const steps = (closes: ClosesByPair, symbols: readonly string[]): SimulationStep[] =>
  common(closes, symbols, false);
