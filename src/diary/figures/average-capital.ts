import { util } from '../../foundation/util';
import { inCur, pnlIn } from '../rates/rates';
import type { DayView } from '../types';

/** Money that makes a portfolio so many times larger or smaller makes another one of it. */
const ANOTHER_SIZE = 3;

/** Days of one portfolio: `sum` adds up the money that was in on each of them, `income` what it brought. */
interface Stretch {
  days: number;
  sum: number;
  income: number;
}

/**
 * The money that was in, day by day: the value at the start and what came since, less what was taken out.
 * What comes works from the start of its day, what is taken out until the end of its day.
 */
function stretches(vs: readonly DayView[], code: string, start: number): Stretch[] {
  let stretch: Stretch = { days: 0, sum: 0, income: 0 };
  const all = [stretch];
  let money = Math.max(0, start);
  const beginWith = (value: number): void => {
    money = Math.max(0, value);
    all.push((stretch = { days: 0, sum: 0, income: 0 }));
  };
  const work = (days: number, capital: number): void => {
    stretch.days += days;
    stretch.sum += days * capital;
  };

  let before = start;
  for (const [i, view] of vs.entries()) {
    const prev = vs[i - 1];
    const value = inCur(view, view.usd, code) ?? 0;
    // Nobody knows what happened in a gap.
    if (prev && view.gap) beginWith((before = value));
    else if (prev) work(util.diffDays(prev.d, view.d) - 1, money);

    const flow = inCur(view, view.flow, code) ?? 0;
    const most = inCur(view, view.passed, code) ?? before + Math.max(0, flow);
    if (most > before * ANOTHER_SIZE) beginWith(before);
    work(1, money + most - before);
    stretch.income += pnlIn(view, code) ?? 0;
    const left = money + flow;
    if ((before + flow) * ANOTHER_SIZE < most || left * ANOTHER_SIZE < money) beginWith(value);
    else money = left;
    before = value;
  }
  return all;
}

/**
 * The average capital at work. Nearly always that is the average of the days. When the portfolio became another one on
 * the way (all sold and bought again later, several times as much brought in), each has an average of its own, and they
 * count by what they earned or lost: a fall of what came last isn't measured by the little that was there before.
 */
export function averageCapital(vs: readonly DayView[], code: string, start: number): number {
  const all = stretches(vs, code, start).filter(({ sum }) => sum > 0);
  const moved = all.some(({ income }) => income !== 0);
  const weight = ({ income, sum }: Stretch): number => (moved ? Math.abs(income) : sum);
  return util.sum(all, (stretch) => (weight(stretch) * stretch.sum) / stretch.days) / (util.sum(all, weight) || 1);
}
