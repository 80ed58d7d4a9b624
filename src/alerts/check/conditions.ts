/** The condition of each type of rule, and the text of its notification. */
import type { NotificationText, StoredAlertRule, AlertType } from '../../diary/document/alert-records';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { formatUsd, formatMoney } from '../../foundation/text/money';
import { formatPrice, formatNumber, formatPercent, formatWeightAsPercentNumber } from '../../foundation/text/numbers';
import { getUnambiguousRuleAssetId, isRuleForOtherPortfolio, getRuleTicker } from '../rules/rule-subject';
import {
  describeAlertRule,
  formatSharpMoveValue,
  getSharpMoveSubjectName,
  DEFAULT_SUMMARY_TIME,
  formatTimeWindow,
} from '../rules/rule-texts';
import type { RuleCheckContext, PriceMove, PlanRow } from './types';

type RuleCondition = (rule: StoredAlertRule, context: RuleCheckContext) => NotificationText | null;

/** Tolerance for rounding errors: 103 ÷ 100 − 1 may be slightly less than 3 %. */
const ROUNDING_TOLERANCE = 1e-9;

const formatDollars = (usd: number | null): string => formatMoney(usd, 'USD');
const formatPnl = ({ pnl }: LiveView): string => (Number(pnl) > 0 ? '+' : '') + formatDollars(pnl);
const formatCondition = (rule: StoredAlertRule): string => T('Условие: {c}', { c: describeAlertRule(rule) });

function isThresholdReached({ cond, value = NaN }: StoredAlertRule, now: number): boolean {
  return cond === 'below' ? now <= value : now >= value;
}

/** Whether a change, given as a fraction, reaches the rule's percentage in the rule's direction. */
function isChangeLargeEnough({ dir, value = NaN }: Pick<StoredAlertRule, 'dir' | 'value'>, change: number): boolean {
  const changeInDirection = dir === 'up' ? change : dir === 'down' ? -change : Math.abs(change);
  return changeInDirection * 100 + ROUNDING_TOLERANCE >= value;
}

/**
 * Creates a condition on the whole portfolio. It never holds for an empty portfolio, or while the portfolio's value
 * isn't complete enough for alerts.
 */
function createPortfolioCondition(
  evaluateCondition: (rule: StoredAlertRule, live: LiveView, context: RuleCheckContext) => NotificationText | null,
): RuleCondition {
  return (rule, context) =>
    context.live && context.live.usd > 0 && context.isPortfolioValueReady
      ? evaluateCondition(rule, context.live, context)
      : null;
}

/**
 * Creates a condition on today's change. The condition doesn't hold while the closing prices of the day before may be
 * missing. The change is calculated even then, because a large one starts the check for a share split.
 */
function createDailyCondition(evaluateCondition: RuleCondition): RuleCondition {
  return (rule, context) => {
    const notice = evaluateCondition(rule, context);
    return context.isAwaitingDayClose ? null : notice;
  };
}

const price: RuleCondition = (rule, context) => {
  const p = context.getPrice(rule);
  if (!p || !isThresholdReached(rule, p) || context.isStockSplitSuspected(rule)) return null;
  // A repeating alert has already reported the price of the last session.
  if (rule.firedDay && context.isStockUntradedAfter(rule, rule.firedDay)) return null;
  return { title: T('{t}: цена {p} $', { t: getRuleTicker(rule), p: formatPrice(p) }), body: formatCondition(rule) };
};

const assetDay: RuleCondition = (rule, context) => {
  const held = context.live?.a[getUnambiguousRuleAssetId(rule) ?? ''];
  const price = context.getPrice(rule);
  if (!price || (held && (!held.live || held.prevP === 0))) return null;
  // For an asset that wasn't held at the last close, the market's own change of the day counts, as on the screens.
  const change = held?.prevP
    ? held.p / context.adjustClosingPriceForSplit(rule, held.prevP) - 1
    : context.getMarketDayChange(rule);
  if (change === null || !isChangeLargeEnough(rule, change) || context.isStockSplitSuspected(rule)) return null;
  return {
    title: T('{t}: {c} за день', { t: getRuleTicker(rule), c: formatPercent(change) }),
    body: held
      ? T('Цена {p} $ · стоимость {v}', { p: formatPrice(held.p), v: formatDollars(held.v) })
      : T('Сейчас: {v}', { v: formatUsd(price) }),
  };
};

const value = createPortfolioCondition((rule, { usd }, { portfolioId }) => {
  if (isRuleForOtherPortfolio(rule, portfolioId) || !isThresholdReached(rule, usd)) return null;
  return { title: T('Портфель: {v}', { v: formatDollars(usd) }), body: formatCondition(rule) };
});

const pnlDay = createPortfolioCondition((rule, live) => {
  if (!isChangeLargeEnough(rule, live.ret)) return null;
  return {
    title: T('Портфель {c} за день', { c: formatPercent(live.ret) }),
    body: `${formatPnl(live)} · ${formatDollars(live.usd)}`,
  };
});

const plan = createPortfolioCondition((rule, live, context) => {
  let farthestRow: PlanRow | undefined;
  for (const row of context.listPlanRows(live)) {
    if (row.plan && (!farthestRow || Math.abs(row.dev) > Math.abs(farthestRow.dev) + ROUNDING_TOLERANCE))
      farthestRow = row;
  }
  if (!farthestRow || !isChangeLargeEnough({ value: rule.value }, farthestRow.dev)) return null;
  return {
    title: T('«{c}» отклонилась от плана', { c: T(farthestRow.name) }),
    body: T('Факт {f}, план {p}', {
      f: `${formatNumber(farthestRow.share * 100, 1)}%`,
      p: `${formatWeightAsPercentNumber(farthestRow.plan)}%`,
    }),
  };
});

const summary = createPortfolioCondition(({ time }, live, { now }) => {
  const [hours = 0, minutes = 0] = (time || DEFAULT_SUMMARY_TIME).split(':').map(Number);
  const clock = new Date(now);
  if (!(clock.getHours() * 60 + clock.getMinutes() >= hours * 60 + minutes)) return null;
  return {
    title: T('Итоги дня: {v}', { v: formatDollars(live.usd) }),
    body: T('За день {p} ({r})', { p: formatPnl(live), r: formatPercent(live.ret) }),
  };
});

/**
 * Returns the rise or the fall if it is large enough for the rule, and null if neither is. If both are, returns the
 * larger one, or the rise if they are equal.
 */
function findMatchingChange(rule: StoredAlertRule, { up, down }: PriceMove): number | null {
  const [rose, fell] = [isChangeLargeEnough(rule, up), isChangeLargeEnough(rule, down)];
  if (fell && (!rose || -down > up + ROUNDING_TOLERANCE)) return down;
  return rose ? up : null;
}

const jump: RuleCondition = (rule, context) => {
  const move = Number(rule.value) > 0 ? context.getMove(rule) : null;
  const change = move && findMatchingChange(rule, move);
  if (!move || !change || context.isStockSplitSuspected(rule)) return null;
  return {
    title: T('{n}: {c} за {w}', {
      n: getSharpMoveSubjectName(rule),
      c: formatPercent(change),
      w: formatTimeWindow(rule.window),
    }),
    body: T('Сейчас {v} · было {r}', {
      v: formatSharpMoveValue(rule, move.cur),
      r: formatSharpMoveValue(rule, change > 0 ? move.lo : move.hi),
    }),
  };
};

/**
 * The condition of each type of alert rule. Null for types that aren't checked here: a drawing's alert also needs the
 * previous price, and alerts on liquidations and market news have timers of their own. For `myMoves`, rules of the type
 * `jump` are generated before the check.
 */
const CONDITIONS_BY_TYPE: ReadonlyMap<string, RuleCondition | null> = new Map(
  Object.entries({
    price,
    assetDay: createDailyCondition(assetDay),
    value,
    pnlDay: createDailyCondition(pnlDay),
    plan,
    summary: createDailyCondition(summary),
    jump,
    myMoves: null,
    liq: null,
    mkDiff: null,
    mkEtf: null,
    draw: null,
  } satisfies Record<AlertType, RuleCondition | null>),
);

export function evaluateRuleCondition(rule: StoredAlertRule, context: RuleCheckContext): NotificationText | null {
  return CONDITIONS_BY_TYPE.get(rule.type)?.(rule, context) ?? null;
}
