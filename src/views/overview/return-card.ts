/** The overview's card with the income and the return of a period that the user selects. */
import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { charts } from '../../charts/charts';
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { choosePhraseForAmbiguousWord, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { getFormattedNumberSign, formatPercent } from '../../foundation/text/numbers';
import {
  calculateCumulativePnl,
  calculatePnlAndReturn,
  type PnlAndReturn,
  getReturnPeriodOrToday,
  RETURN_PERIODS,
  getSignAfterRounding,
} from './key-figures';
import { drawSparkline, drawSparklineWithEndDot } from './sparkline';
import { getAmountDecimals, formatSignedMoney, renderTrendIcon } from './total-card';
import { openDropdownMenu } from '../../foundation/ui/menus/menus';
import { $ } from '../../foundation/ui/elements';
import { renderDotSeparatedUnbreakableItems } from '../../foundation/ui/dot-separated';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { renderSegmentedControl } from '../../foundation/ui/choices';
import { getSignClass } from '../../foundation/helpers';

function getSelectedPeriod(): (typeof RETURN_PERIODS)[number] {
  return getReturnPeriodOrToday(engine.get()?.settings.returnPeriod);
}

function renderHeading(): Markup {
  const [code, , periodText] = getSelectedPeriod();
  return html`<span>${renderDotSeparatedUnbreakableItems([T('Доходность'), T(periodText)])}</span>${code !== '1D' && vc.retInfoBtn(code)}`;
}

function renderPeriodMenuButton(): Markup {
  return html`<button type="button" class="ui-pick" data-retpick aria-haspopup="listbox" aria-expanded="false" title="${T(choosePhraseForAmbiguousWord('Период', 'Период времени'))}">${icon('calendar')}<span>${T(getSelectedPeriod()[1])}</span>${icon('chevD')}</button>`;
}

/** Renders the choice of the period: a row of buttons, and a menu that replaces them where five buttons don't fit. */
function renderPeriodChoice(): Markup {
  const buttons = RETURN_PERIODS.map(([code, label]) => [code, T(label)] as const);
  return html`${renderSegmentedControl(buttons, getSelectedPeriod()[0], 'ret')}${renderPeriodMenuButton()}`;
}

function renderTwr({ twr }: PnlAndReturn): Markup | false {
  return (
    twr !== null &&
    html` <button type="button" data-ret-info="${getSelectedPeriod()[0]}">TWR ${formatPercent(twr)}</button>`
  );
}

function renderSeparateCard(figures: PnlAndReturn, currency: string): Markup {
  const sign = getSignAfterRounding(figures.income, currency);
  const className = getSignClass(sign);
  const returnText = formatPercent(figures.ret);
  return html`<p class="kpi-l">${renderHeading()}${renderTrendIcon(sign)}</p>
    <p class="kpi-v fig ${getFormattedNumberSign(returnText) === 0 ? 'flat' : className}" data-fit="12">${returnText}</p>
    <p class="kpi-s" data-fit="10"><span class="num ${className}">${formatSignedMoney(figures.income, currency)}</span>${renderTwr(figures)}</p>`;
}

/** Renders the return inside the card with the total. The income and the return share one line there. */
function renderUnderTotal(figures: PnlAndReturn, currency: string): Markup {
  const className = getSignClass(getSignAfterRounding(figures.income, currency));
  return html`<p class="kpi-l">${renderHeading()}${renderPeriodMenuButton()}</p>
    <p class="sum-d" data-fit="11"><b class="num ${className}">${formatSignedMoney(figures.income, currency)} (${formatPercent(figures.ret)})</b>${renderTwr(figures)}</p>`;
}

/** The figures that the return card shows while closing prices of past days are still missing. */
const UNKNOWN_FIGURES: PnlAndReturn = { income: null, ret: null, twr: null };

/**
 * Updates the income and the return on the overview. The returned sign is that of the income in the selected period: 1,
 * 0 or -1.
 */
export function updateReturnCardAndGetSign(
  host: HTMLElement,
  live: LiveView,
  currency: string,
  isInTotalCard: boolean,
): { sign: number } {
  const figures = app.catchingUp ? UNKNOWN_FIGURES : calculatePnlAndReturn(getSelectedPeriod()[0], live, currency);
  reconcileHtml(
    $('#kpi-ret-in', host),
    figures ? (isInTotalCard ? renderUnderTotal : renderSeparateCard)(figures, currency) : html``,
  );
  reconcileHtml($('#kpi-ret-seg', host), figures && !isInTotalCard ? renderPeriodChoice() : html``);
  return { sign: getSignAfterRounding(figures?.income ?? null, currency) };
}

export function drawReturnSparkline(host: HTMLElement, live: LiveView, currency: string, isInTotalCard: boolean): void {
  const theme = charts.theme();
  const line = calculateCumulativePnl(getSelectedPeriod()[0], live, currency);
  const hasFallen = getSignAfterRounding(line.at(-1) ?? 0, currency) < 0;
  const style = { color: hasFallen ? theme.neg : theme.accent, decimals: getAmountDecimals(currency) };
  const container = $('#kpi-ret-spark', host);
  if (isInTotalCard) drawSparklineWithEndDot(container, line, style);
  else drawSparkline(container?.querySelector('canvas') ?? null, line, style);
}

/** Opens the menu of periods. `onChange` is called after a choice. */
export function openReturnPeriodMenu(anchor: HTMLElement, onChange: () => void): void {
  const items = RETURN_PERIODS.map(([code, label]) => [code, label] as const);
  openDropdownMenu(anchor, items, getSelectedPeriod()[0], (code) => saveReturnPeriod(code, onChange), 'kpi-ret-menu');
}

export function saveReturnPeriod(code: string, onChange: () => void): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  settings.returnPeriod = code;
  app.save();
  onChange();
}
