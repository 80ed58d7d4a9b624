/** Shows the result of a rebalancing simulation, and the comparison of thresholds. */
import type { ChartData, ValuePoint } from '../../charts/model/types';
import { renderPagination } from '../../app/kit/pager';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import {
  renderEmptyOrLoadingState,
  renderMarketCard,
  renderMarketFigures,
  renderBoldNumberColoredBySign,
  renderMarketWarning,
} from '../../views/markets/kit/page-markup';
import {
  getRebalancingTrades,
  type RebalancingOutcome,
  type RebalancingResult,
  type ThresholdComparison,
} from '../rebalance/run-simulation';
import { getPairTicker } from '../rebalance/rebalance-settings';
import type { PerformanceStats } from '../rebalance/performance';
import { REBALANCE_TIMEFRAMES } from '../rebalance/timeframes';
import type { ValueHistory, RebalanceStrategy } from '../rebalance/types';
import { formatUsd, formatMoney } from '../../foundation/text/money';
import { formatNumber, formatPercent } from '../../foundation/text/numbers';
import { getSignClass } from '../../foundation/helpers';
import { formatTime, getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';
import { formatIsoDay } from '../../foundation/time/days';

/**
 * The length of the short list. The button for the full list appears only when there are more
 * trades than this.
 */
const TRADES_SHOWN = 15;
/** The trades are divided into pages, because a year of hourly checks can have thousands of them. */
const TRADES_PER_PAGE = 100;
const SERIES_COLORS = { bot: '#2F80FF', hold: '#9AA9C7', bitcoin: '#F7931A' };

const formatWholeDollars = (dollars: number): string => formatMoney(dollars, 'USD', { dec: 0 });
/**
 * Takes a fraction and shows it with one decimal. The figures made with it can be negative and
 * carry a sign. Volatility can't, so it calls `formatPercent` itself with the sign turned off.
 */
const formatShortPercent = (fraction: number | null): string => formatPercent(fraction, 1);

/**
 * With daily candles a trade belongs to a whole day, so the date is enough. With shorter candles
 * several trades can fall on one day, and the time is needed to tell them apart.
 */
function formatTradeTime({ tf }: RebalancingResult, time: number): string {
  if (tf === '1D') return formatDate(formatIsoDay(new Date(time)), 'num');
  return `${formatDate(getDayOfMoment(time), 'num')} ${formatTime(time, false)}`;
}

/**
 * Creates the lines of the strategy, of holding the same assets, and of bitcoin. The bitcoin line has a gap wherever no
 * closing price is known.
 */
export function createSimulationChartData({ sim, btc, tf }: RebalancingResult): ChartData<ValuePoint> {
  // All lines get the time points of the strategy's equity, whatever their own history contains.
  // If equity has the times 1, 2 and 3 and another series only 1 and 3, its point at 2 is null.
  // `??` keeps a real value of 0.
  const points = (series: ValueHistory): ValuePoint[] => {
    const byTime = new Map(series);
    return sim.equity.map(([t]) => ({ t, v: byTime.get(t) ?? null }));
  };
  // The strategy comes first and is the one with a filled area. Bitcoin is added only if its
  // history is there.
  const series = [
    { name: T('Бот'), color: SERIES_COLORS.bot, area: true, points: points(sim.equity) },
    { name: T('Купил и держу'), color: SERIES_COLORS.hold, width: 2, points: points(sim.hold) },
    ...(btc ? [{ name: 'Bitcoin', color: SERIES_COLORS.bitcoin, width: 2, points: points(btc) }] : []),
  ];
  return {
    series,
    fmt: formatWholeDollars,
    lastBadge: false,
    tfMs: REBALANCE_TIMEFRAMES[tf].ms,
    intraday: tf !== '1D',
  };
}

/**
 * States in a sentence whether the strategy beat holding the same assets. Returns are fractions,
 * so 0.25 against 0.18 gives 7.0 percentage points. An equal return counts as ahead, with 0.
 */
function renderComparison({ s: botStats, h: holdStats }: RebalancingResult): Markup {
  const isBetter = botStats.ret >= holdStats.ret;
  // The words and the color already tell the direction, so the number itself goes without a minus.
  const p = formatNumber(Math.abs(botStats.ret - holdStats.ret) * 100, 1);
  const text = isBetter
    ? T('Стратегия обогнала «купил и держу» на {p} п.п.', { p })
    : T('Стратегия отстала от «купил и держу» на {p} п.п.', { p });
  return html`<p class="bot-verdict ${isBetter ? 'pos' : 'neg'}">${icon(isBetter ? 'trendUp' : 'trendDown')}<span>${text}</span></p>`;
}

/**
 * The final amount takes its color from the return, because the amount alone doesn't show a gain
 * or a loss. The number of trades comes from the same function as the list below, so the two
 * agree.
 */
function renderFigures({ sim, s }: RebalancingResult): MarkupPart {
  return renderMarketFigures([
    [T('Итог'), html`<b class="${getSignClass(s.ret)}">${formatWholeDollars(sim.final)}</b>`],
    [T('Доходность'), renderBoldNumberColoredBySign(formatShortPercent(s.ret))],
    [T('Годовых'), renderBoldNumberColoredBySign(formatShortPercent(s.cagr))],
    [T('Макс. просадка'), html`<b class="neg">${formatShortPercent(s.maxDd)}</b>`],
    [T('Сделок'), String(getRebalancingTrades(sim).length)],
    [T('Комиссии'), formatWholeDollars(sim.fees)],
    [T('Волатильность (год.)'), formatPercent(s.vol, 1, false)],
    [T('Шарп'), formatNumber(s.sharpe)],
  ]);
}

/**
 * Without stats this returns null and the line is left out, as happens for bitcoin when the result
 * has none.
 */
function renderBenchmark(name: string, stats: PerformanceStats | null): MarkupPart {
  return (
    stats &&
    html`<li><span>${name}</span>${renderBoldNumberColoredBySign(formatShortPercent(stats.ret))}<small class="num">${T('просадка {d}', { d: formatShortPercent(stats.maxDd) })}</small></li>`
  );
}

/** Shows one page of all trades, or only the latest trades if `expandedTradesPage` is null. */
function renderTrades(result: RebalancingResult, expandedTradesPage: number | null): Markup {
  // Newest first, which is what makes the first rows of the list the latest trades. `toReversed`
  // returns a copy, so the simulation's own list keeps its order.
  const trades = getRebalancingTrades(result.sim).toReversed();
  if (trades.length === 0)
    return html`<p class="bot-note">${T('Порог ни разу не превышен — бот только купил в начале.')}</p>`;
  // The short list starts at 0, like page 0. Page 2 starts at 200, and with 249 trades the slice
  // ends early and gives 49 rows.
  const from = (expandedTradesPage ?? 0) * TRADES_PER_PAGE;
  const rows = trades
    .slice(from, from + (expandedTradesPage === null ? TRADES_SHOWN : TRADES_PER_PAGE))
    .map(({ side, sym, cat, t, price, usd }) => {
      const title = `${side === 'sell' ? T('Продажа') : T('Покупка')} ${getPairTicker(sym)}`;
      const details = [T(cat), formatTradeTime(result, t), formatUsd(price)].join(' · ');
      return html`<div class="row bot-trade"><span><span class="row-t">${title}</span><span class="row-s ell">${details}</span></span><b class="row-r num">${formatWholeDollars(usd)}</b></div>`;
    });
  // Rounded up so that a partly filled last page counts: 249 trades make 3 pages.
  const pages = Math.ceil(trades.length / TRADES_PER_PAGE);
  // The short list has no page buttons. The name `trades` leads their presses to the tab's handler
  // of that name, which expects the page's number.
  const pager =
    expandedTradesPage !== null &&
    renderPagination(expandedTradesPage, pages, trades.length, TRADES_PER_PAGE, 'trades');
  const label = expandedTradesPage === null ? T('Все сделки ({n})', { n: trades.length }) : T('Свернуть');
  // With 15 trades or fewer the short list is already complete, so there is nothing to expand.
  // Otherwise one button serves both ways, and its label tells which comes next.
  const more =
    trades.length > TRADES_SHOWN && html`<button type="button" class="btn sm bot-more" data-all>${label}</button>`;
  return html`<div class="rows">${rows}</div>${pager}${more}`;
}

/**
 * Chooses what the result card shows, and the order of the checks matters. Progress comes first,
 * so an earlier result is hidden while a new run loads. Then come the hint before the first run,
 * an error, and at last the full result with its list of trades.
 */
export function renderRebalancingResult(
  result: RebalancingOutcome['result'] | null,
  progressText: string,
  expandedTradesPage: number | null,
): Markup {
  const title = T('Результат');
  if (progressText) return renderMarketCard(title, null, renderEmptyOrLoadingState(progressText));
  if (!result)
    return renderMarketCard(
      title,
      null,
      renderEmptyOrLoadingState(
        T('Настройте стратегию и запустите симуляцию — бот прогонит её по истории цен день за днём.'),
        'line',
      ),
    );
  // An outcome is either an error with a text or a complete result. After this check the remaining
  // code can use the result's fields.
  if ('err' in result) return renderMarketCard(title, null, renderMarketWarning(result.err));
  const period = html`<span class="bot-note num">${formatTradeTime(result, result.from)} — ${formatTradeTime(result, result.to)}</span>`;
  const benchmarks = html`<ul class="bot-rivals">${renderBenchmark(T('Купил и держу'), result.h)}${renderBenchmark(T('Только Bitcoin'), result.b)}</ul>`;
  const note = result.note && html`<p class="bot-note">${result.note}</p>`;
  // The chart's element is left empty here. The tab finds it by the classes `bot-chart` and
  // `chart` after drawing and fills it, so the names must match on both sides.
  const content = [
    renderComparison(result),
    renderFigures(result),
    benchmarks,
    html`<div class="bot-chart"><div class="chart"></div></div>`,
    note,
  ];
  return html`${renderMarketCard(title, period, content, 'bot-result')}${renderMarketCard(T('Сделки'), null, renderTrades(result, expandedTradesPage))}`;
}

/**
 * Used for the tried thresholds and for the holding alike, so that their cells line up in the same
 * four columns.
 */
const renderSweepRow = (name: string, ret: number, dd: number, n: number): Markup =>
  html`<span>${name}</span>${renderBoldNumberColoredBySign(formatShortPercent(ret))}<span class="num">${formatShortPercent(dd)}</span><span class="num">${n}</span>`;

/**
 * Shows one row for each tried threshold and a last one for holding. A row is a button, and its
 * `data-thr` value goes to the tab's `thr` handler, which applies the threshold and runs the
 * simulation again.
 */
export function renderThresholdComparison(
  { rows, hold }: ThresholdComparison,
  { mode, threshold }: RebalanceStrategy,
): Markup {
  // The order must match the cells of `renderSweepRow`: threshold, return, drawdown, number of
  // trades.
  const head = ['Порог', 'Доходность', 'Просадка', 'Сделок'].map((label) => html`<span>${T(label)}</span>`);
  // Two separate marks: `best` comes with the comparison, while the pressed state shows the
  // threshold set now. They can be on different rows.
  const tried = rows.map(({ thr, ret, dd, n, best }) => {
    const name = mode === 'rel' ? `${thr}%` : `${thr} ${T('п.п.')}`;
    return html`<button type="button" class="row ${best && 'best'}" data-thr="${thr}" aria-pressed="${String(thr === threshold)}">${renderSweepRow(name, ret, dd, n)}</button>`;
  });
  const note = T(
    'Лучший порог на прошлом не обещает того же в будущем: смотрите, держится ли преимущество на соседних порогах и на разных периодах.',
  );
  // The row for holding is no button, because it has no threshold to apply. Its number of trades
  // is 0, as holding never rebalances.
  const table = html`<div class="rows"><div class="row bot-heads">${head}</div>${tried}<div class="row">${renderSweepRow(T('Купил и держу'), hold.ret, hold.maxDd, 0)}</div></div>`;
  return renderMarketCard(T('Подбор порога'), null, [table, html`<p class="bot-note">${note}</p>`], 'bot-sweep');
}
