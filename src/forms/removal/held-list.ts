/** Formats holdings as lines with a label and a figure. */
import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { pxOf } from '../draft/market-price';
import { tickerOf } from '../draft/tickers';
import { fmtQty } from '../../foundation/text/numbers';
import { formatUsd } from '../../foundation/text/money';

const MOST_LINES = 8;

export function line(label: string, value: string, cls = ''): Markup {
  return html`<div><dt>${label}</dt><dd class="num ${cls}">${value}</dd></div>`;
}

export function unitsText(id: string, units: number): string {
  return `${fmtQty(units)} ${tickerOf(id)}`;
}

/** Shows a dash when the price is unknown. */
export function priceText(dollars: number | null): string {
  return dollars === null ? '—' : formatUsd(dollars);
}

/** Shows a dash when there is no price. */
export function valueText(units: number, price: number, currency = app.live ? app.displayCur() : 'USD'): string {
  return vc.money(price > 0 || units === 0 ? units * price : null, app.live, currency);
}

export function heldList(items: readonly { id: string; q: number }[]): Markup {
  const lines = items
    .slice(0, MOST_LINES)
    .map(({ id, q }) => line(`${tickerOf(id)} · ${fmtQty(q)}`, valueText(q, pxOf(id))));
  const hiddenCount = items.length - MOST_LINES;
  return html`<dl class="slip">${lines}${hiddenCount > 0 && html`<div class="say hint">${T('и ещё {n}', { n: hiddenCount })}</div>`}</dl>`;
}
