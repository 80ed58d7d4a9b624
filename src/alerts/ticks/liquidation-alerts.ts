/** Checks the server's feed of liquidations for those that match an alert rule. */
import { waitUntilAutomaticDiaryEditsAllowed } from '../../app/automatic-edits';
import { saveDiaryLater } from '../../app/save';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE, SECOND } from '../../foundation/time/durations';
import { liq } from '../../market/liq';
import type { LiquidationFeed } from '../../market/liquidations/types';
import { fireAlert } from '../firing/fire';
import { lastSeenLiquidation } from '../host-job/last-seen';
import { listEnabledRulesOfTypes } from '../rules/rule-list';
import { createRestartableAlertTimer } from './tick-timer';

const COOLDOWN = 30 * SECOND;
const MAX_EVENT_AGE = 10 * MINUTE;
const MAX_PAGES = 5;

let runningChecks: Promise<unknown> = Promise.resolve();

const getLastSeenId = (): number => Math.max(0, Number(lastSeenLiquidation.read()) || 0);

/**
 * Returns the liquidations after the given id, oldest first. Requests up to `MAX_PAGES` pages, because a sharp fall of
 * the market can cause more liquidations than one page contains.
 */
async function fetchLiquidationsAfter(lastSeenId: number, min: number): Promise<LiquidationFeed> {
  let feed = await liq.feed([`after=${lastSeenId}`, 'limit=200', `min=${min}`]);
  for (let page = 1; feed.more && page < MAX_PAGES; page++) {
    const nextPage = await liq.feed([`after=${feed.items.at(-1)?.id ?? lastSeenId}`, 'limit=200', `min=${min}`]);
    feed = { ...nextPage, items: [...feed.items, ...nextPage.items] };
  }
  return feed;
}

async function checkNewLiquidations(): Promise<number> {
  await waitUntilAutomaticDiaryEditsAllowed();
  if (!store.leads()) return 0;
  const rules = listEnabledRulesOfTypes('liq');
  if (rules.length === 0) lastSeenLiquidation.clear();
  if (rules.length === 0 || !QZ.server?.enabled()) return 0;
  // While a rule is cooling down, new liquidations stay on the server. The next check then reports them in one alert.
  if (rules.some(({ lastFired }) => !isOlderThan(lastFired, COOLDOWN))) return 0;

  const lastSeenId = getLastSeenId();
  const lowestMinimum = Math.min(...rules.map(({ min }) => Number(min) || 0));
  const feed = await (lastSeenId ? fetchLiquidationsAfter(lastSeenId, lowestMinimum) : liq.feed(['limit=1']));
  // If another tab or the background job has checked the feed in the meantime, this response is ignored.
  if (!store.leads() || getLastSeenId() !== lastSeenId) return 0;
  const { items = [], last, more, gap, now = Date.now() } = feed;
  // Nothing is reported by the first check, after a long interruption, or when the server's ids have started again.
  // Only the last id is stored.
  if (!lastSeenId || gap || last < lastSeenId) {
    lastSeenLiquidation.write(last || 0);
    return 0;
  }

  const recentEvents = items.filter(({ at }) => now - at <= MAX_EVENT_AGE);
  let firedCount = 0;
  for (const rule of listEnabledRulesOfTypes('liq')) {
    const events = recentEvents.filter((event) => liq.matches(rule, event));
    if (events.length === 0) continue;
    const { title, body } = liq.alertText(rule, events);
    fireAlert(rule, title, body);
    rule.lastFired = Date.now();
    firedCount++;
  }
  // If there are more liquidations than the maximum number of pages holds, the rest are skipped.
  lastSeenLiquidation.write((!more && items.at(-1)?.id) || last || lastSeenId);
  if (firedCount > 0) saveDiaryLater();
  return firedCount;
}

/**
 * Checks the liquidations since the last check. Checks run one after another. Returns how many rules have fired; never
 * fails.
 */
export function checkLiquidationAlerts(): Promise<number> {
  const firedCount = runningChecks.then(checkNewLiquidations).catch(() => 0);
  runningChecks = firedCount;
  return firedCount;
}

/** Starts or restarts the timer that regularly calls `checkLiquidationAlerts`. */
export const startLiquidationAlertChecks = createRestartableAlertTimer(
  checkLiquidationAlerts,
  'QZ_LIQ_ALERT_MS',
  15 * SECOND,
);
