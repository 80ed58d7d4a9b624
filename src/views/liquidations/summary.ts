/** The liquidations of a period: totals, by exchange and by coin. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { liq } from '../../market/liq';
import {
  areAllLiquidationFeedsDown,
  isLiquidationFeedDown,
  isLiquidationTotalUnknown,
} from '../../market/liquidations/total-24-hours';
import {
  type LiquidationPageFilter,
  SUMMARY_PERIODS,
  getFilteredLiquidationsStart,
} from '../../market/liquidations/filter';
import type { LiquidationTotals, LiquidationSummary } from '../../market/liquidations/types';
import {
  renderEmptyOrLoadingState,
  renderMarketCard,
  renderOfflineNotice,
  renderLongShortBar,
  renderToolButton,
  renderMarketWarning,
} from '../markets/kit/page-markup';
import { type TableColumn, renderTable } from '../markets/kit/table';
import { renderPositionSideBadge } from './liquidation-feed';
import { listLiquidationAlerts } from './liquidation-alerts';
import { renderDropdownButton } from '../../foundation/ui/choices';
import { renderDotSeparatedUnbreakableItems } from '../../foundation/ui/dot-separated';
import { formatNumber, formatPercent } from '../../foundation/text/numbers';
import { getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';

const TOP_COINS = 10;
/** The page's width in pixels up to which tables show shortened figures. */
const MAX_NARROW_WIDTH = 600;
const NO_LIQUIDATIONS: LiquidationTotals = { usd: 0, long: 0, short: 0 };

const formatShare = (part: number, { usd: dollars }: LiquidationTotals): string =>
  formatPercent(dollars ? part / dollars : null, 1, false);

const renderSplitBar = ({ long, short }: LiquidationTotals): MarkupPart =>
  long + short > 0 ? renderLongShortBar(long / (long + short)) : html`<span class="mix split"></span>`;

/**
 * Returns the first day that the summary covers, or an empty text if it covers everything that was ever recorded. With
 * a filter by size, this can be a later day than the user has chosen.
 */
function getFirstCoveredDay(filter: LiquidationPageFilter, summary: LiquidationSummary): string {
  const { from, to, h } = filter;
  const start = getFilteredLiquidationsStart(filter, summary);
  if (!start || !(from || to || h === 'all')) return from;
  const firstDay = getDayOfMoment(start);
  return firstDay > from && firstDay !== getDayOfMoment(summary.since ?? start) ? firstDay : from;
}

function describePeriod({ from, to, h }: LiquidationPageFilter): string {
  if (from || to)
    return T('Ликвидировано с {a} по {b}', { a: formatDate(from) || '…', b: formatDate(to) || T('сегодня') });
  if (h === 'all') return T('Ликвидировано за всё время');
  return T('Ликвидировано за {p}', { p: T(SUMMARY_PERIODS.find(([hours]) => hours === h)?.[1] ?? '') });
}

function renderLargestLiquidation({ biggest: liquidation }: LiquidationSummary): Markup | false {
  if (!liquidation) return false;
  const details = renderDotSeparatedUnbreakableItems([
    html`<b>${liquidation.sym}</b> ${renderPositionSideBadge(liquidation.side)}`,
    liq.exName(liquidation.ex),
    liq.timeOf(liquidation.at),
  ]);
  return html`<button type="button" class="liq-biggest" data-biggest ${Boolean(liquidation.hour) && html`disabled`}><span class="liq-l">${icon('zap')}${T('Крупнейшая')}</span>
    <b class="liq-v num" data-fit="12">${liq.usd(liquidation.usd)}</b><span class="hint">${details}</span></button>`;
}

function renderTotals(filter: LiquidationPageFilter, summary: LiquidationSummary): Markup {
  const side = (label: string, size: number, cls: string): Markup =>
    html`<div><span class="liq-l">${label}</span><b class="liq-v num ${cls}" data-fit="12">${liq.usd(size)}</b><span class="hint">${formatShare(size, summary)}</span></div>`;
  const noConnectionText = T('Нет связи с биржами: новые ликвидации не поступают, сервер повторяет попытку.');
  if (isLiquidationTotalUnknown(summary)) return renderEmptyOrLoadingState(noConnectionText, 'cloud');
  const from = getFirstCoveredDay(filter, summary);
  if (filter.to && filter.to < from) return renderEmptyOrLoadingState(T('Нет данных'));
  const feedWarning = areAllLiquidationFeedsDown(summary) && renderMarketWarning(noConnectionText);
  return html`<div class="liq-totals"><p class="liq-l">${describePeriod({ ...filter, from })}</p>
    <p class="mk-figure fig" data-fit="14"><span>${liq.usd(summary.usd)}</span><small>${T('{n} ликвидаций', { n: formatNumber(summary.n, 0) })}</small></p>${renderSplitBar(summary)}
    <div class="liq-sides">${side(T('Лонги'), summary.long, 'neg')}${side(T('Шорты'), summary.short, 'pos')}${renderLargestLiquidation(summary)}</div>${feedWarning}</div>`;
}

export function renderLiquidationSummaryCard(
  filter: LiquidationPageFilter,
  summary: LiquidationSummary | null,
  hasFailed: boolean,
): Markup {
  const activeFilters = liq.activeOf(filter);
  const rules = listLiquidationAlerts().filter(({ enabled }) => enabled).length;
  const tools = [
    filter.from || filter.to
      ? html`<span class="hint">${T('за даты фильтра')}</span>`
      : renderDropdownButton('period', filter.h, SUMMARY_PERIODS),
    renderToolButton('filter', 'filter', T('Фильтры'), activeFilters.length > 0, activeFilters.length),
    renderToolButton('rules', 'bell', T('Уведомления'), rules > 0, rules),
  ];
  const filters =
    activeFilters.length > 0 &&
    html`<p class="liq-active"><span class="ell">${activeFilters.join(' · ')}</span><button type="button" class="mini" data-reset>${T('Сбросить')}</button></p>`;
  const placeholder = hasFailed ? renderOfflineNotice() : renderEmptyOrLoadingState(T('Загрузка…'));
  const outdatedWarning =
    summary && hasFailed && renderMarketWarning(T('Нет связи с сервером — показаны последние данные.'));
  return html`<div class="card-head"><h2 class="title" data-fit="13">${T('Сводка')}</h2>${tools}</div><div>${filters}</div>${summary ? renderTotals(filter, summary) : placeholder}${outdatedWarning}`;
}

type SummaryRow = LiquidationTotals & { name: Markup; sym?: string };

function createColumns(head: string, summary: LiquidationSummary, pageWidth: number): TableColumn<SummaryRow>[] {
  const formatDollars = pageWidth <= MAX_NARROW_WIDTH ? liq.usdS : liq.usd;
  const amount = (dollars: number): string => formatDollars(isLiquidationTotalUnknown(summary) ? null : dollars);
  return [
    { key: 'n', head, cell: ({ name }) => html`<span class="liq-name">${name}</span>` },
    { key: 'long', head: T('Лонги'), cell: ({ long }) => amount(long) },
    { key: 'short', head: T('Шорты'), cell: ({ short }) => amount(short) },
    { key: 'split', head: '', cell: renderSplitBar },
    { key: 'usd', head: T('Всего'), cell: ({ usd: dollars }) => html`<b>${amount(dollars)}</b>` },
    { key: 'share', head: T('Доля'), cell: ({ usd: dollars }) => formatShare(dollars, summary) },
  ];
}

function renderStorageNote({ since, keepDays = 365 }: LiquidationSummary): Markup | false {
  if (!since) return false;
  const d = formatDate(getDayOfMoment(since));
  const kept = T('Сервер хранит ликвидации с {d}: итоги по часам — всегда, каждую ликвидацию — {n} дней.', {
    d,
    n: keepDays,
  });
  return html`<footer class="card mk-source"><p>${kept} ${T('MEXC и KuCoin не публикуют ликвидации — их в списке нет.')}</p></footer>`;
}

export function renderLiquidationSummaryTables(summary: LiquidationSummary, pageWidth: number): Markup {
  const exchanges = liq.EXS.map(([id, name]): SummaryRow => {
    const connectionWarning =
      isLiquidationFeedDown(summary, id) &&
      html`<i class="dot net-off" role="img" title="${T('Нет связи с биржей')}"></i>`;
    return {
      ...(summary.byEx?.[id] ?? NO_LIQUIDATIONS),
      name: html`${liq.exIcon(id)}<b>${name}</b>${connectionWarning}`,
    };
  });
  const coins = (summary.top ?? []).slice(0, TOP_COINS).map((coin): SummaryRow => ({
    ...coin,
    name: html`${liq.coinIcon(coin.sym)}<b class="ell">${coin.sym}</b><span class="hint">${formatNumber(coin.n, 0)}</span>`,
  }));
  const byExchange = renderTable(exchanges, createColumns(T('Биржа'), summary, pageWidth), { className: 'liq-tbl' });
  const byCoin = renderTable(coins, createColumns(T('Монета'), summary, pageWidth), {
    className: 'liq-tbl',
    getRowAttributes: ({ sym }) => html`data-coin="${sym}"`,
  });
  return html`${renderMarketCard(T('По биржам'), null, byExchange)}${coins.length > 0 && renderMarketCard(T('По монетам'), null, byCoin)}${renderStorageNote(summary)}`;
}
