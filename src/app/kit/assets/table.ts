/** Renders the asset table for wide screens, with sortable columns, groups and totals. */
import type { AssetRow } from '../../../diary/figures/asset-rows';
import type { LiveView } from '../../../diary/types';
import { MONEY_EPSILON } from '../../../diary/ledger/allocation';
import { T } from '../../../foundation/i18n';
import { renderAssetIcon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { formatCompactAmount } from '../../../foundation/text/money';
import { getFormattedNumberSign, formatShortQuantity, MINUS, formatPercent } from '../../../foundation/text/numbers';
import {
  getPriceWarning,
  formatGainInDisplayCurrency,
  isSoldOut,
  getValueIfPriced,
  formatWeightBarLength,
  formatAssetWeight,
  getTickerOrId,
} from './format-asset';
import { getAssetSort } from './sort';
import {
  type Amount,
  convertDollars,
  formatConvertedDollars,
  formatUnitPrice,
  getDisplayCurrencySign,
} from '../format-money';
import { getDisplayCurrency } from '../../rates/display-currency';
import { calculateTodayChange } from '../today-change';
import './tables.css';
import { getSignClass } from '../../../foundation/helpers';
import { sum } from '../../../foundation/lists';

export interface AssetTotals {
  v: number;
  /** Today's change in dollars; null until it is known. */
  dayAbs: number | null;
  /** Today's change as a fraction; null until it is known. */
  dayPct: number | null;
  /** The purchase cost of all assets for which it is known. */
  cost: number;
  gain: number;
  gainPct: number | null;
}

/** Today's change of all assets, including those that were sold since the last close. */
export function getTodayPortfolioChangeInDollars(live: LiveView): Pick<AssetTotals, 'dayAbs' | 'dayPct'> {
  const cur = getDisplayCurrency();
  const { income, ret } = calculateTodayChange(live, cur);
  return { dayAbs: income && income / (convertDollars(1, live, cur) || 1), dayPct: ret };
}

/**
 * Returns the figures for the last row of the table: the sums of the held assets, and today's change, which includes
 * assets that were sold since the last close.
 */
export function calculateAssetTotals(rows: readonly AssetRow[], live: LiveView): AssetTotals {
  const v = sum(rows, (row) => row.v);
  const priced = rows.filter((row) => row.cost !== null);
  const cost = sum(priced, (row) => row.cost);
  const gain = sum(priced, (row) => row.gain);
  return {
    v,
    ...getTodayPortfolioChangeInDollars(live),
    cost,
    gain,
    gainPct: cost > MONEY_EPSILON ? gain / cost : null,
  };
}

/**
 * Renders the heading of a column by which the table can be sorted. `groupLabel` is the name of the column group.
 * Screen readers read it before a short heading such as "%".
 */
function renderSortableHeading(key: string, label: string, attributes?: Markup, groupLabel?: string): Markup {
  const sort = getAssetSort();
  const sorted = sort.key === key;
  const up = sort.dir === 'asc';
  return html`<th ${attributes} ${sorted && html`class="sorted" aria-sort="${up ? 'ascending' : 'descending'}"`}><button type="button" data-sort="${key}" ${groupLabel && html`aria-label="${groupLabel}, ${label}"`}>${label}${sorted && (up ? ' ↑' : ' ↓')}</button></th>`;
}

function renderColumnGroupHeading(label: string): Markup {
  return html`<th colspan="2" class="grp"><span>${label}</span></th>`;
}

function renderTableHead(): Markup {
  const both = html`rowspan="2"`;
  const [day, gain] = [T('Изм. за день'), T('С покупки')];
  const under = (amountKey: string, percentKey: string, groupLabel: string): MarkupPart => [
    renderSortableHeading(amountKey, getDisplayCurrencySign(), undefined, groupLabel),
    renderSortableHeading(percentKey, '%', undefined, groupLabel),
  ];
  return html`<thead><tr>${renderSortableHeading('name', T('Актив'), both)}<th rowspan="2">${T('Кол-во')}</th>${renderSortableHeading('value', T('Стоимость'), both)}${renderSortableHeading('price', T('Курс'), both)}${renderColumnGroupHeading(day)}${renderColumnGroupHeading(gain)}${renderSortableHeading('share', T('Доля'), both)}</tr>
    <tr>${under('dayAbs', 'dayPct', day)}${under('gain', 'gainPct', gain)}</tr></thead>`;
}

type Changes = Pick<AssetRow, 'dayAbs' | 'dayPct' | 'gain' | 'gainPct'>;

interface AmountFormatters {
  formatValue(usd: Amount): string;
  formatChange(usd: Amount): string;
  formatGain(usd: Amount): string;
}

function createFullFormatters(live: LiveView): AmountFormatters {
  return {
    formatValue: (usd) => formatConvertedDollars(usd, live),
    formatChange: (usd) => formatConvertedDollars(usd, live, undefined, { sign: true }),
    formatGain: (usd) => formatGainInDisplayCurrency(usd, live),
  };
}

/**
 * Creates formatters that shorten very large amounts, because no window has room for all digits of several such
 * amounts.
 */
function createCompactFormatters(live: LiveView): AmountFormatters {
  const signed = (usd: Amount): string => {
    const amount = convertDollars(usd, live) ?? NaN;
    return `${amount < 0 ? MINUS : amount > 0 ? '+' : ''}${formatCompactAmount(Math.abs(amount), getDisplayCurrency())}`;
  };
  return {
    formatValue: (usd) => formatCompactAmount(convertDollars(usd, live), getDisplayCurrency()),
    formatChange: signed,
    formatGain: signed,
  };
}

/** Four cells: the change today and since the purchase, each as an amount and in per cent. */
function renderChangeCells({ dayAbs, dayPct, gain, gainPct }: Changes, formatters: AmountFormatters): Markup {
  const texts = [
    formatters.formatChange(dayAbs),
    formatPercent(dayPct),
    formatters.formatGain(gain),
    formatPercent(gainPct),
  ];
  return html`${texts.map((text) => html`<td class="${getSignClass(getFormattedNumberSign(text))}">${text}</td>`)}`;
}

function renderTextUnderTicker(row: AssetRow, ticker: string): Markup | '' | false {
  if (isSoldOut(row)) return html`<small>${T('Позиция закрыта')}</small>`;
  const { name } = row.asset;
  const named = Boolean(name) && name !== ticker;
  const warning = getPriceWarning(row);
  return (
    (named || warning !== null) &&
    html`<small>${warning}<span class="ell">${warning && named && '\u00a0· '}${named && name}</span></small>`
  );
}

function renderCells(row: AssetRow, live: LiveView, formatters: AmountFormatters): Markup {
  const ticker = getTickerOrId(row);
  const held = !isSoldOut(row);
  return html`<td><span class="as-n">${renderAssetIcon(row.asset, 'sm')}<span><b class="ell">${ticker}</b>${renderTextUnderTicker(row, ticker)}</span></span></td>
    <td class="q">${held && formatShortQuantity(row.q)}</td><td class="v">${held && formatters.formatValue(getValueIfPriced(row))}</td><td>${held && formatUnitPrice(row.p, live)}</td>
    ${renderChangeCells(row, formatters)}<td class="s">${held && formatAssetWeight(row.share)}</td>`;
}

function renderTableRow(
  row: AssetRow,
  live: LiveView,
  formatters: AmountFormatters,
  renderRow: AssetRowRenderer,
): Markup {
  const key = getAssetRowKey(row);
  return html`<tr data-asset="${row.id}" data-row="${key}" tabindex="0" style="--share:${formatWeightBarLength(row.share)}">${renderRow(key, () => renderCells(row, live, formatters))}</tr>`;
}

/**
 * Chooses how amounts are formatted, and the CSS classes for their length. Long amounts leave no room for tickers, so
 * the style sheet uses these classes to hide the weight first, then the quantity.
 */
function chooseAmountFormat(values: readonly number[], live: LiveView): { length: string; sums: AmountFormatters } {
  const largest = convertDollars(Math.max(0, ...values), live) ?? 0;
  const length = largest >= 1e8 ? 'long longest' : largest >= 1e7 ? 'long' : '';
  return { length, sums: largest >= 1e11 ? createCompactFormatters(live) : createFullFormatters(live) };
}

/** Identifies a row. An asset that lies in several categories has a row in each of them if the rows are grouped. */
export function getAssetRowKey({ id, cat }: AssetRow): string {
  return `${id} ${cat}`;
}

/**
 * Decides when the content of an asset's row is rendered. Either returns the markup from `write` at once, or returns
 * null and renders the content later. `key` is the row's `data-row`.
 */
export type AssetRowRenderer = (key: string, write: () => Markup) => Markup | null;
export const renderRowImmediately: AssetRowRenderer = (_, write) => write();

export interface AssetGroup {
  head: Markup;
  rows: readonly AssetRow[];
}

/** The table of assets for a wide screen. `limit` is the largest number of rows, `totals` adds a row at the end. */
export function renderAssetTable(
  rows: readonly AssetRow[],
  live: LiveView,
  limit?: number | null,
  totals?: AssetTotals | null,
  renderRow = renderRowImmediately,
): Markup {
  const shown = limit ? rows.slice(0, limit) : rows;
  const { length, sums: formatters } = chooseAmountFormat([...shown.map(({ v }) => v), totals?.v ?? 0], live);
  const foot =
    totals &&
    html`<tfoot><tr>
    <td>${T('Итог')}</td><td class="q"></td><td class="v">${formatters.formatValue(totals.v)}</td><td></td>${renderChangeCells(totals, formatters)}<td class="s">100%</td></tr></tfoot>`;
  return html`<table class="tbl as-tbl ${length} ${totals && 'summed'}">${renderTableHead()}<tbody>${shown.map((row) => renderTableRow(row, live, formatters, renderRow))}</tbody>${foot}</table>`;
}

/** All groups share one table, so that their columns line up. */
export function renderGroupedAssetTable(
  groups: readonly AssetGroup[],
  live: LiveView,
  renderRow = renderRowImmediately,
): Markup {
  const { length, sums: formatters } = chooseAmountFormat(
    groups.flatMap(({ rows }) => rows.map(({ v }) => v)),
    live,
  );
  const bodies = groups.map(
    ({ head: name, rows }) =>
      html`<tbody><tr class="grp-r"><th colspan="9" scope="rowgroup">${name}</th></tr>${rows.map((row) => renderTableRow(row, live, formatters, renderRow))}</tbody>`,
  );
  return html`<table class="tbl as-tbl ${length}">${renderTableHead()}${bodies}</table>`;
}

/**
 * Makes Enter open the focused row of a table. A row isn't a button, so the browser doesn't turn Enter into a click.
 */
export function openTableRowsOnEnter(): void {
  document.addEventListener('keydown', (event) => {
    const { target, key } = event;
    if (key !== 'Enter' || !(target instanceof HTMLElement) || !target.matches('tr[tabindex]')) return;
    event.preventDefault();
    target.click();
  });
}
