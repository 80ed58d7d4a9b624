/** The check itself: rules, their memory and the facts of a moment give what fires and the next memory. It changes nothing. */
import { attempt } from '../../app/attempt';
import type { NotificationText, StoredAlertRule } from '../../diary/document/alert-records';
import type { Day, EpochMilliseconds } from '../../diary/types';
import { addDays, isoDate } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { getWindowMinutes } from '../rules/subjects';
import { evaluateRule } from './conditions';
import { detectLineCrossing } from './crossing';
import { startOfMinute } from './samples';
import type { CheckContext, FiredAlert, CrossingMemory } from './types';

/** Minutes. */
const LEAST_REST = 15;

/** Whether it has fired too lately to fire again. A firing that is still to come was before the clock was put back. */
function rests(rule: StoredAlertRule, now: EpochMilliseconds, today: Day): boolean {
  const within = (minutes: number): boolean => {
    const passed = now - (rule.lastFired || -Infinity);
    return passed >= 0 && passed < minutes * MINUTE;
  };
  if (rule.type === 'jump') {
    // The minute of the firing is the window's first for one minute more, and may hold all of the move that was told.
    const stillSeen = startOfMinute(now) - startOfMinute(rule.lastFired ?? 0) === getWindowMinutes(rule) * MINUTE;
    return stillSeen || within(Math.max(LEAST_REST, getWindowMinutes(rule)));
  }
  if (rule.type === 'draw') return within(1);
  // A device farther east may have told it in a day that hasn't begun here.
  return rule.firedDay === today || rule.firedDay === addDays(today, 1);
}

export function checkRules(
  rules: readonly StoredAlertRule[],
  last: CrossingMemory,
  facts: CheckContext,
): { firings: FiredAlert[]; memory: CrossingMemory } {
  const today = isoDate(new Date(facts.now));
  const firings: FiredAlert[] = [];
  const memory: CrossingMemory = { sides: new Map() };

  // The side is followed also while the rule rests: a crossing in that minute is dropped, not told later.
  const crossed = (rule: StoredAlertRule): NotificationText | null => {
    const lines = facts.lines(rule);
    const before = last.sides.get(rule.id);
    const found = lines ? detectLineCrossing(rule, lines, before) : { sides: before, notice: null };
    const { sides, notice } = found.notice && facts.mayBeSplit(rule) ? { sides: before, notice: null } : found;
    if (sides) memory.sides.set(rule.id, sides);
    return notice;
  };
  const check = (rule: StoredAlertRule): void => {
    const resting = rests(rule, facts.now, today);
    const notice = rule.type === 'draw' ? crossed(rule) : !resting && evaluateRule(rule, facts);
    if (notice && !resting) firings.push({ rule, ...notice });
  };

  // One damaged rule doesn't silence the others.
  for (const rule of rules) if (rule.enabled) attempt('alert', () => check(rule));
  return { firings, memory };
}
