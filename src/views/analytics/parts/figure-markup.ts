/** Formats figures and renders rows and tables for the cards. */
import { renderPercentPill } from '../../../app/kit/pills';
import { engine } from '../../../diary/engine';
import { T } from '../../../foundation/i18n';
import { type Color, renderColorSwatch } from '../../../foundation/pictures/colors';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { type OptionalNumber, getFormattedNumberSign, formatNumber } from '../../../foundation/text/numbers';
import type { ValueChange } from '../figures/buckets';
import './parts.css';
import { getSignClass } from '../../../foundation/helpers';
import { getCurrencySign, formatMoney, isLowValueCurrency } from '../../../foundation/text/money';

/** Formats an amount or a rate. A missing value becomes a dash. With `sign`, positive values get a plus sign. */
export type FigureFormatter = (value: OptionalNumber, sign?: boolean) => string;

export function createAmountFormatter(currency: string): FigureFormatter {
  const decimals = currency === 'BTC' ? 5 : isLowValueCurrency(currency) ? 0 : 2;
  return (value, sign = false) => formatMoney(value, currency, { dec: decimals, sign });
}

/**
 * Returns a formatter of exchange rates, in units of the currency for one dollar. If the current rate is under 10, all
 * rates get four decimals, because such a rate may change by less than 0.01 in months.
 */
export function createExchangeRateFormatter(currency: string): FigureFormatter {
  const decimals = (engine.rate(currency) ?? 10) < 10 ? 4 : 2;
  return (value, sign = false) =>
    value == null ? '—' : `${formatNumber(value, decimals, { sign })}\u00a0${getCurrencySign(currency)}`;
}

/** Returns the CSS class for the color of a formatted figure. A figure that is rounded to zero gets no color. */
export function getSignColorClass(formattedNumber: string): string {
  return getSignClass(getFormattedNumberSign(formattedNumber));
}

export function renderNumberColoredBySign(formattedNumber: string): Markup {
  return html`<span class="num ${getSignColorClass(formattedNumber)}">${formattedNumber}</span>`;
}

/** Renders captions with figures in two columns. The captions must already be translated. */
export function renderCaptionedValueGrid(
  figures: readonly (readonly [caption: MarkupPart, value: MarkupPart])[],
): Markup {
  const each = figures.map(
    ([caption, value]) => html`<div><dt>${caption}</dt><dd class="num" data-fit="10">${value}</dd></div>`,
  );
  return html`<dl class="an-cells">${each}</dl>`;
}

export function renderNoDataMessage(phrase: string): Markup {
  return html`<p class="an-nothing">${T(phrase)}</p>`;
}

/** Renders the inside of a row: a title with a subtitle under it, and figures on the right. */
export function renderCardRowContent(title: MarkupPart, subtitle: MarkupPart, right: MarkupPart): Markup {
  return html`<span><span class="row-t">${title}</span>${subtitle && html`<span class="row-s">${subtitle}</span>`}</span><span class="row-r">${right}</span>`;
}

export function renderCardRow(title: MarkupPart, subtitle: MarkupPart, right: MarkupPart): Markup {
  return html`<div class="row an-row">${renderCardRowContent(title, subtitle, right)}</div>`;
}

const ROWS_PER_BATCH = 24;

/**
 * Renders rows in a list with a scrollbar of its own. Long lists are split into batches, which the browser lays out
 * only when they become visible.
 */
export function renderScrollList(rows: readonly Markup[]): Markup {
  const batches = Array.from({ length: Math.ceil(rows.length / ROWS_PER_BATCH) }, (_, i) => {
    const batch = rows.slice(i * ROWS_PER_BATCH, (i + 1) * ROWS_PER_BATCH);
    return i === 0 ? batch : html`<div class="an-batch" style="--n:${batch.length}">${batch}</div>`;
  });
  return html`<div class="rows an-list long" tabindex="0">${batches}</div>`;
}

export function renderAmountAndReturn(amount: string, returnFraction: number | null): Markup {
  return html`<b>${renderNumberColoredBySign(amount)}</b>${renderPercentPill(returnFraction)}`;
}

/** Renders a row with the first and the last value of a chart's line in the period, and the change between them. */
export function renderPeriodChangeRow(
  { name, color }: { name: string; color: Color },
  change: ValueChange,
  formatAmount: FigureFormatter,
): Markup {
  const title = html`${renderColorSwatch(color)}<span class="ell">${name}</span>`;
  return renderCardRow(
    title,
    `${formatAmount(change.a)} → ${formatAmount(change.b)}`,
    renderAmountAndReturn(formatAmount(change.d, true), change.pct),
  );
}
