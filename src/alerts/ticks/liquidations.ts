/** Looks through the server's feed of liquidations for those that a rule asks for. */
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

/** Oldest first. A market that falls fills several answers in half a minute. */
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
  // What comes while a rule rests waits at the server for the next look, which tells all of it at once.
  if (rules.some(({ lastFired }) => !isOlderThan(lastFired, REST))) return 0;

  const mark = seen();
  const least = Math.min(...rules.map(({ min }) => Number(min) || 0));
  const answer = await (mark ? since(mark, least) : liq.feed(['limit=1']));
  // Another tab, or the host's job, has looked meanwhile.
  if (!store.leads() || seen() !== mark) return 0;
  const { items = [], last, more, gap, now = Date.now() } = answer;
  // The first look only remembers; so does one after a long break, or at a server whose count has begun anew.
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
  // What even several answers don't hold isn't caught up with.
  lastSeenLiquidation.write((!more && items.at(-1)?.id) || last || mark);
  if (fired > 0) save();
  return fired;
}

/** One look at a time. Answers how many rules fired; never fails. */
export function liqTick(): Promise<number> {
  const fired = queue.then(look).catch(() => 0);
  queue = fired;
  return fired;
}

export const startLiq = createTickTimer(liqTick, 'QZ_LIQ_ALERT_MS', 15 * SECOND);
