/** The list of current stakes, as a card on the assets screen and as a section on an asset's page. */
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { Stake } from '../../diary/types';
import { isLocked } from '../../forms/manual-entry';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { ex } from '../../market/ex';
import { current, findDepletingOperation, getStakePlan, price } from './holdings';
import {
  joinNonEmpty,
  getInterestLabel,
  mark,
  money,
  payLabel,
  qty,
  rate,
  statusPill,
  termLabel,
  unitsValueText,
} from './words';
import { sum } from '../../foundation/lists';
import { dayNow } from '../../foundation/time/days';
import { fmtQtyShort } from '../../foundation/text/numbers';

export function row(stake: Stake): Markup {
  const plan = getStakePlan(stake);
  const status = findDepletingOperation(stake)
    ? html`<span class="badge warn">${T('Нет в портфеле')}</span>`
    : statusPill(plan);
  const title = joinNonEmpty(engine.asset(stake.asset)?.ticker ?? stake.asset, rate(stake.apr));
  const exchangeName = stake.ex ? ex.name(stake.ex) : stake.src && 'MEXC';
  const terms = joinNonEmpty(
    qty(stake.qty, stake.asset),
    exchangeName,
    termLabel(stake),
    payLabel(stake),
    getInterestLabel(stake.compound),
  );
  return html`<button type="button" class="row as stk-row" data-stake="${stake.id}">${mark(stake.asset)}
    <span><span class="row-t"><span class="num">${title}</span>${status}</span><span class="row-s ell">${terms}</span></span>
    <span class="row-r"><b class="num pos" data-fit="11">+${fmtQtyShort(plan.earned)}</b><small class="num">${unitsValueText(plan.earned, stake.asset)}</small></span></button>`;
}

/** Renders one of several figures that stand side by side. */
export function renderStakingFigure(label: string, value: string, className = '', note = ''): Markup {
  return html`<div><dt>${label}</dt><dd class="num ${className}" data-fit="11">${value}</dd>${note && html`<dd class="num hint">${note}</dd>`}</div>`;
}

function atWork(stake: Stake): number {
  return getStakePlan(stake).principal * price(stake.asset);
}

function sums(stakes: readonly Stake[]): Markup {
  const today = dayNow();
  const startedStakes = stakes.filter((stake) => getStakePlan(stake).status !== 'future');
  const dailyIncome = sum(startedStakes, (stake) => (atWork(stake) * engine.stakeAprAt(stake, today)) / 100 / 365);
  const yearlyIncome = sum(stakes, (stake) => atWork(stake) * engine.stakeApy(stake));
  const earned = sum(stakes, (stake) => getStakePlan(stake).earned * price(stake.asset));
  return html`<dl class="stk-facts stk-sums">${[
    renderStakingFigure(T('Доход в день'), `+${money(dailyIncome)}`, 'pos'),
    renderStakingFigure(T('В стейкинге'), money(sum(stakes, atWork))),
    renderStakingFigure(T('Доход в год'), `≈ ${money(yearlyIncome)}`, 'pos'),
    renderStakingFigure(T('Начислено'), money(earned), 'pos'),
  ]}</dl>`;
}

function addButton(text: string, assetId = ''): Markup | false {
  return (
    !isLocked() && html`<button type="button" class="btn sm" data-stakeadd="${assetId}">${icon('plus')}${text}</button>`
  );
}

function list(stakes: readonly Stake[], emptyText: string): Markup {
  return stakes.length > 0
    ? html`<div class="rows">${stakes.map(row)}</div>`
    : html`<p class="stk-none">${emptyText}</p>`;
}

export function cardHtml(): Markup {
  const stakes = current().toSorted((a, b) => b.start.localeCompare(a.start));
  if (stakes.length === 0 && isLocked()) return html``;
  return html`<div class="win"><section class="card stk-card">
    <div class="card-head">${icon('lock')}<h2 class="title">${T('Стейкинг')}</h2>${vc.helpBtn('stake')}${addButton(T('Добавить'))}</div>
    ${stakes.length > 0 && sums(stakes)}${list(stakes, T('Стейкингов пока нет.'))}</section></div>`;
}

export function assetBlock(assetId: string): Markup {
  return html`<section class="stk-part"><div class="stk-part-head"><h3 class="title">${T('Стейкинг')}</h3>${addButton(T('В стейкинг'), assetId)}</div>
    ${list(current(assetId), T('Актив не в стейкинге'))}</section>`;
}
