/** The steps of a simulation: days, or the times of shorter candles. */
import { getStartOfDay, formatIsoDay } from '../../foundation/time/days';
import type { ClosingPricesByPair, ValueHistory, SimulationStep } from './types';

const toLocalDay = (time: number): string => formatIsoDay(new Date(time));

export const getStepTime = (step: SimulationStep): number => (typeof step === 'string' ? getStartOfDay(step) : step);
export const getStepDay = (step: SimulationStep): string => (typeof step === 'string' ? step : toLocalDay(step));

/**
 * Returns a pair's closing prices by day, or by the open time of the candle. If a day has two prices, the later one
 * counts.
 */
export function mapClosingPricesByStep(
  closes: ValueHistory | undefined,
  isDaily: boolean,
): Map<SimulationStep, number> {
  return new Map(closes?.map(([time, close]) => [isDaily ? toLocalDay(time) : time, close]));
}

function getCommonSteps(closes: ClosingPricesByPair, pairs: readonly string[], isDaily: boolean): SimulationStep[] {
  const [first, ...others] = pairs.map((sym) => mapClosingPricesByStep(closes[sym], isDaily));
  const shared = [...(first?.keys() ?? [])].filter((step) => others.every((table) => table.has(step)));
  return shared.toSorted((a, b) => (a < b ? -1 : 1));
}

/** Returns the days for which all pairs have a closing price. */
export const listSimulationDays = (closes: ClosingPricesByPair, pairs: readonly string[]): SimulationStep[] =>
  getCommonSteps(closes, pairs, true);

/** Returns the candle times for which all pairs have a closing price. */
export const listSimulationSteps = (closes: ClosingPricesByPair, pairs: readonly string[]): SimulationStep[] =>
  getCommonSteps(closes, pairs, false);
