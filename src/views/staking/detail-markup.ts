/** The figures of a stake, with the history of its rate, its changes and its payouts. */
import { engine } from '../../diary/engine';
import type { Stake, StakeChange, StakePlan } from '../../diary/types';
import { isLocked } from '../../forms/manual-entry';
import { disambiguate, T } from '../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { ex } from '../../market/ex';
import { renderStakingWarning } from './calculator';
import { renderStakingFigure } from './card';
import { findDepletingOperation, isUnderfunded } from './holdings';
import {
  changeText,
  date,
  joinNonEmpty,
  mark,
  payLabel,
  formatPercentValue,
  qty,
  srcLabel,
  statusPill,
  termLabel,
  unitsValueText,
} from './words';
import { fmtQty, fmtQtyShort } from '../../foundation/text/numbers';
import { fmtDate } from '../../foundation/time/date-text';
import { dayNow, diffDays } from '../../foundation/time/days';
import { clamp } from '../../foundation/helpers';

/**
 * Each number caps how many of the newest rows one list shows. The note in payouts has 60 written
 * into its text, so pays and that text must change together.
 */
const SHOWN = { rates: 8, changes: 20, pays: 60 };

/**
 * The large figure is plan.principal, while facts shows stake.qty as the deposit, so the two can
 * differ once rewards have been added to the principal. A source label wins over the plain
 * exchange name, which is used only when srcLabel returns nothing.
 */
function head(stake: Stake, plan: StakePlan): Markup {
  const terms = joinNonEmpty(
    T('{p} годовых', { p: formatPercentValue(stake.apr) }),
    srcLabel(stake) || (stake.ex && ex.name(stake.ex)),
    payLabel(stake),
    stake.compound ? T('сложный процент') : T('фиксированный процент'),
  );
  return html`<div class="stk-head">${mark(stake.asset)}<b class="fig" data-fit="16">${qty(plan.principal, stake.asset)}</b>
    <p>${terms} ${statusPill(plan)}</p></div>`;
}

/** Warns that the portfolio no longer holds the staked units, or holds too few. */
function lack(stake: Stake): MarkupPart {
  // A locked diary gets no warning, because the advice is to end the stake and the sheet has no
  // buttons under the same lock.
  if (isLocked()) return null;
  const ticker = engine.asset(stake.asset)?.ticker ?? stake.asset;
  // The operation that emptied the holding is looked up first, since its message names a day and
  // is more precise. Only without one does isUnderfunded decide, and it tolerates a shortfall of
  // 1%: with a principal of 100, 99.5 free units give no warning and 98.5 do.
  const depletingOperation = findDepletingOperation(stake);
  if (!depletingOperation)
    return isUnderfunded(stake) && renderStakingWarning(T('Депозит больше, чем есть свободных {t}', { t: ticker }));
  return renderStakingWarning(
    T('С {d} в портфеле нет {t}, а награды начисляются дальше. Если стейкинг закончился, завершите его.', {
      d: date(depletingOperation.d),
      t: ticker,
    }),
  );
}

/**
 * One slot shows the date that matters most. The ended status is tested first, so a finished stake
 * shows its end day even if its plan still has a lockEnd; a running stake without a lock falls
 * back to its start.
 */
function keyDate(stake: Stake, plan: StakePlan): Markup {
  if (plan.status === 'ended') return renderStakingFigure(T('Завершён'), date(engine.stakeEndDay(stake, plan)));
  return plan.lockEnd
    ? renderStakingFigure(T('Блокировка до'), date(plan.lockEnd))
    : renderStakingFigure(T('Начало'), date(stake.start));
}

function facts(stake: Stake, plan: StakePlan): Markup {
  const { asset: assetId } = stake;
  const { next } = plan;
  // This is a fraction, not a percentage: at 0.05 and a principal of 200, the facts read 5% and
  // about 10 units a year. The same value is used under both the APY and the APR label.
  const apy = engine.stakeApy(stake);
  return html`<dl class="stk-facts">${[
    renderStakingFigure(T(disambiguate('Депозит', 'Сумма в стейкинге')), qty(stake.qty, assetId)),
    renderStakingFigure(T('Начислено'), `+${qty(plan.earned, assetId)}`, 'pos', unitsValueText(plan.earned, assetId)),
    renderStakingFigure(stake.compound ? T('Доходность (APY)') : T('Доходность (APR)'), formatPercentValue(apy * 100)),
    renderStakingFigure(T('Доход в год'), `≈ ${qty(plan.principal * apy, assetId)}`),
    renderStakingFigure(T('Срок'), joinNonEmpty(termLabel(stake), stake.autoRenew && T('автопродление'))),
    keyDate(stake, plan),
    next && [
      renderStakingFigure(T('Следующая выплата'), joinNonEmpty(date(next.d), fmtQtyShort(next.q))),
      renderStakingFigure(T('Выплат'), String(plan.pays.length)),
    ],
  ]}</dl>`;
}

/**
 * A stake without a lock has no end to measure against, so it gets no bar.
 */
function progress({ term }: Stake, { lockEnd }: StakePlan): MarkupPart {
  if (!lockEnd) return null;
  // The share passed is one minus the days left over the term: 12 days left of 30 give 1 - 0.4 =
  // 0.6, written as 60.0. Clamping keeps a lock that is already over at 100. The string from
  // toFixed has a dot in every locale, which both the CSS width and aria-valuenow need.
  const percentPassed = (clamp(1 - diffDays(dayNow(), lockEnd) / term, 0, 1) * 100).toFixed(1);
  return html`<div class="stk-progress" role="progressbar" aria-label="${T('Срок')}" aria-valuenow="${percentPassed}"><i style="width:${percentPassed}%"></i></div>`;
}

function part(title: string, content: MarkupPart): Markup {
  return html`<section class="stk-part"><div class="stk-part-head"><h3 class="title">${title}</h3></div>${content}</section>`;
}

/**
 * Expects items from oldest to newest: with five items and a count of 3, it renders the fifth,
 * fourth and third. The slice is a copy, so the stake's own arrays keep their order. The count
 * must be above zero, because slice(-0) returns the whole list.
 */
function newest<Item>(items: readonly Item[], count: number, renderItem: (item: Item) => Markup): Markup {
  return html`<div class="rows">${items.slice(-count).toReversed().map(renderItem)}</div>`;
}

function entry(title: MarkupPart, subtitle: MarkupPart, right?: MarkupPart): Markup {
  return html`<div class="row stk-line"><span><span class="row-t">${title}</span><span class="row-s">${subtitle}</span></span><span class="row-r">${right}</span></div>`;
}

function rateStep({ d, apr }: { d: string; apr: number }): Markup {
  return entry(T('с {d}', { d: date(d) }), '', html`<b class="num">${formatPercentValue(apr)}</b>`);
}

function change({ d, t, ch, auto, fix }: StakeChange, assetId: string): Markup {
  const when = fmtDate(d) + (t ? `, ${engine.hhmm(t)}` : '');
  // An automatic change is labelled as coming from the exchange even if fix is set too. With
  // neither flag the value is falsy and no badge is drawn.
  const source = auto ? T('биржа') : fix && T('с начала');
  return entry(
    html`${when}${source && html`<span class="badge">${source}</span>`}`,
    changeText(ch, engine.asset(assetId)),
  );
}

/**
 * The part field is renamed to share because part is already the section helper here. It is a
 * fraction of the period, so 0.5 reads as 50%. The test is against undefined, so a share of 0
 * would still be printed.
 */
function payout({ d, q, n, part: share }: StakePlan['pays'][number], assetId: string): Markup {
  const description = joinNonEmpty(
    T('Выплата №{n}', { n }),
    share !== undefined && T('за {p}% периода', { p: Math.round(share * 100) }),
  );
  return entry(
    fmtDate(d),
    description,
    html`<b class="num pos">+${fmtQty(q)}</b><small class="num">${unitsValueText(q, assetId)}</small>`,
  );
}

function payouts({ asset }: Stake, { pays }: StakePlan): MarkupPart {
  if (pays.length === 0) return html`<p class="stk-none">${T('Выплат пока не было')}</p>`;
  // Exactly 60 payouts fit and get no note; with 61 the note gives the full count.
  const limitNote = pays.length > SHOWN.pays && T('Показаны последние 60 из {n}', { n: pays.length });
  return [newest(pays, SHOWN.pays, (pay) => payout(pay, asset)), limitNote && html`<p class="hint">${limitNote}</p>`];
}

export function detailMarkup(stake: Stake, plan: StakePlan): Markup {
  // Both histories may be absent from a stake and then count as empty. The rate section needs at
  // least two entries, since a single rate shows no change, while one log entry is enough for the
  // list of changes. The payout section is drawn even when empty, with its own text.
  const { rates = [], log = [], note } = stake;
  return html`${[
    head(stake, plan),
    lack(stake),
    facts(stake, plan),
    progress(stake, plan),
    note && html`<p class="stk-none stk-note">${note}</p>`,
    rates.length > 1 && part(T('Ставка'), newest(rates, SHOWN.rates, rateStep)),
    log.length > 0 &&
      part(
        T('История изменений'),
        newest(log, SHOWN.changes, (logEntry) => change(logEntry, stake.asset)),
      ),
    part(T('Выплаты'), payouts(stake, plan)),
  ]}`;
}
