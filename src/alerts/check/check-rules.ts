/**
 * Decides which alert rules fire, without changing the rules. Also returns on which side of each drawing's lines the
 * price is, because the next check compares this with the new price.
 */
import { runOrLogError } from '../../app/run-or-log-error';
import type { NotificationText, StoredAlertRule } from '../../diary/document/alert-records';
import type { Day, EpochMilliseconds } from '../../diary/types';
import { addDays, formatIsoDay } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { getRuleWindowMinutes } from '../rules/rule-subject';
import { evaluateRuleCondition } from './conditions';
import { detectDrawingLineCrossing } from './crossing';
import { startOfMinute } from './watched-value-samples';
import type { RuleCheckContext, FiredAlert, CrossingMemory } from './types';

const MIN_COOLDOWN_MINUTES = 15;

/**
 * Whether the rule has fired too recently to fire again. For a rule that can fire several times a day, a last firing in
 * the future is ignored, because the device's clock was probably set back.
 */
function isCoolingDown(rule: StoredAlertRule, now: EpochMilliseconds, today: Day): boolean {
  const hasFiredWithin = (minutes: number): boolean => {
    const elapsed = now - (rule.lastFired || -Infinity);
    return elapsed >= 0 && elapsed < minutes * MINUTE;
  };
  if (rule.type === 'jump') {
    // The minute in which the rule fired stays inside the window for one minute more, and may contain the whole move
    // that was reported.
    const isMoveStillInWindow =
      startOfMinute(now) - startOfMinute(rule.lastFired ?? 0) === getRuleWindowMinutes(rule) * MINUTE;
    return isMoveStillInWindow || hasFiredWithin(Math.max(MIN_COOLDOWN_MINUTES, getRuleWindowMinutes(rule)));
  }
  if (rule.type === 'draw') return hasFiredWithin(1);
  // Another device, in a time zone farther east, may have fired the rule on a day that hasn't begun here.
  return rule.firedDay === today || rule.firedDay === addDays(today, 1);
}

export function findFiredAlerts(
  rules: readonly StoredAlertRule[],
  previousMemory: CrossingMemory,
  context: RuleCheckContext,
): { firings: FiredAlert[]; memory: CrossingMemory } {
  const today = formatIsoDay(new Date(context.now));
  const firings: FiredAlert[] = [];
  const memory: CrossingMemory = { sides: new Map() };

  // The price's side of each line is also recorded while the rule is cooling down. A crossing during the cooldown is
  // therefore dropped and not reported later.
  const checkCrossing = (rule: StoredAlertRule): NotificationText | null => {
    const lines = context.getDrawingLines(rule);
    const before = previousMemory.sides.get(rule.id);
    const found = lines ? detectDrawingLineCrossing(rule, lines, before) : { sides: before, notice: null };
    const { sides, notice } =
      found.notice && context.isStockSplitSuspected(rule) ? { sides: before, notice: null } : found;
    if (sides) memory.sides.set(rule.id, sides);
    return notice;
  };
  const checkRule = (rule: StoredAlertRule): void => {
    const isOnCooldown = isCoolingDown(rule, context.now, today);
    const notice = rule.type === 'draw' ? checkCrossing(rule) : !isOnCooldown && evaluateRuleCondition(rule, context);
    if (notice && !isOnCooldown) firings.push({ rule, ...notice });
  };

  // An error in one damaged rule must not stop the others.
  for (const rule of rules) if (rule.enabled) runOrLogError('alert', () => checkRule(rule));
  return { firings, memory };
}
