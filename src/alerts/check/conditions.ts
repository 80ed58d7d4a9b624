/** The condition of each type of rule, and the text of its notification. */
import type { NotificationText, StoredAlertRule, AlertType } from '../../diary/document/alert-records';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { formatUsd, formatMoney } from '../../foundation/text/money';
import { fmtPrice, num, pct } from '../../foundation/text/numbers';
import { getRuleAssetIdInOpenDiary, isForOtherPortfolio, tickerOf } from '../rules/subjects';
import { describe, fmtJump, jumpName, DEFAULT_SUMMARY_TIME, windowLabel } from '../rules/texts';
import type { CheckContext, PriceMove, PlanRow } from './types';

type Condition = (rule: StoredAlertRule, context: CheckContext) => NotificationText | null;

/** Tolerance for rounding errors: 103 ÷ 100 − 1 may be slightly less than 3 %. */
const HAIR = 1e-9;

const dollars = (usd: number | null): string => formatMoney(usd, 'USD');
const income = ({ pnl }: LiveView): string => (Number(pnl) > 0 ? '+' : '') + dollars(pnl);
const condition = (rule: StoredAlertRule): string => T('Условие: {c}', { c: describe(rule) });

function reached({ cond, value = NaN }: StoredAlertRule, now: number): boolean {
  return cond === 'below' ? now <= value : now >= value;
}

/** Whether a change, given as a fraction, reaches the rule's percentage in the rule's direction. */
function passes({ dir, value = NaN }: Pick<StoredAlertRule, 'dir' | 'value'>, change: number): boolean {
  const changeInDirection = dir === 'up' ? change : dir === 'down' ? -change : Math.abs(change);
  return changeInDirection * 100 + HAIR >= value;
}

/** A condition on the whole portfolio. It never holds for an empty portfolio or while prices are missing. */
function ofPortfolio(
  evaluateCondition: (rule: StoredAlertRule, live: LiveView, context: CheckContext) => NotificationText | null,
): Condition {
  return (rule, context) =>
    context.live && context.live.usd > 0 && context.settled ? evaluateCondition(rule, context.live, context) : null;
}

/**
 * A condition on the change of the day, which needs the closing prices of the day before. It is evaluated even while
 * they are missing, because this starts the check for a share's split.
 */
function ofDay(evaluateCondition: Condition): Condition {
  return (rule, context) => {
    const notice = evaluateCondition(rule, context);
    return context.awaitsClose ? null : notice;
  };
}

const price: Condition = (rule, context) => {
  const p = context.price(rule);
  if (!p || !reached(rule, p) || context.mayBeSplit(rule)) return null;
  return { title: T('{t}: цена {p} $', { t: tickerOf(rule), p: fmtPrice(p) }), body: condition(rule) };
};

const assetDay: Condition = (rule, context) => {
  const held = context.live?.a[getRuleAssetIdInOpenDiary(rule) ?? ''];
  const price = context.price(rule);
  if (!price || (held && (!held.live || held.prevP === 0))) return null;
  // For an asset that wasn't held at the last close, the market's own change of the day counts, as on the screens.
  const change = held?.prevP ? held.p / context.inNewUnits(rule, held.prevP) - 1 : context.marketDay(rule);
  if (change === null || !passes(rule, change) || context.mayBeSplit(rule)) return null;
  return {
    title: T('{t}: {c} за день', { t: tickerOf(rule), c: pct(change) }),
    body: held
      ? T('Цена {p} $ · стоимость {v}', { p: fmtPrice(held.p), v: dollars(held.v) })
      : T('Сейчас: {v}', { v: formatUsd(price) }),
  };
};

const value = ofPortfolio((rule, { usd }, { pf: portfolioId }) => {
  if (isForOtherPortfolio(rule, portfolioId) || !reached(rule, usd)) return null;
  return { title: T('Портфель: {v}', { v: dollars(usd) }), body: condition(rule) };
});

const pnlDay = ofPortfolio((rule, live) => {
  if (!passes(rule, live.ret)) return null;
  return { title: T('Портфель {c} за день', { c: pct(live.ret) }), body: `${income(live)} · ${dollars(live.usd)}` };
});

const plan = ofPortfolio((rule, live, context) => {
  let farthestRow: PlanRow | undefined;
  for (const row of context.plan(live)) {
    if (row.plan && (!farthestRow || Math.abs(row.dev) > Math.abs(farthestRow.dev) + HAIR)) farthestRow = row;
  }
  if (!farthestRow || !passes({ value: rule.value }, farthestRow.dev)) return null;
  return {
    title: T('«{c}» отклонилась от плана', { c: T(farthestRow.name) }),
    body: T('Факт {f}, план {p}', {
      f: `${num(farthestRow.share * 100, 1)}%`,
      p: `${num(farthestRow.plan * 100, 0)}%`,
    }),
  };
});

const summary = ofPortfolio(({ time }, live, { now }) => {
  const [hours = 0, minutes = 0] = (time || DEFAULT_SUMMARY_TIME).split(':').map(Number);
  const clock = new Date(now);
  if (!(clock.getHours() * 60 + clock.getMinutes() >= hours * 60 + minutes)) return null;
  return {
    title: T('Итоги дня: {v}', { v: dollars(live.usd) }),
    body: T('За день {p} ({r})', { p: income(live), r: pct(live.ret) }),
  };
});

/** Returns the larger change when both the rise and the fall are large enough, and the rise when they are equal. */
function changeOf(rule: StoredAlertRule, { up, down }: PriceMove): number | null {
  const [rose, fell] = [passes(rule, up), passes(rule, down)];
  if (fell && (!rose || -down > up + HAIR)) return down;
  return rose ? up : null;
}

const jump: Condition = (rule, context) => {
  const move = Number(rule.value) > 0 ? context.move(rule) : null;
  const change = move && changeOf(rule, move);
  if (!move || !change || context.mayBeSplit(rule)) return null;
  return {
    title: T('{n}: {c} за {w}', { n: jumpName(rule), c: pct(change), w: windowLabel(rule.window) }),
    body: T('Сейчас {v} · было {r}', { v: fmtJump(rule, move.cur), r: fmtJump(rule, change > 0 ? move.lo : move.hi) }),
  };
};

/**
 * Null for types that are checked elsewhere: a drawing's alert needs the previous price, and the others have timers of
 * their own.
 */
const CONDITIONS: ReadonlyMap<string, Condition | null> = new Map(
  Object.entries({
    price,
    assetDay: ofDay(assetDay),
    value,
    pnlDay: ofDay(pnlDay),
    plan,
    summary: ofDay(summary),
    jump,
    myMoves: null,
    liq: null,
    mkDiff: null,
    mkEtf: null,
    draw: null,
  } satisfies Record<AlertType, Condition | null>),
);

export function evaluateRule(rule: StoredAlertRule, context: CheckContext): NotificationText | null {
  return CONDITIONS.get(rule.type)?.(rule, context) ?? null;
}
