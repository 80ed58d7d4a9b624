/**
 * Sends alerts when Bitcoin's mining difficulty was adjusted, and when the flows of the Bitcoin funds are known for a
 * new day.
 */
import { waitUntilAutomaticDiaryEditsAllowed } from '../../app/automatic-edits';
import { saveDiaryLater } from '../../app/save';
import type { NotificationText, StoredAlertRule } from '../../diary/document/alert-records';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { MINUTE } from '../../foundation/time/durations';
import { isRecord } from '../../foundation/type-guards';
import { formatMillions } from '../../market/datasets/texts';
import { markets } from '../../market/markets';
import { fireAlert } from '../firing/fire';
import { lastSeenMarketNews, type LastSeenMarketNews } from '../host-job/last-seen';
import { listEnabledRulesOfTypes } from '../rules/rule-list';
import { createRestartableAlertTimer } from './tick-timer';
import { formatDate } from '../../foundation/time/date-text';
import { formatPercent, formatNumber } from '../../foundation/text/numbers';

/**
 * The fields that are used from the summaries of two data sources: the mining difficulty and the flows of Bitcoin
 * funds.
 */
interface MarketNewsSummary {
  last?: { height?: number | null; d?: string | null; change?: number | null; difficulty?: number | null } | null;
  difficulty?: number | null;
  d?: string | null;
  /** The total flow of the Bitcoin funds on the day, in millions of dollars. */
  total?: number | null;
}

type MarketNewsSources = readonly { id: string; summary?: unknown }[];

let runningCheck: Promise<number> | null = null;

function findSummary(sources: MarketNewsSources, sourceId: string): MarketNewsSummary {
  return sources.find(({ id }) => id === sourceId)?.summary ?? {};
}

/**
 * Returns the latest difficulty adjustment and the latest day with known fund flows. They are stored to recognise news
 * at the next check.
 */
export function getLatestMarketNews(sources: MarketNewsSources): LastSeenMarketNews {
  const { last } = findSummary(sources, 'difficulty');
  const { d, total } = findSummary(sources, 'etf');
  return { diff: last ? String(last.height || last.d || '') : null, etf: d && total != null ? d : null };
}

/**
 * Whether the day's total flow of the Bitcoin funds has the rule's direction and at least its minimum, which is given
 * in millions of dollars.
 */
export function shouldReportFundFlow(
  { dir, min }: Pick<StoredAlertRule, 'dir' | 'min'>,
  { total }: MarketNewsSummary,
): boolean {
  if (total == null || !Number.isFinite(total)) return false;
  return (dir !== 'in' || total > 0) && (dir !== 'out' || total < 0) && Math.abs(total) >= (min ?? 0);
}

function createFundFlowText({ d, total }: MarketNewsSummary): NotificationText {
  const flow = total ?? 0;
  const v = formatMillions(Math.abs(flow), false);
  return {
    title: flow < 0 ? T('Bitcoin-ETF: отток {v} за день', { v }) : T('Bitcoin-ETF: приток {v} за день', { v }),
    body: T('{d} · итог по спотовым фондам США', { d: formatDate(d, 'short') }),
  };
}

function createDifficultyText({ last, difficulty }: MarketNewsSummary): NotificationText {
  const v = formatNumber((last?.difficulty || difficulty || 0) / 1e12, 2);
  return {
    title: T('Сложность сети пересчитана: {c}', { c: formatPercent(last?.change) }),
    body: T('Новая сложность {v} T · {d}', { v, d: formatDate(last?.d, 'short') }),
  };
}

/** Creates the notification text for a difficulty adjustment (`mkDiff`) or for the fund flows of a day (`mkEtf`). */
export function createMarketNewsText(kind: 'mkDiff' | 'mkEtf', summary: MarketNewsSummary): NotificationText {
  return kind === 'mkEtf' ? createFundFlowText(summary) : createDifficultyText(summary);
}

async function checkMarketNews(): Promise<number> {
  await waitUntilAutomaticDiaryEditsAllowed();
  if (!store.leads()) return 0;
  const hasRules = listEnabledRulesOfTypes('mkDiff', 'mkEtf').length > 0;
  if (!hasRules) lastSeenMarketNews.clear();
  if (!hasRules || !QZ.server?.enabled()) return 0;

  const { items } = await markets.fetchList();
  if (!store.leads()) return 0;
  const [latest, seen] = [getLatestMarketNews(items), lastSeenMarketNews.read()];
  if (!isRecord(seen)) {
    lastSeenMarketNews.write(latest);
    return 0;
  }

  const [difficulty, flows] = [findSummary(items, 'difficulty'), findSummary(items, 'etf')];
  const isDifficultyAdjusted = Boolean(latest.diff && seen.diff && latest.diff !== seen.diff);
  const hasNewFundDay = latest.etf !== null && latest.etf > (seen.etf ?? '');
  const matchingRules = [
    ...(isDifficultyAdjusted ? listEnabledRulesOfTypes('mkDiff') : []),
    ...(hasNewFundDay ? listEnabledRulesOfTypes('mkEtf').filter((rule) => shouldReportFundFlow(rule, flows)) : []),
  ];
  for (const rule of matchingRules) {
    const { title, body } = rule.type === 'mkEtf' ? createFundFlowText(flows) : createDifficultyText(difficulty);
    fireAlert(rule, title, body);
    rule.lastFired = Date.now();
  }
  lastSeenMarketNews.write({ diff: latest.diff || seen.diff, etf: hasNewFundDay ? latest.etf : seen.etf });
  if (matchingRules.length > 0) saveDiaryLater();
  return matchingRules.length;
}

/**
 * Checks whether there is a new Bitcoin mining difficulty or new figures of the Bitcoin funds, and sends the alerts
 * about them. Returns how many rules have fired; 0 also if the check has failed. A call while a check is running
 * returns the same promise.
 */
export function checkMarketNewsAlerts(): Promise<number> {
  runningCheck ??= checkMarketNews()
    .catch(() => 0)
    .finally(() => (runningCheck = null));
  return runningCheck;
}

const startTimer = createRestartableAlertTimer(checkMarketNewsAlerts, 'QZ_MK_ALERT_MS', 10 * MINUTE);

/**
 * Checks the alerts on Bitcoin's mining difficulty and on the Bitcoin funds now, and starts or restarts the timer for
 * further checks.
 */
export function startMarketNewsAlertChecks(): void {
  void checkMarketNewsAlerts();
  startTimer();
}
