/**
 * The overview's card with the portfolio's total value. It also shows today's change, unless it contains the return of
 * the selected period.
 */
import { app } from '../../app/app';
import { hasOnlyStalePrices, calculateTodayChange } from '../../app/kit/today-change';
import { vc } from '../../app/vc';
import { charts } from '../../charts/charts';
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { forms } from '../../forms/forms';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { getSignAfterRounding } from './key-figures';
import { drawSparklineWithEndDot } from './sparkline';
import { $ } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { addDays } from '../../foundation/time/days';
import { formatPercent, hasEnglishNumberFormat } from '../../foundation/text/numbers';
import { getSignClass } from '../../foundation/helpers';
import { formatMoney } from '../../foundation/text/money';

const LINE_DAYS = 30;

export function getAmountDecimals(currency: string): number {
  return currency === 'BTC' ? 6 : 2;
}

/** Formats an amount, with a plus sign if the rounded amount is above zero. */
export function formatSignedMoney(amount: number | null, currency: string): string {
  return formatMoney(amount, currency, {
    dec: getAmountDecimals(currency),
    sign: getSignAfterRounding(amount, currency) > 0,
  });
}

export function renderTrendIcon(sign: number): Markup {
  return sign < 0 ? icon('trendDown', 'neg') : icon('trendUp', 'pos');
}

/** Renders the total with its cents in small type. Bitcoin amounts show all digits in full size. */
function renderTotalFigure(amount: number | null, currency: string): Markup {
  const text = formatMoney(amount, currency, { dec: getAmountDecimals(currency) });
  const splitAt =
    currency === 'BTC' ? text.lastIndexOf('\u00a0') : text.lastIndexOf(hasEnglishNumberFormat() ? '.' : ',');
  return splitAt < 0
    ? html`<span class="num">${text}</span>`
    : html`<span class="num">${text.slice(0, splitAt)}<small>${text.slice(splitAt)}</small></span>`;
}

function renderTotal(live: LiveView, currency: string): Markup {
  const label = T('Сменить валюту');
  return html`<button type="button" class="sum fig" data-cur data-fit="18" title="${label}">${renderTotalFigure(vc.totalIn(live, currency), currency)}</button>`;
}

function renderDayChange(live: LiveView, currency: string): Markup {
  const { income, ret } = calculateTodayChange(live, currency);
  if (income === null) return html`<p class="sum-d"><span>${T('Изменение за день')}</span><b class="num">—</b></p>`;
  const sign = getSignAfterRounding(income, currency);
  return html`<p class="sum-d" data-fit="11"><span>${T('Изменение за день')}</span><b class="num ${getSignClass(sign)}">${formatSignedMoney(income, currency)} (${formatPercent(ret)})</b>${renderTrendIcon(sign)}</p>`;
}

/**
 * Renders a link to a share whose stock split isn't recorded yet. The portfolio's total is wrong until the user adds
 * the split on the share's page.
 */
function renderMissedSplitLink(live: LiveView): Markup | false {
  const id = Object.keys(live.a).find((assetId) => {
    const asset = engine.asset(assetId);
    return asset && forms.missesSplit(asset);
  });
  return (
    id !== undefined &&
    html`\u2002<button type="button" class="link" data-asset="${id}">${T('сплит не учтён')}${icon('chevR')}</button>`
  );
}

/**
 * Writes the animated theme's word for the market's mood into the card's `data-tag` attribute, from which the style
 * sheet displays it. The attribute is removed if there is no such word.
 */
function updateMarketMood(card: HTMLElement): void {
  const theme = app.mood();
  const mood = theme?.badgeMode?.() && theme.tagMode?.();
  const tag = mood ? theme?.tag?.() : null;
  if (!tag || !mood) {
    delete card.dataset['tag'];
    return;
  }
  if (card.dataset['tag'] !== T(tag)) {
    card.dataset['tag'] = T(tag);
    card.style.setProperty('--tag-letters', String(T(tag).length));
  }
  card.style.setProperty('--tag', theme?.TAG_COLORS?.[mood] ?? '');
}

export function drawTotalSparkline(host: HTMLElement, live: LiveView, currency: string): void {
  const theme = charts.theme();
  const container = $('#kpi-total-days', host);
  if (!container) return;
  const closes = engine.candles(addDays(live.d, -LINE_DAYS), null, currency, live).map(({ c }) => c);
  const hasFallen = getSignAfterRounding(engine.pnlIn(live, currency), currency) < 0;
  drawSparklineWithEndDot(container, closes, {
    color: hasFallen ? theme.neg : theme.accent,
    decimals: getAmountDecimals(currency),
  });
}

/**
 * Updates the card with the total. `periodResult` is given if the card also contains the return of the selected period.
 * Today's change is then left out.
 */
export function updateTotalCard(
  host: HTMLElement,
  live: LiveView,
  currency: string,
  periodResult: { sign: number } | null,
): void {
  const card = $('#kpi-total', host);
  if (!card) return;
  const score = app.mood()?.scoreHtml?.(live);
  const stalePricesBadge =
    app.online === false && hasOnlyStalePrices(live) && html` <span class="badge">${T('Котировки недоступны')}</span>`;
  reconcileHtml(
    $('#kpi-total-in', host),
    html`<p class="kpi-l"><span>${T('Общая стоимость портфеля')}${stalePricesBadge || renderMissedSplitLink(live)}</span>${periodResult && renderTrendIcon(periodResult.sign)}</p>
    ${renderTotal(live, currency)}${!periodResult && renderDayChange(live, currency)}${score}`,
  );
  updateMarketMood(card);
}
