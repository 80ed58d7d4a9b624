/** The list of current stakes, as a card on the assets screen and as a section on an asset's page. */
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { Stake } from '../../diary/types';
import { getLastKnownPriceOrZero } from '../../forms/draft/market-price';
import { isManualEntryLocked } from '../../forms/manual-entry';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { ex } from '../../market/ex';
import { listCurrentStakes, findOperationEmptyingRunningStake, getStakeRewardsAndStatus } from './stake-holdings';
import {
  joinWithMiddleDots,
  getInterestTypeLabel,
  renderStakeLogo,
  formatInDisplayCurrency,
  formatPayoutInterval,
  formatUnits,
  formatCompactPercent,
  renderStakeStatusBadge,
  formatStakeTerm,
  formatValueOfUnits,
} from './stake-texts';
import { sum } from '../../foundation/lists';
import { getToday } from '../../foundation/time/days';
import { formatShortQuantity } from '../../foundation/text/numbers';

/**
 * Renders a stake as a row of a list. The caller must pass clicks to `staking.handleClick`, which opens the stake's
 * details.
 */
export function renderStakeRow(stake: Stake): Markup {
  const plan = getStakeRewardsAndStatus(stake);
  const status = findOperationEmptyingRunningStake(stake)
    ? html`<span class="badge warn">${T('Нет в портфеле')}</span>`
    : renderStakeStatusBadge(plan);
  const title = joinWithMiddleDots(engine.asset(stake.asset)?.ticker ?? stake.asset, formatCompactPercent(stake.apr));
  const exchangeName = stake.ex ? ex.name(stake.ex) : stake.src && 'MEXC';
  const terms = joinWithMiddleDots(
    formatUnits(stake.qty, stake.asset),
    exchangeName,
    formatStakeTerm(stake),
    formatPayoutInterval(stake),
    getInterestTypeLabel(stake.compound),
  );
  return html`<button type="button" class="row as stk-row" data-stake="${stake.id}">${renderStakeLogo(stake.asset)}
    <span><span class="row-t"><span class="num">${title}</span>${status}</span><span class="row-s ell">${terms}</span></span>
    <span class="row-r"><b class="num pos" data-fit="11">+${formatShortQuantity(plan.earned)}</b><small class="num">${formatValueOfUnits(plan.earned, stake.asset)}</small></span></button>`;
}

/** Renders a figure and its label. The caller must place them in a `<dl>` element. */
export function renderStakingFigure(label: string, value: string, className = '', note = ''): Markup {
  return html`<div><dt>${label}</dt><dd class="num ${className}" data-fit="11">${value}</dd>${note && html`<dd class="num hint">${note}</dd>`}</div>`;
}

function getStakedValue(stake: Stake): number {
  return getStakeRewardsAndStatus(stake).principal * getLastKnownPriceOrZero(stake.asset);
}

function renderTotals(stakes: readonly Stake[]): Markup {
  const today = getToday();
  const startedStakes = stakes.filter((stake) => getStakeRewardsAndStatus(stake).status !== 'future');
  const dailyIncome = sum(
    startedStakes,
    (stake) => (getStakedValue(stake) * engine.stakeAprAt(stake, today)) / 100 / 365,
  );
  const yearlyIncome = sum(stakes, (stake) => getStakedValue(stake) * engine.stakeApy(stake));
  const earned = sum(stakes, (stake) => getStakeRewardsAndStatus(stake).earned * getLastKnownPriceOrZero(stake.asset));
  return html`<dl class="stk-facts stk-sums">${[
    renderStakingFigure(T('Доход в день'), `+${formatInDisplayCurrency(dailyIncome)}`, 'pos'),
    renderStakingFigure(T('В стейкинге'), formatInDisplayCurrency(sum(stakes, getStakedValue))),
    renderStakingFigure(T('Доход в год'), `≈ ${formatInDisplayCurrency(yearlyIncome)}`, 'pos'),
    renderStakingFigure(T('Начислено'), formatInDisplayCurrency(earned), 'pos'),
  ]}</dl>`;
}

function renderAddButton(text: string, assetId = ''): Markup | false {
  return (
    !isManualEntryLocked() &&
    html`<button type="button" class="btn sm" data-stakeadd="${assetId}">${icon('plus')}${text}</button>`
  );
}

function renderStakeList(stakes: readonly Stake[], emptyText: string): Markup {
  return stakes.length > 0
    ? html`<div class="rows">${stakes.map(renderStakeRow)}</div>`
    : html`<p class="stk-none">${emptyText}</p>`;
}

/**
 * Renders the card for the assets screen with all stakes that haven't ended. Returns empty markup if there are none and
 * the portfolio doesn't allow manual entries.
 */
export function renderStakingCard(): Markup {
  const stakes = listCurrentStakes().toSorted((a, b) => b.start.localeCompare(a.start));
  if (stakes.length === 0 && isManualEntryLocked()) return html``;
  return html`<div class="win"><section class="card stk-card">
    <div class="card-head">${icon('lock')}<h2 class="title">${T('Стейкинг')}</h2>${vc.helpBtn('stake')}${renderAddButton(T('Добавить'))}</div>
    ${stakes.length > 0 && renderTotals(stakes)}${renderStakeList(stakes, T('Стейкингов пока нет.'))}</section></div>`;
}

/** Renders the section with the current stakes of one asset for the asset's page. */
export function renderAssetStakes(assetId: string): Markup {
  return html`<section class="stk-part"><div class="stk-part-head"><h3 class="title">${T('Стейкинг')}</h3>${renderAddButton(T('В стейкинг'), assetId)}</div>
    ${renderStakeList(listCurrentStakes(assetId), T('Актив не в стейкинге'))}</section>`;
}
