/** The tables of positions, open orders, trades, deposits and withdrawals. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { formatMoney } from '../../foundation/text/money';
import { formatQuantity, formatPercent } from '../../foundation/text/numbers';
import { formatDate } from '../../foundation/time/date-text';
import { formatTime, getDayOfMoment } from '../../foundation/time/clock';
import { getPositionMargin, getProfitAtPrice } from '../account/margin';
import { getDirectionName, getOrderKindName, getSideName, formatSignedDollars, getProfitClass } from '../account/texts';
import type { Position, Side } from '../account/types';
import type { TradingService } from '../demo/trading-service';
import { renderSegmentedControl } from '../../foundation/ui/choices';

const MAX_SHOWN_FILLS = 100;
const NO_VALUE = '—';

type TableColumn<Row> = readonly [title: string, cell: (row: Row) => MarkupPart];

/** Renders a table. Each cell also has its column's label, because a row is shown as a card if the panel is narrow. */
function renderTable<Row>(rows: readonly Row[], empty: string, columns: readonly TableColumn<Row>[]): Markup {
  if (rows.length === 0) return html`<p class="pp-empty">${empty}</p>`;
  const head = columns.map(([title]) => html`<th>${title}</th>`);
  const renderCells = (row: Row): Markup[] =>
    columns.map(([title, cell]) => html`<td data-label="${title}">${cell(row)}</td>`);
  const body = rows.map((row) => html`<tr>${renderCells(row)}</tr>`);
  return html`<table class="tbl num"><thead><tr>${head}</tr></thead><tbody>${body}</tbody></table>`;
}

function formatMoment({ at }: { at: number }): string {
  return `${formatDate(getDayOfMoment(at), 'short')} ${formatTime(at)}`;
}

function renderLeverage(lev = 1): MarkupPart {
  return lev > 1 && html` <span class="badge">${lev}×</span>`;
}

function renderColored(text: string, sign: number): Markup {
  return html`<span class="${getProfitClass(sign)}">${text}</span>`;
}

function renderSide({ side }: { side: Side }): Markup {
  return renderColored(getSideName(side), side === 'buy' ? 1 : -1);
}

function renderActionButton(attribute: string, value: string, label: string): Markup {
  return html`<button type="button" class="btn sm" data-${attribute}="${value}">${label}</button>`;
}

function renderOpenProfit(position: Position, price: number | null): MarkupPart {
  if (!price) return NO_VALUE;
  const [result, margin] = [getProfitAtPrice(position, price), getPositionMargin(position)];
  return renderColored(
    formatSignedDollars(result) + (margin > 0 ? ` (${formatPercent(result / margin)})` : ''),
    result,
  );
}

function renderPositions(tradingService: TradingService): Markup {
  const { account, formatPriceOfInstrument: formatPrice, priceOf } = tradingService;
  const rows = account.positions().map(([key, position]) => ({ ...position, key, price: priceOf(key) }));
  const formatPriceOrDash = (key: string, price: number | null): string => (price ? formatPrice(key, price) : NO_VALUE);
  return renderTable(rows, T('Открытых позиций нет'), [
    [T('Инструмент'), ({ title, key }) => html`<b>${title || key}</b>`],
    [T('Сторона'), (row) => [renderColored(getDirectionName(row), Math.sign(row.qty)), renderLeverage(row.lev)]],
    [T('Размер'), ({ qty }) => formatQuantity(Math.abs(qty))],
    [T('Стоимость'), ({ qty, price, avg }) => formatMoney(Math.abs(qty) * (price ?? avg))],
    [T('Цена входа'), ({ key, avg }) => formatPrice(key, avg)],
    [T('Цена'), ({ key, price }) => formatPriceOrDash(key, price)],
    [T('Маржа'), (row) => formatMoney(getPositionMargin(row))],
    [T('Ликвидация'), ({ key }) => formatPriceOrDash(key, tradingService.getShownLiquidationPrice(key))],
    [T('П/У (ROE)'), (row) => renderOpenProfit(row, row.price)],
    ['', ({ key }) => renderActionButton('ppclose', key, T('Закрыть'))],
  ]);
}

function orders({ account, formatPriceOfInstrument: formatPrice }: TradingService): Markup {
  return renderTable(account.openOrders(), T('Активных ордеров нет'), [
    [T('Время'), formatMoment],
    [T('Инструмент'), ({ title }) => html`<b>${title}</b>`],
    [T('Тип'), ({ role, type }) => getOrderKindName(role ?? type)],
    [T('Сторона'), renderSide],
    [T('Цена'), ({ key, price }) => formatPrice(key, price ?? 0)],
    [T('Количество'), ({ qty }) => formatQuantity(qty)],
    [T('Стоимость'), ({ qty, price }) => formatMoney(qty * (price ?? 0))],
    ['', ({ id }) => renderActionButton('ppcancel', id, T('Отменить'))],
  ]);
}

function fills({ account, formatPriceOfInstrument: formatPrice }: TradingService): Markup {
  return renderTable(account.d.fills.slice(0, MAX_SHOWN_FILLS), T('Сделок пока нет'), [
    [T('Время'), formatMoment],
    [T('Инструмент'), ({ title, lev }) => html`<b>${title}</b>${renderLeverage(lev)}`],
    [T('Сторона'), (fill) => (fill.liq ? renderColored(T('Ликвидация'), -1) : renderSide(fill))],
    [T('Тип'), ({ liq, type }) => (liq ? T('Ликвидация') : getOrderKindName(type))],
    [T('Цена'), ({ key, price }) => formatPrice(key, price)],
    [T('Количество'), ({ qty }) => formatQuantity(qty)],
    [T('Сумма'), ({ qty, price }) => formatMoney(qty * price)],
    [T('Комиссия'), ({ fee }) => formatMoney(fee)],
    [T('Результат'), ({ pnl }) => (pnl ? renderColored(formatSignedDollars(pnl), pnl) : NO_VALUE)],
  ]);
}

function moves({ account }: TradingService): Markup {
  const names = { out: T('Вывод'), fund: T('Депозит'), in: T('Пополнение') };
  const rows = (account.d.moves ?? []).map(({ at, kind, v }) => ({ at, kind, v: kind === 'out' ? -v : v }));
  return renderTable(rows, T('Движений средств нет'), [
    [T('Время'), formatMoment],
    [T('Операция'), ({ kind }) => names[kind]],
    [T('Сумма'), ({ v }) => renderColored(formatSignedDollars(v), v)],
  ]);
}

const TABLES = { positions: renderPositions, orders, fills, moves };
export type TradeTable = keyof typeof TABLES;

export function renderTradeTables(tradingService: TradingService, selectedTable: TradeTable): Markup {
  const { account } = tradingService;
  const [tradeCount, moveCount] = [account.totals().trades, account.d.moves?.length ?? 0];
  const tabs: [TradeTable, string, number][] = [
    ['positions', T('Позиции'), account.positions().length],
    ['orders', T('Открытые ордера'), account.openOrders().length],
    ['fills', T('История сделок'), tradeCount],
    ['moves', T('Движение средств'), moveCount],
  ];
  const choices = tabs.map(([tab, name, count]) => [tab, html`${name}<i>${count > 0 && count}</i>`] as const);
  const excel =
    tradeCount + moveCount > 0 &&
    html`<button type="button" class="btn sm plain" data-ppexcel title="${T('Сохранить сделки в Excel')}">${icon('excel')}Excel</button>`;
  return html`<div class="pp-tables"><div class="pp-tabs">${renderSegmentedControl(choices, selectedTable, 'pptab')}${excel}</div>
    <div class="pp-table" data-table="${selectedTable}">${TABLES[selectedTable](tradingService)}</div></div>`;
}
