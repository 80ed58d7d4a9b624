/** The markup of the portfolio table in the side panel: its summary, columns and rows. */
import { isSoldOut } from '../../../app/kit/assets/format-asset';
import { sumDayChange } from '../../../app/kit/assets/table';
import { type Amount, toWholeCents, money } from '../../../app/kit/format-money';
import { state } from '../../../app/state';
import type { AssetRow } from '../../../diary/figures/asset-rows';
import { disambiguate, T } from '../../../foundation/i18n';
import { coin, icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import type { SortOrder } from '../../columns/column-set';
import type { ColumnDefinition } from '../../columns/widths';
import { getFigureClass, getChangeClass } from '../../kit/change';
import { keyOf } from '../../tabs/layouts';
import { chartable } from '../../tabs/instrument-info';
import { PORT_GROUPS, PORT_SORTS } from '../../tabs/types';
import { type AssetRowGroup, type GainResult, getGainSincePurchase } from './asset-groups';
import { pick } from '../../../foundation/ui/choices';
import { formatUsd } from '../../../foundation/text/money';
import { fmtPrice, fmtQty, pct } from '../../../foundation/text/numbers';
import { signClass } from '../../../foundation/helpers';

const GAIN_MONEY = 'Прибыль или убыток от средней цены покупки в деньгах';
const GAIN_PCT = 'Прибыль или убыток от средней цены покупки, %';

/** If the rows are grouped by gain, the table shows the gain since the purchase instead of the day's change. */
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
    { id: 'gain', title: 'П/У', hint: GAIN_MONEY, w: 84, min: 48, sort: 'gain', off: !isGroupedByGain },
    { id: 'gainPct', title: 'П/У, %', hint: GAIN_PCT, w: 66, min: 44, sort: 'gainPct', off: !isGroupedByGain },
    { id: 'avg', title: 'Ср. цена', hint: 'Средняя цена покупки', w: 82, min: 46, off: true },
    { id: 'price', title: 'Цена', w: 82, min: 46, sort: 'price', off: true },
    { id: 'qty', title: 'Кол-во', w: 72, min: 42, off: true },
    { id: 'share', title: 'Доля', w: 54, min: 38, sort: 'share', off: true },
  ];
}

const amountOf = (dollars: Amount, sign = false): string => money(dollars, state.live, undefined, { sign });
const toneOfAmount = (dollars: Amount): string => signClass(toWholeCents(dollars));

/** Removes the cents of large amounts, because the columns are narrow. */
export function dropCentsOfLargeSums(dollars: Amount, text: string): string {
  return Math.abs(dollars ?? 0) >= 10_000 ? text.replace(/[.,]\d\d(?=\D*$)/, '') : text;
}

type Figure = [text: string, tone?: string];

const averageOf = ({ asset, avg }: AssetRow): number | null => (asset.kind === 'market' && avg) || null;
const inMoney = (dollars: Amount): Figure => [
  dropCentsOfLargeSums(dollars, amountOf(dollars, true)),
  toneOfAmount(dollars),
];
const inPercent = (fraction: Amount): Figure => [pct(fraction), getChangeClass(pct(fraction))];
const inDollars = (price: Amount): Figure => [price == null ? '—' : fmtPrice(price)];

const OF_THE_DAY = ['dayPct', 'dayAbs'];

const FIGURES: Readonly<Record<string, (row: AssetRow) => Figure>> = {
  value: ({ v }) => [dropCentsOfLargeSums(v, amountOf(v))],
  dayPct: ({ dayPct }) => inPercent(dayPct),
  dayAbs: ({ dayAbs }) => inMoney(dayAbs),
  gain: ({ gain }) => inMoney(gain),
  gainPct: ({ gainPct }) => inPercent(gainPct),
  avg: (row) => inDollars(averageOf(row)),
  price: ({ p }) => inDollars(p),
  qty: ({ q }) => [fmtQty(q)],
  share: ({ share }) => [pct(share, 1, false)],
};

function stat(label: string, { amount, fraction }: GainResult): Markup {
  return html`<p class="${toneOfAmount(amount)}"><small>${label}</small><b class="num">${amountOf(amount, true)}</b><span class="num">${fraction !== null && pct(fraction)}</span></p>`;
}

export function summary(rows: readonly AssetRow[]): Markup {
  const { live } = state;
  const gain = getGainSincePurchase(rows);
  const { dayAbs: amount = null, dayPct: fraction = null } = live ? sumDayChange(live) : {};
  return html`<p class="tp-total"><small>${T('Портфель')}</small><b class="fig num">${amountOf(live?.usd)}</b></p>
    ${stat(T(disambiguate('За день', 'Изменение за день')), { amount, fraction })}${gain.amount !== null && stat(T('С покупки'), gain)}`;
}

export function renderPortfolioControls(grouping: string, { key, dir }: SortOrder): Markup {
  const [label, iconName] = dir === 'asc' ? [T('По возрастанию'), 'sortAsc'] : [T('По убыванию'), 'sortDesc'];
  return html`<div><small>${T('Группировка')}</small>${pick('tpgroup', grouping, PORT_GROUPS)}</div>
    <div><small>${T('Порядок')}</small>${pick('tpsort', key, PORT_SORTS)}</div>
    <button type="button" class="icon-btn sm" data-tpdir aria-label="${label}" title="${label}">${icon(iconName)}</button>`;
}

export function renderAssetGroupHead({ name, value, amount, fraction }: AssetRowGroup): Markup {
  const share = fraction !== null && ` · ${pct(fraction)}`;
  const change =
    amount !== null && html`<span class="num ${toneOfAmount(amount)}">${amountOf(amount, true)}${share}</span>`;
  return html`<p class="tp-bucket"><b class="ell">${T(name)}</b><span class="num">${amountOf(value)}</span>${change}</p>`;
}

export function renderAssetRow(
  row: AssetRow,
  columns: readonly ColumnDefinition[],
  isGroupedByGain: boolean,
  activeKey: string,
): Markup {
  const { id, asset, q, p } = row;
  const average = isGroupedByGain && averageOf(row);
  const isSold = isSoldOut(row);
  const details = `${fmtQty(q)} · ${average ? `${T('ср.')} ${formatUsd(average)}` : formatUsd(p)}`;
  const figures = columns.slice(1).map((column) => {
    const isEmpty = isSold && !OF_THE_DAY.includes(column.id);
    const [text = '', tone] = (!isEmpty && FIGURES[column.id]?.(row)) || [];
    return html`<span class="${getFigureClass(text, tone)}">${text}</span>`;
  });
  const cells = html`<span class="kc-name">${coin(asset, 'sm')}<span><b class="ell">${asset.ticker || id}</b><small class="num">${isSold ? T('Позиция закрыта') : details}</small></span></span>${figures}`;
  const key = keyOf({ a: id });
  return chartable(asset)
    ? html`<button type="button" class="kc-row ${key === activeKey && 'on'}" data-opens="${key}" aria-current="${String(key === activeKey)}">${cells}</button>`
    : html`<div class="kc-row">${cells}</div>`;
}
