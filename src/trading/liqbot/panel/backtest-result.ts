/** The result of a backtest: its figures, the balance as a curve, and the latest trades. */
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import { renderMarketFigures, renderBoldNumberColoredBySign } from '../../../views/markets/kit/page-markup';
import type { ShownBacktestResult } from '../bot';
import type { ExitReason, BacktestStats, BacktestResult, BacktestTrade } from '../engine/types';
import { formatDollars } from '../orders';
import { formatPercent, formatNumber } from '../../../foundation/text/numbers';
import { getSignClass } from '../../../foundation/helpers';
import { formatTime, getDayOfMoment } from '../../../foundation/time/clock';
import { formatDate } from '../../../foundation/time/date-text';

const TRADES_SHOWN = 12;
const CURVE_SIZE = { w: 280, h: 64 };

/**
 * The labels are the texts that `T` translates; whoever shows one passes it through `T` first.
 */
export const EXIT_REASONS: Readonly<Record<ExitReason, string>> = {
  tp: 'тейк',
  sl: 'стоп',
  liq: 'ликвидация',
  time: 'время',
  end: 'конец',
};

const formatDay = (t: number): string => formatDate(getDayOfMoment(t), 'short');
export const formatTradeTime = (t: number): string => `${formatDay(t)} ${formatTime(t, false)}`;
export const getTradeDirection = ({ side }: BacktestTrade): string => (side === 'buy' ? T('Лонг') : T('Шорт'));
/**
 * The drawdown is stored as a positive fraction and shown as a loss: 0.05 becomes −5,0%. Zero is
 * written apart, since negating it would format −0.
 */
export const formatDrawdown = ({ maxDd }: BacktestStats): string => (maxDd > 0 ? formatPercent(-maxDd, 1) : '0%');

const renderColored = (cls: string | false, text: string | number): Markup => html`<b class="${cls}">${text}</b>`;

function renderFigures(stats: BacktestResult['stats']): Markup | false {
  // The final balance takes its colour from the return, because the balance itself doesn't tell a
  // gain from a loss. The share of winning trades is formatted without a sign, and an infinite
  // profit factor as ∞.
  return renderMarketFigures([
    [T('Итог'), renderColored(getSignClass(stats.ret), formatDollars(stats.final))],
    [T('Доходность'), renderBoldNumberColoredBySign(formatPercent(stats.ret, 1))],
    [T('Макс. просадка'), renderColored('neg', formatDrawdown(stats))],
    [T('Сделок'), html`${stats.n} <small>${stats.longs}↑ ${stats.shorts}↓</small>`],
    [T('Прибыльных'), formatPercent(stats.winRate, 1, false)],
    [T('Профит-фактор'), stats.pf === Infinity ? '∞' : formatNumber(stats.pf)],
    [T('Комиссии'), formatDollars(stats.fees)],
    [T('Ликвидаций позиций'), renderColored(stats.liqs > 0 && 'neg', stats.liqs)],
    [T('Купил и держу'), renderBoldNumberColoredBySign(formatPercent(stats.hold, 1))],
  ]);
}

/**
 * Scales the balances into the box of `CURVE_SIZE`, with the lowest at the bottom. Fewer than two
 * points make no line.
 */
function renderEquityCurve(equity: BacktestResult['equity']): Markup | null {
  const [first, last] = [equity[0], equity.at(-1)];
  if (!first || !last || equity.length < 2) return null;
  const values = equity.map(([, value]) => value);
  const low = Math.min(...values);
  // A balance that never changes has a range of 0; dividing by 1 instead keeps the coordinates
  // finite and the curve at the bottom.
  const range = Math.max(...values) - low || 1;
  const x = (t: number): string => (2 + ((t - first[0]) / (last[0] - first[0] || 1)) * (CURVE_SIZE.w - 4)).toFixed(1);
  // The y axis of an SVG points down, hence the subtraction. With balances from 1000 to 1100, 1000
  // lands at 60, 1050 at 32 and 1100 at 4, which leaves 4 units free at both edges.
  const y = (value: number): string => (CURVE_SIZE.h - 4 - ((value - low) / range) * (CURVE_SIZE.h - 8)).toFixed(1);
  const points = equity.map(([t, value]) => `${x(t)},${y(value)}`).join(' ');
  // The path is a level line at the first balance, so the curve shows when the bot was ahead;
  // ending level with the start counts as `pos`.
  return html`<svg class="lb-curve ${last[1] >= first[1] ? 'pos' : 'neg'}" viewBox="0 0 ${CURVE_SIZE.w} ${CURVE_SIZE.h}" preserveAspectRatio="none" aria-hidden="true"><path d="M0 ${y(first[1])}H${CURVE_SIZE.w}"/><polyline points="${points}"/></svg>`;
}

function renderTradeRow(trade: BacktestTrade): Markup {
  const long = trade.side === 'buy';
  const side = html`<span class="badge" title="${getTradeDirection(trade)}">${long ? 'L' : 'S'}</span>`;
  return html`<li>${side}<time class="num">${formatTradeTime(trade.t0)}</time><span>${T(EXIT_REASONS[trade.why])}</span>${renderBoldNumberColoredBySign(formatDollars(trade.pnl, true))}</li>`;
}

function renderLatestTrades(trades: readonly BacktestTrade[]): Markup {
  if (trades.length === 0)
    return html`<p class="bot-note">${T('Сигналов с такими настройками не было — снизьте порог или выберите период длиннее.')}</p>`;
  // With trades in time order, the last 12 are the newest; of 30 trades, number 30 comes first and
  // number 19 last.
  const lines = trades.slice(-TRADES_SHOWN).toReversed().map(renderTradeRow);
  return html`<ul class="lb-trades">${lines}</ul><button type="button" class="btn sm" data-lb="all">${T('Все сделки · {n}', { n: trades.length })}</button>`;
}

export function renderBacktestResult({ from, to, stats, equity, trades }: ShownBacktestResult): Markup {
  const head = html`<h3><b>${T('Результат')}</b><span>${formatDay(from)} — ${formatDay(to)}</span></h3>`;
  return html`<section class="lb-result">${head}${renderFigures(stats)}${renderEquityCurve(equity)}${renderLatestTrades(trades)}</section>`;
}
