/** The markup of the portfolio table in the side panel: its summary, columns and rows. */
import { isSoldOut } from '../../../app/kit/assets/format-asset';
import { getTodayPortfolioChangeInDollars } from '../../../app/kit/assets/table';
import { type Amount, toWholeCents, formatConvertedDollars } from '../../../app/kit/format-money';
import { state } from '../../../app/state';
import type { AssetRow } from '../../../diary/figures/asset-rows';
import { choosePhraseForAmbiguousWord, T } from '../../../foundation/i18n';
import { renderAssetIcon, icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import type { SortOrder } from '../../columns/list-columns';
import type { ColumnDefinition } from '../../columns/column-widths';
import { getNumberCellCssClass, getChangeCssClass } from '../../kit/price-change';
import { getAssetOrQuoteKey } from '../../tabs/tab-layouts';
import { isChartableAsset } from '../../tabs/instrument-info';
import { PORTFOLIO_GROUPINGS, PORTFOLIO_SORTINGS } from '../../tabs/types';
import { type AssetRowGroup, type GainResult, sumGainsSincePurchase } from './asset-groups';
import { renderDropdownButton } from '../../../foundation/ui/choices';
import { formatUsd } from '../../../foundation/text/money';
import { formatQuantity, formatPercent } from '../../../foundation/text/numbers';
import { getSignClass } from '../../../foundation/helpers';

const GAIN_HINT = 'Прибыль или убыток от средней цены покупки в деньгах';
const GAIN_PERCENT_HINT = 'Прибыль или убыток от средней цены покупки, %';

/**
 * Returns the columns that the user can show. If the rows are grouped by gain, the gain since the purchase is shown by
 * default instead of the day's change.
 */
export function getPortfolioColumns(isGroupedByGain: boolean): ColumnDefinition[] {
  return [
    { id: 'name', title: 'Актив', min: 88, sort: 'name', fixed: true },
    { id: 'value', title: 'Стоимость', w: 80, min: 48, sort: 'value' },
    {
      id: 'dayPct',
      title: 'День, %',
      hint: 'Изменение за день, %',
      w: 60,
      min: 42,
      sort: 'dayPct',
      off: isGroupedByGain,
    },
    {
      id: 'dayAbs',
      title: 'День',
      hint: 'Изменение за день в деньгах',
      w: 74,
      min: 46,
      sort: 'dayAbs',
      off: isGroupedByGain,
    },
    { id: 'gain', title: 'П/У', hint: GAIN_HINT, w: 84, min: 48, sort: 'gain', off: !isGroupedByGain },
    { id: 'gainPct', title: 'П/У, %', hint: GAIN_PERCENT_HINT, w: 66, min: 44, sort: 'gainPct', off: !isGroupedByGain },
    { id: 'avg', title: 'Ср. цена', hint: 'Средняя цена покупки', w: 82, min: 46, off: true },
    { id: 'price', title: 'Цена', w: 82, min: 46, sort: 'price', off: true },
    { id: 'qty', title: 'Кол-во', w: 72, min: 42, off: true },
    { id: 'share', title: 'Доля', w: 54, min: 38, sort: 'share', off: true },
  ];
}

const formatAmount = (dollars: Amount, sign = false): string =>
  formatConvertedDollars(dollars, state.live, undefined, { sign });
const getAmountClass = (dollars: Amount): string => getSignClass(toWholeCents(dollars));

/** Removes the cents of amounts from $10,000 on, because the columns are narrow. Smaller amounts keep them. */
export function removeCentsFromLargeAmount(dollars: Amount, formattedAmount: string): string {
  return Math.abs(dollars ?? 0) >= 10_000 ? formattedAmount.replace(/[.,]\d\d(?=\D*$)/, '') : formattedAmount;
}

type TableCell = [text: string, tone?: string];

const getAveragePurchasePrice = ({ asset, avg }: AssetRow): number | null => (asset.kind === 'market' && avg) || null;
const createAmountCell = (dollars: Amount): TableCell => [
  removeCentsFromLargeAmount(dollars, formatAmount(dollars, true)),
  getAmountClass(dollars),
];
const createPercentCell = (fraction: Amount): TableCell => [
  formatPercent(fraction),
  getChangeCssClass(formatPercent(fraction)),
];
/** A price in dollars, with its sign because the amounts beside it may be in another currency. */
const createPriceCell = (price: Amount): TableCell => [price == null ? '—' : formatUsd(price)];

const DAY_COLUMNS = ['dayPct', 'dayAbs'];

const CELLS_BY_COLUMN: Readonly<Record<string, (row: AssetRow) => TableCell>> = {
  value: ({ v }) => [removeCentsFromLargeAmount(v, formatAmount(v))],
  dayPct: ({ dayPct }) => createPercentCell(dayPct),
  dayAbs: ({ dayAbs }) => createAmountCell(dayAbs),
  gain: ({ gain }) => createAmountCell(gain),
  gainPct: ({ gainPct }) => createPercentCell(gainPct),
  avg: (row) => createPriceCell(getAveragePurchasePrice(row)),
  price: ({ p }) => createPriceCell(p),
  qty: ({ q }) => [formatQuantity(q)],
  share: ({ share }) => [formatPercent(share, 1, false)],
};

function renderGain(label: string, { amount, fraction }: GainResult): Markup {
  return html`<p class="${getAmountClass(amount)}"><small>${label}</small><b class="num">${formatAmount(amount, true)}</b><span class="num">${fraction !== null && formatPercent(fraction)}</span></p>`;
}

export function renderPortfolioSummary(rows: readonly AssetRow[]): Markup {
  const { live } = state;
  const gain = sumGainsSincePurchase(rows);
  const { dayAbs: amount = null, dayPct: fraction = null } = live ? getTodayPortfolioChangeInDollars(live) : {};
  return html`<p class="tp-total"><small>${T('Портфель')}</small><b class="fig num">${formatAmount(live?.usd)}</b></p>
    ${renderGain(T(choosePhraseForAmbiguousWord('За день', 'Изменение за день')), { amount, fraction })}${gain.amount !== null && renderGain(T('С покупки'), gain)}`;
}

export function renderPortfolioControls(grouping: string, { key, dir }: SortOrder): Markup {
  const [label, iconName] = dir === 'asc' ? [T('По возрастанию'), 'sortAsc'] : [T('По убыванию'), 'sortDesc'];
  return html`<div><small>${T('Группировка')}</small>${renderDropdownButton('tpgroup', grouping, PORTFOLIO_GROUPINGS)}</div>
    <div><small>${T('Порядок')}</small>${renderDropdownButton('tpsort', key, PORTFOLIO_SORTINGS)}</div>
    <button type="button" class="icon-btn sm" data-tpdir aria-label="${label}" title="${label}">${icon(iconName)}</button>`;
}

export function renderAssetGroupHead({ name, value, amount, fraction }: AssetRowGroup): Markup {
  const percentText = fraction !== null && ` · ${formatPercent(fraction)}`;
  const change =
    amount !== null &&
    html`<span class="num ${getAmountClass(amount)}">${formatAmount(amount, true)}${percentText}</span>`;
  return html`<p class="tp-bucket"><b class="ell">${T(name)}</b><span class="num">${formatAmount(value)}</span>${change}</p>`;
}

export function renderAssetRow(
  row: AssetRow,
  columns: readonly ColumnDefinition[],
  isGroupedByGain: boolean,
  activeKey: string,
): Markup {
  const { id, asset, q, p } = row;
  const average = isGroupedByGain && getAveragePurchasePrice(row);
  const isSold = isSoldOut(row);
  const details = `${formatQuantity(q)} · ${average ? `${T('ср.')} ${formatUsd(average)}` : formatUsd(p)}`;
  const figures = columns.slice(1).map((column) => {
    const isEmpty = isSold && !DAY_COLUMNS.includes(column.id);
    const [text = '', tone] = (!isEmpty && CELLS_BY_COLUMN[column.id]?.(row)) || [];
    return html`<span class="${getNumberCellCssClass(text, tone)}">${text}</span>`;
  });
  const cells = html`<span class="kc-name">${renderAssetIcon(asset, 'sm')}<span><b class="ell">${asset.ticker || id}</b><small class="num">${isSold ? T('Позиция закрыта') : details}</small></span></span>${figures}`;
  const key = getAssetOrQuoteKey({ a: id });
  return isChartableAsset(asset)
    ? html`<button type="button" class="kc-row ${key === activeKey && 'on'}" data-opens="${key}" aria-current="${String(key === activeKey)}">${cells}</button>`
    : html`<div class="kc-row">${cells}</div>`;
}
