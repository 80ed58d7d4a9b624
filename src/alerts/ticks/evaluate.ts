/** The pass over all rules at the end of every tick of the prices. */
import { isAutomaticWorkAllowed } from '../../app/automatic-work';
import { save } from '../../app/save';
import { state } from '../../app/state';
import type { NotificationText, StoredAlertRule } from '../../diary/document/alert-records';
import type { LiveView } from '../../diary/types';
import { store } from '../../foundation/store';
import { checkRules } from '../check/check-rules';
import { createCheckContext } from '../check/check-context';
import { crossingMemory } from '../check/crossing-memory';
import { pruneDraw, watchDraw } from '../edits/drawing-alerts';
import { adjustLevelsForSplits } from '../edits/split-levels';
import { fire, markRuleFired } from '../firing/fire';
import { sync } from '../host-job/sync';
import { active } from '../rules/my-moves';

/** What a rule would say now, had it never fired. */
export function check(rule: StoredAlertRule, live: LiveView | null): NotificationText | null {
  const [firing] = checkRules(
    [{ ...rule, enabled: true, lastFired: 0, firedDay: null }],
    crossingMemory,
    createCheckContext(live),
  ).firings;
  return firing ? { title: firing.title, body: firing.body } : null;
}

/** Without a view the diary is empty: prices and drawings are checked all the same. */
export function evaluate(live: LiveView | null): void {
  watchDraw();
  // Another tab checks, and tells of the crossings that happen meanwhile.
  if (!store.leads()) return crossingMemory.sides.clear();
  if (state.online !== true || !isAutomaticWorkAllowed()) return;

  const moved = [pruneDraw(), adjustLevelsForSplits()].includes(true);
  const facts = createCheckContext(live);
  const { firings, memory: next } = checkRules(active(), crossingMemory, facts);
  Object.assign(crossingMemory, next);
  for (const { rule, title, body } of firings) {
    fire(rule, title, body);
    markRuleFired(rule, facts.now);
  }
  if (!moved && firings.length === 0) return;
  save();
  sync();
}
