/** The check itself: rules, their memory and the facts of a moment give what fires and the next memory. It changes nothing. */
import { attempt } from '../../app/attempt';
import type { Notice, Rule } from '../../diary/document/alert-records';
import type { Day, Ms } from '../../diary/types';
import { addDays, isoDate } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { windowOf } from '../rules/subjects';
import { evaluateRule } from './conditions';
import { crossing } from './crossing';
import { minuteOf } from './samples';
import type { Facts, Firing, Memory } from './types';

/** Minutes. */
const LEAST_REST = 15;

/** Whether it has fired too lately to fire again. A firing that is still to come was before the clock was put back. */
function rests(rule: Rule, now: Ms, today: Day): boolean {
  const within = (minutes: number): boolean => {
    const passed = now - (rule.lastFired || -Infinity);
    return passed >= 0 && passed < minutes * MINUTE;
  };
  if (rule.type === 'jump') {
    // The minute of the firing is the window's first for one minute more, and may hold all of the move that was told.
    const stillSeen = minuteOf(now) - minuteOf(rule.lastFired ?? 0) === windowOf(rule) * MINUTE;
    return stillSeen || within(Math.max(LEAST_REST, windowOf(rule)));
  }
  if (rule.type === 'draw') return within(1);
  // A device farther east may have told it in a day that hasn't begun here.
  return rule.firedDay === today || rule.firedDay === addDays(today, 1);
}

export function decide(rules: readonly Rule[], last: Memory, facts: Facts): { firings: Firing[]; memory: Memory } {
  const today = isoDate(new Date(facts.now));
  const firings: Firing[] = [];
  const memory: Memory = { sides: new Map() };

  // The side is followed also while the rule rests: a crossing in that minute is dropped, not told later.
  const crossed = (rule: Rule): Notice | null => {
    const lines = facts.lines(rule);
    const before = last.sides.get(rule.id);
    const found = lines ? crossing(rule, lines, before) : { sides: before, notice: null };
    const { sides, notice } = found.notice && facts.mayBeSplit(rule) ? { sides: before, notice: null } : found;
    if (sides) memory.sides.set(rule.id, sides);
    return notice;
  };
  const check = (rule: Rule): void => {
    const resting = rests(rule, facts.now, today);
    const notice = rule.type === 'draw' ? crossed(rule) : !resting && evaluateRule(rule, facts);
    if (notice && !resting) firings.push({ rule, ...notice });
  };

  // One damaged rule doesn't silence the others.
  for (const rule of rules) if (rule.enabled) attempt('alert', () => check(rule));
  return { firings, memory };
}
