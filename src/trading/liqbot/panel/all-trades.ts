/** A sheet with all trades of a backtest of the liquidation bot. */
import { renderPagination } from '../../../app/kit/pager';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { renderBoldNumberColoredBySign } from '../../../views/markets/kit/page-markup';
import { bindClickHandlers } from '../../../views/markets/kit/page-session';
import type { BacktestResult, BacktestTrade } from '../engine/types';
import { formatDollars } from '../orders';
import { formatTradeTime, EXIT_REASONS, getTradeDirection } from './backtest-result';
import { renderSegmentedControl } from '../../../foundation/ui/choices';
import { setHtml } from '../../../foundation/ui/elements';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { formatPercent, formatPrice } from '../../../foundation/text/numbers';

const TRADES_PER_PAGE = 100;

/**
 * A trade that ends at exactly 0 counts as a loss, so the two lower filters add up to the first.
 */
const FILTERS: readonly (readonly [label: string, holds: (trade: BacktestTrade) => boolean])[] = [
  ['Все', () => true],
  ['Прибыльные', ({ pnl }) => pnl > 0],
  ['Убыточные', ({ pnl }) => pnl <= 0],
];

/**
 * `number` is the trade's place in the whole backtest, whatever the filter and order.
 */
function renderTrade(trade: BacktestTrade, number: number, balanceAfter: number | undefined): Markup {
  const { pnl, margin } = trade;
  const facts = [
    [T('Вход · {t}', { t: formatTradeTime(trade.t0) }), formatPrice(trade.entry)],
    [T('Выход · {t}', { t: formatTradeTime(trade.t1) }), formatPrice(trade.exit)],
    [T('Комиссия'), formatDollars(trade.fee)],
    [T('Депозит после'), formatDollars(balanceAfter ?? NaN)],
  ].map(([label, value]) => html`<div><dt>${label}</dt><dd class="num">${value}</dd></div>`);
  // The percentage relates the result to the margin, not to the balance: $5 on a margin of $50 is
  // 10%. With a margin of 0 it's left out, as the division would give no finite number.
  const result = renderBoldNumberColoredBySign(
    `${formatDollars(pnl, true)}${margin > 0 ? ` · ${formatPercent(pnl / margin, 1)}` : ''}`,
  );
  return html`<li><p><span class="num">#${number}</span><b>${getTradeDirection(trade)}</b><span>${T(EXIT_REASONS[trade.why])}</span>${result}</p><dl>${facts}</dl></li>`;
}

/**
 * The filter, order and page live in this call's variables. Each click handler changes them and
 * calls `draw`, which filters, sorts and cuts the trades again and replaces the whole content of
 * the sheet.
 */
export function openBotTradesSheet({ trades, equity }: BacktestResult): void {
  let filter = 0;
  let newestFirst = true;
  let page = 0;
  const { body } = openSheet({ title: `${T('Сделки бота')} · ${trades.length}`, cls: 'lb-all', body: html`` });
  const draw = (): void => {
    const filters = FILTERS.map(
      ([label, isIncluded], index) => [index, `${T(label)} · ${trades.filter(isIncluded).length}`] as const,
    );
    // The index is attached before filtering, because it gives both the trade's number and its
    // balance: `equity[0]` is the balance before the first trade, so trade 0 reads `equity[1]`.
    const found = [...trades.entries()].filter(([, trade]) => FILTERS[filter]?.[1](trade));
    // Turned round before cutting, so page 0 holds the newest trades; of 250 trades, page 2 holds
    // the remaining 50.
    const listed = (newestFirst ? found.toReversed() : found)
      .slice(page * TRADES_PER_PAGE, (page + 1) * TRADES_PER_PAGE)
      .map(([i, trade]) => renderTrade(trade, i + 1, equity[i + 1]?.[1]));
    const order = newestFirst ? [icon('sortDesc'), T('Сначала новые')] : [icon('sortAsc'), T('Сначала старые')];
    const list =
      listed.length > 0
        ? html`<ul>${listed}</ul>${renderPagination(page, Math.ceil(found.length / TRADES_PER_PAGE), found.length, TRADES_PER_PAGE)}`
        : html`<p class="bot-note">${T('Таких сделок нет')}</p>`;
    setHtml(
      body,
      html`<div class="bot-form">${renderSegmentedControl(filters, filter, 'filter')}</div><button type="button" class="link" data-order>${order}</button>${list}`,
    );
  };
  // Bound once to `body`, which stays while `draw` replaces what's in it.
  bindClickHandlers(body, {
    filter: (index) => {
      // Back to the first page, as the new selection may have fewer pages.
      [filter, page] = [Number(index), 0];
      draw();
    },
    order: () => {
      [newestFirst, page] = [!newestFirst, 0];
      draw();
    },
    page: (newPage) => {
      page = Number(newPage);
      draw();
      body.scrollTo(0, 0);
    },
  });
  draw();
}
