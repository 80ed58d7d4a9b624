/** The steps of a simulation: days, or the times of shorter candles. */
import { dayStartMs, isoDate } from '../../foundation/time/days';
import type { ClosesByPair, ValueHistory, SimulationStep } from './types';

const dateOf = (moment: number): string => isoDate(new Date(moment));

export const momentOf = (step: SimulationStep): number => (typeof step === 'string' ? dayStartMs(step) : step);
export const getStepDay = (step: SimulationStep): string => (typeof step === 'string' ? step : dateOf(step));

/** Returns the closing prices by step. If a day has two, the later one counts. */
export function mapClosesByStep(closes: ValueHistory | undefined, daily: boolean): Map<SimulationStep, number> {
  return new Map(closes?.map(([moment, close]) => [daily ? dateOf(moment) : moment, close]));
}

function common(closes: ClosesByPair, symbols: readonly string[], daily: boolean): SimulationStep[] {
  const [first, ...others] = symbols.map((sym) => mapClosesByStep(closes[sym], daily));
  const shared = [...(first?.keys() ?? [])].filter((step) => others.every((table) => table.has(step)));
  return shared.toSorted((a, b) => (a < b ? -1 : 1));
}

/** Returns the days for which all pairs have a closing price. */
export const days = (closes: ClosesByPair, symbols: readonly string[]): SimulationStep[] =>
  common(closes, symbols, true);

/** Returns the candle times for which all pairs have a closing price. */
export const steps = (closes: ClosesByPair, symbols: readonly string[]): SimulationStep[] =>
  common(closes, symbols, false);
