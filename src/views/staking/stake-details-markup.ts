/** The figures of a stake, with the history of its rate, its changes and its payouts. */
import { engine } from '../../diary/engine';
import type { Stake, StakeChange, StakePlan } from '../../diary/types';
import { isManualEntryLocked } from '../../forms/manual-entry';
import { choosePhraseForAmbiguousWord, T } from '../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { ex } from '../../market/ex';
import { renderStakingWarning } from './staking-calculator';
import { renderStakingFigure } from './staking-card';
import { findOperationEmptyingRunningStake, isStakeLargerThanHoldings } from './stake-holdings';
import {
  describeStakeChanges,
  formatNumericDate,
  joinWithMiddleDots,
  renderStakeLogo,
  formatPayoutInterval,
  formatPercentWithTwoDecimals,
  formatUnits,
  formatStakingProduct,
  renderStakeStatusBadge,
  formatStakeTerm,
  formatValueOfUnits,
} from './stake-texts';
import { formatQuantity, formatShortQuantity } from '../../foundation/text/numbers';
import { formatDate } from '../../foundation/time/date-text';
import { getToday, countDaysBetween } from '../../foundation/time/days';
import { clamp } from '../../foundation/helpers';

/** How many of the newest rates, changes of the exchange's rate, and payouts are listed. */
const MAX_LISTED = { rates: 8, exchangeChanges: 20, pays: 60 };

function renderHeader(stake: Stake, plan: StakePlan): Markup {
  const terms = joinWithMiddleDots(
    T('{p} годовых', { p: formatPercentWithTwoDecimals(stake.apr) }),
    formatStakingProduct(stake) || (stake.ex && ex.name(stake.ex)),
    formatPayoutInterval(stake),
    stake.compound ? T('сложный процент') : T('фиксированный процент'),
  );
  return html`<div class="stk-head">${renderStakeLogo(stake.asset)}<b class="fig" data-fit="16">${formatUnits(plan.principal, stake.asset)}</b>
    <p>${terms} ${renderStakeStatusBadge(plan)}</p></div>`;
}

/**
 * Renders a warning if the portfolio no longer holds the staked units, or holds too few. Renders nothing if operations
 * can't be entered by hand, because the user couldn't correct the stake.
 */
function renderMissingUnitsWarning(stake: Stake): MarkupPart {
  if (isManualEntryLocked()) return null;
  const ticker = engine.asset(stake.asset)?.ticker ?? stake.asset;
  const depletingOperation = findOperationEmptyingRunningStake(stake);
  if (!depletingOperation)
    return (
      isStakeLargerThanHoldings(stake) &&
      renderStakingWarning(T('Депозит больше, чем есть свободных {t}', { t: ticker }))
    );
  return renderStakingWarning(
    T('С {d} в портфеле нет {t}, а награды начисляются дальше. Если стейкинг закончился, завершите его.', {
      d: formatNumericDate(depletingOperation.d),
      t: ticker,
    }),
  );
}

function renderKeyDate(stake: Stake, plan: StakePlan): Markup {
  if (plan.status === 'ended')
    return renderStakingFigure(T('Завершён'), formatNumericDate(engine.stakeEndDay(stake, plan)));
  return plan.lockEnd
    ? renderStakingFigure(T('Блокировка до'), formatNumericDate(plan.lockEnd))
    : renderStakingFigure(T('Начало'), formatNumericDate(stake.start));
}

function renderFacts(stake: Stake, plan: StakePlan): Markup {
  const { asset: assetId } = stake;
  const { next } = plan;
  const apy = engine.stakeApy(stake);
  return html`<dl class="stk-facts">${[
    renderStakingFigure(
      T(choosePhraseForAmbiguousWord('Депозит', 'Сумма в стейкинге')),
      formatUnits(stake.qty, assetId),
    ),
    renderStakingFigure(
      T('Начислено'),
      `+${formatUnits(plan.earned, assetId)}`,
      'pos',
      formatValueOfUnits(plan.earned, assetId),
    ),
    renderStakingFigure(
      stake.compound ? T('Доходность (APY)') : T('Доходность (APR)'),
      formatPercentWithTwoDecimals(apy * 100),
    ),
    renderStakingFigure(T('Доход в год'), `≈ ${formatUnits(plan.principal * apy, assetId)}`),
    renderStakingFigure(T('Срок'), joinWithMiddleDots(formatStakeTerm(stake), stake.autoRenew && T('автопродление'))),
    renderKeyDate(stake, plan),
    next && [
      renderStakingFigure(
        T('Следующая выплата'),
        joinWithMiddleDots(formatNumericDate(next.d), formatShortQuantity(next.q)),
      ),
      renderStakingFigure(T('Выплат'), String(plan.pays.length)),
    ],
  ]}</dl>`;
}

function renderTermProgress({ term }: Stake, { lockEnd }: StakePlan): MarkupPart {
  if (!lockEnd) return null;
  const percentPassed = (clamp(1 - countDaysBetween(getToday(), lockEnd) / term, 0, 1) * 100).toFixed(1);
  return html`<div class="stk-progress" role="progressbar" aria-label="${T('Срок')}" aria-valuenow="${percentPassed}"><i style="width:${percentPassed}%"></i></div>`;
}

function renderSection(title: string, content: MarkupPart): Markup {
  return html`<section class="stk-part"><div class="stk-part-head"><h3 class="title">${title}</h3></div>${content}</section>`;
}

function renderNewest<Item>(items: readonly Item[], count: number, renderItem: (item: Item) => Markup): Markup {
  return html`<div class="rows">${items.slice(-count).toReversed().map(renderItem)}</div>`;
}

function renderEntry(title: MarkupPart, subtitle: MarkupPart, right?: MarkupPart): Markup {
  return html`<div class="row stk-line"><span><span class="row-t">${title}</span><span class="row-s">${subtitle}</span></span><span class="row-r">${right}</span></div>`;
}

function renderRate({ d, apr }: { d: string; apr: number }): Markup {
  return renderEntry(
    T('с {d}', { d: formatNumericDate(d) }),
    '',
    html`<b class="num">${formatPercentWithTwoDecimals(apr)}</b>`,
  );
}

function renderChange({ d, t, ch, auto, fix }: StakeChange, assetId: string): Markup {
  const when = formatDate(d) + (t ? `, ${engine.hhmm(t)}` : '');
  const source = auto ? T('биржа') : fix && T('с начала');
  return renderEntry(
    html`${when}${source && html`<span class="badge">${source}</span>`}`,
    describeStakeChanges(ch, engine.asset(assetId)),
  );
}

function renderPayout({ d, q, n, part: share }: StakePlan['pays'][number], assetId: string): Markup {
  const description = joinWithMiddleDots(
    T('Выплата №{n}', { n }),
    share !== undefined && T('за {p}% периода', { p: Math.round(share * 100) }),
  );
  return renderEntry(
    formatDate(d),
    description,
    html`<b class="num pos">+${formatQuantity(q)}</b><small class="num">${formatValueOfUnits(q, assetId)}</small>`,
  );
}

function renderPayouts({ asset }: Stake, { pays }: StakePlan): MarkupPart {
  if (pays.length === 0) return html`<p class="stk-none">${T('Выплат пока не было')}</p>`;
  const limitNote = pays.length > MAX_LISTED.pays && T('Показаны последние 60 из {n}', { n: pays.length });
  return [
    renderNewest(pays, MAX_LISTED.pays, (pay) => renderPayout(pay, asset)),
    limitNote && html`<p class="hint">${limitNote}</p>`,
  ];
}

/** Lists all changes by the user, which would otherwise soon be hidden by those of the exchange's rate. */
function renderChanges({ asset, log = [] }: Stake): MarkupPart {
  const changes = log.filter(({ auto }, i) => !auto || i >= log.length - MAX_LISTED.exchangeChanges);
  return renderNewest(changes, changes.length, (change) => renderChange(change, asset));
}

export function renderStakeDetails(stake: Stake, plan: StakePlan): Markup {
  const { rates = [], log = [], note } = stake;
  return html`${[
    renderHeader(stake, plan),
    renderMissingUnitsWarning(stake),
    renderFacts(stake, plan),
    renderTermProgress(stake, plan),
    note && html`<p class="stk-none stk-note">${note}</p>`,
    rates.length > 1 && renderSection(T('Ставка'), renderNewest(rates, MAX_LISTED.rates, renderRate)),
    log.length > 0 && renderSection(T('История изменений'), renderChanges(stake)),
    renderSection(T('Выплаты'), renderPayouts(stake, plan)),
  ]}`;
}
