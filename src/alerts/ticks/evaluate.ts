/** The pass over all rules at the end of every tick of the prices. */
import { isAutomaticWorkAllowed } from '../../app/automatic-work';
import { save } from '../../app/save';
import { state } from '../../app/state';
import type { Notice, Rule } from '../../diary/document/alert-records';
import type { LiveView } from '../../diary/types';
import { store } from '../../foundation/store';
import { decide } from '../check/decide';
import { factsOf } from '../check/facts';
import { memory } from '../check/memory';
import { pruneDraw, watchDraw } from '../edits/drawings';
import { followSplits } from '../edits/split-levels';
import { fire, noteFired } from '../firing/fire';
import { sync } from '../host-job/sync';
import { active } from '../rules/my-moves';

/** What a rule would say now, had it never fired. */
export function check(rule: Rule, live: LiveView | null): Notice | null {
  const [firing] = decide([{ ...rule, enabled: true, lastFired: 0, firedDay: null }], memory, factsOf(live)).firings;
  return firing ? { title: firing.title, body: firing.body } : null;
}

/** Without a view the diary is empty: prices and drawings are checked all the same. */
export function evaluate(live: LiveView | null): void {
  watchDraw();
  // Another tab checks, and tells of the crossings that happen meanwhile.
  if (!store.leads()) return memory.sides.clear();
  if (state.online !== true || !isAutomaticWorkAllowed()) return;

  const moved = [pruneDraw(), followSplits()].includes(true);
  const facts = factsOf(live);
  const { firings, memory: next } = decide(active(), memory, facts);
  Object.assign(memory, next);
  for (const { rule, title, body } of firings) {
    fire(rule, title, body);
    noteFired(rule, facts.now);
  }
  if (!moved && firings.length === 0) return;
  save();
  sync();
}
