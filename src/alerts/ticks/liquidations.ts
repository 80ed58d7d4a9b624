/** Checks the server's feed of liquidations for those that match an alert rule. */
import { whenAutomaticWorkAllowed } from '../../app/automatic-work';
import { save } from '../../app/save';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE, SECOND } from '../../foundation/time/durations';
import { liq } from '../../market/liq';
import type { LiquidationFeed } from '../../market/liquidations/types';
import { fire } from '../firing/fire';
import { lastSeenLiquidation } from '../host-job/last-seen';
import { listEnabledRules } from '../rules/list';
import { createTickTimer } from './timer';

const REST = 30 * SECOND;
const NO_NEWS = 10 * MINUTE;
const MOST_PAGES = 5;

let queue: Promise<unknown> = Promise.resolve();

const seen = (): number => Math.max(0, Number(lastSeenLiquidation.read()) || 0);

/** Returns the liquidations after the given id, oldest first. While the market falls, they may need several pages. */
async function since(mark: number, min: number): Promise<LiquidationFeed> {
  let all = await liq.feed([`after=${mark}`, 'limit=200', `min=${min}`]);
  for (let page = 1; all.more && page < MOST_PAGES; page++) {
    const next = await liq.feed([`after=${all.items.at(-1)?.id ?? mark}`, 'limit=200', `min=${min}`]);
    all = { ...next, items: [...all.items, ...next.items] };
  }
  return all;
}

async function look(): Promise<number> {
  await whenAutomaticWorkAllowed();
  if (!store.leads()) return 0;
  const rules = listEnabledRules('liq');
  if (rules.length === 0) lastSeenLiquidation.forget();
  if (rules.length === 0 || !QZ.server?.enabled()) return 0;
  // While a rule is cooling down, new liquidations stay on the server. The next check then reports them in one alert.
  if (rules.some(({ lastFired }) => !isOlderThan(lastFired, REST))) return 0;

  const mark = seen();
  const least = Math.min(...rules.map(({ min }) => Number(min) || 0));
  const answer = await (mark ? since(mark, least) : liq.feed(['limit=1']));
  // Another tab or the background job has checked the feed in the meantime.
  if (!store.leads() || seen() !== mark) return 0;
  const { items = [], last, more, gap, now = Date.now() } = answer;
  // Nothing is reported by the first check, after a long interruption, or when the server's ids have started again.
  // Only the last id is stored.
  if (!mark || gap || last < mark) {
    lastSeenLiquidation.write(last || 0);
    return 0;
  }

  const news = items.filter(({ at }) => now - at <= NO_NEWS);
  let fired = 0;
  for (const rule of listEnabledRules('liq')) {
    const events = news.filter((event) => liq.matches(rule, event));
    if (events.length === 0) continue;
    const { title, body } = liq.alertText(rule, events);
    fire(rule, title, body);
    rule.lastFired = Date.now();
    fired++;
  }
  // If there are more liquidations than the maximum number of pages holds, the rest are skipped.
  lastSeenLiquidation.write((!more && items.at(-1)?.id) || last || mark);
  if (fired > 0) save();
  return fired;
}

/** Checks run one after another. Returns how many rules have fired; never fails. */
export function liqTick(): Promise<number> {
  const fired = queue.then(look).catch(() => 0);
  queue = fired;
  return fired;
}

export const startLiq = createTickTimer(liqTick, 'QZ_LIQ_ALERT_MS', 15 * SECOND);
