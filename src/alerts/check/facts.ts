/** The running app as the check sees it. */
import type { Rule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { assetOf, openPortfolio } from '../rules/subjects';
import { linesOf } from './lines';
import { move } from './move';
import { isSettled } from './portfolio';
import type { Facts } from './types';
import { priceEntry } from './watched';

function priceOf(rule: Rule, live: LiveView | null): number | null {
  const held = live?.a[rule.asset ?? ''];
  if (held) return held.live ? held.p : null;
  const asset = assetOf(rule);
  const entry = asset && priceEntry(asset);
  return entry && !entry.late ? entry.p : null;
}

export function factsOf(live: LiveView | null): Facts {
  const now = Date.now();
  return {
    now,
    pf: openPortfolio(),
    live,
    settled: live !== null && isSettled(live),
    price: (rule) => priceOf(rule, live),
    move: (rule) => move(rule, live),
    lines: (rule) => linesOf(rule, now),
    plan: (view) => engine.allocation(view).rows,
  };
}
