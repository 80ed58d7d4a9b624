/** The card with the return and income of a period. */
import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { charts } from '../../charts/charts';
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { disambiguate, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { getFormattedNumberSign, pct } from '../../foundation/text/numbers';
import {
  calculateIncomeLine,
  calculatePeriodFigures,
  type PeriodFigures,
  findPeriod,
  PERIODS,
  getDisplayedSign,
} from './key-figures';
import { drawSparkline, drawOpenSparkline } from './sparkline';
import { getVisibleDecimals, formatSignedMoney, trend } from './total-card';
import { menu } from '../../foundation/ui/menus/menus';
import { $ } from '../../foundation/ui/elements';
import { renderDotSeparatedList } from '../../foundation/ui/dot-separated';
import { renew } from '../../foundation/ui/reconcile-html';
import { seg } from '../../foundation/ui/choices';
import { signClass } from '../../foundation/helpers';

function chosenPeriod(): (typeof PERIODS)[number] {
  return findPeriod(engine.get()?.settings.returnPeriod);
}

function heading(): Markup {
  const [code, , words] = chosenPeriod();
  return html`<span>${renderDotSeparatedList([T('Доходность'), T(words)])}</span>${code !== '1D' && vc.retInfoBtn()}`;
}

function pick(): Markup {
  return html`<button type="button" class="ui-pick" data-retpick aria-haspopup="listbox" aria-expanded="false" title="${T(disambiguate('Период', 'Период времени'))}">${icon('calendar')}<span>${T(chosenPeriod()[1])}</span>${icon('chevD')}</button>`;
}

/** Renders a row of buttons, and a menu that replaces them where five buttons don't fit. */
function periodRow(): Markup {
  const buttons = PERIODS.map(([code, label]) => [code, T(label)] as const);
  return html`${seg(buttons, chosenPeriod()[0], 'ret')}${pick()}`;
}

function ownReturn({ own }: PeriodFigures): Markup | false {
  return own !== null && html` <button type="button" data-ret-info>TWR ${pct(own)}</button>`;
}

function plain(figures: PeriodFigures, cur: string): Markup {
  const sign = getDisplayedSign(figures.income, cur);
  const cls = signClass(sign);
  const ret = pct(figures.ret);
  return html`<p class="kpi-l">${heading()}${trend(sign)}</p>
    <p class="kpi-v fig ${getFormattedNumberSign(ret) === 0 ? 'flat' : cls}" data-fit="12">${ret}</p>
    <p class="kpi-s" data-fit="10"><span class="num ${cls}">${formatSignedMoney(figures.income, cur)}</span>${ownReturn(figures)}</p>`;
}

/** Renders the return inside the card with the total, where one line holds both figures. */
function underTotal(figures: PeriodFigures, cur: string): Markup {
  const cls = signClass(getDisplayedSign(figures.income, cur));
  return html`<p class="kpi-l">${heading()}${pick()}</p>
    <p class="sum-d" data-fit="11"><b class="num ${cls}">${formatSignedMoney(figures.income, cur)} (${pct(figures.ret)})</b>${ownReturn(figures)}</p>`;
}

/** Shown while closing prices of past days are still missing. */
const UNKNOWN: PeriodFigures = { income: null, ret: null, own: null };

/** Updates the card and returns the sign of the period's income. */
export function updateReturnCard(host: HTMLElement, live: LiveView, cur: string, merged: boolean): { sign: number } {
  const figures = app.catchingUp ? UNKNOWN : calculatePeriodFigures(chosenPeriod()[0], live, cur);
  renew($('#kpi-ret-in', host), figures ? (merged ? underTotal : plain)(figures, cur) : html``);
  renew($('#kpi-ret-seg', host), figures && !merged ? periodRow() : html``);
  return { sign: getDisplayedSign(figures?.income ?? null, cur) };
}

export function drawReturnLine(host: HTMLElement, live: LiveView, cur: string, merged: boolean): void {
  const colours = charts.theme();
  const line = calculateIncomeLine(chosenPeriod()[0], live, cur);
  const fell = getDisplayedSign(line.at(-1) ?? 0, cur) < 0;
  const look = { color: fell ? colours.neg : colours.accent, decimals: getVisibleDecimals(cur) };
  const place = $('#kpi-ret-spark', host);
  if (merged) drawOpenSparkline(place, line, look);
  else drawSparkline(place?.querySelector('canvas') ?? null, line, look);
}

/** Opens the menu of periods. `onChange` is called after a choice. */
export function openPeriodMenu(anchor: HTMLElement, redraw: () => void): void {
  const items = PERIODS.map(([code, label]) => [code, label] as const);
  menu(anchor, items, chosenPeriod()[0], (code) => choosePeriod(code, redraw), 'kpi-ret-menu');
}

export function choosePeriod(code: string, redraw: () => void): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  settings.returnPeriod = code;
  app.save();
  redraw();
}
