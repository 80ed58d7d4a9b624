/** The result of a test: its figures, the balance as a curve, and the latest trades. */
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import { cells, signed } from '../../../views/markets/kit/pieces';
import type { ShownTestResult } from '../bot';
import type { ExitReason, TestFigures, TestResult, TestTrade } from '../engine/types';
import { formatDollars } from '../orders';
import { pct, num } from '../../../foundation/text/numbers';
import { signClass } from '../../../foundation/helpers';
import { fmtTime, isoAt } from '../../../foundation/time/clock';
import { fmtDate } from '../../../foundation/time/date-text';

const TRADES_SHOWN = 12;
const CURVE = { w: 280, h: 64 };

/**
 * The texts are stored untranslated, so whoever shows one must pass it through T, as tradeLine
 * does.
 */
export const EXIT_REASONS: Readonly<Record<ExitReason, string>> = {
  tp: 'тейк',
  sl: 'стоп',
  liq: 'ликвидация',
  time: 'время',
  end: 'конец',
};

const dayText = (t: number): string => fmtDate(isoAt(t), 'short');
export const formatTradeTime = (t: number): string => `${dayText(t)} ${fmtTime(t, false)}`;
export const getTradeDirection = ({ side }: TestTrade): string => (side === 'buy' ? T('Лонг') : T('Шорт'));
/**
 * The drawdown is held as a positive number and negated for display; zero has its own text, so pct
 * never gets -0.
 */
export const formatDrawdown = ({ maxDd }: TestFigures): string => (maxDd > 0 ? pct(-maxDd, 1) : '0%');

const coloured = (cls: string | false, text: string | number): Markup => html`<b class="${cls}">${text}</b>`;

function figures(stats: TestResult['stats']): Markup | false {
  return cells([
    [T('Итог'), coloured(signClass(stats.ret), formatDollars(stats.final))],
    [T('Доходность'), signed(pct(stats.ret, 1))],
    [T('Макс. просадка'), coloured('neg', formatDrawdown(stats))],
    [T('Сделок'), html`${stats.n} <small>${stats.longs}↑ ${stats.shorts}↓</small>`],
    [T('Прибыльных'), pct(stats.winRate, 1, false)],
    [T('Профит-фактор'), stats.pf === Infinity ? '∞' : num(stats.pf)],
    [T('Комиссии'), formatDollars(stats.fees)],
    [T('Ликвидаций позиций'), coloured(stats.liqs > 0 && 'neg', stats.liqs)],
    [T('Купил и держу'), signed(pct(stats.hold, 1))],
  ]);
}

/**
 * Draws nothing for fewer than two points. The points must be in order of time, because the first
 * and the last set the horizontal scale.
 */
function curve(equity: TestResult['equity']): Markup | null {
  const [first, last] = [equity[0], equity.at(-1)];
  if (!first || !last || equity.length < 2) return null;
  const values = equity.map(([, value]) => value);
  const low = Math.min(...values);
  // A balance that never changes has a range of 0; dividing by 1 instead avoids NaN and puts the
  // line at the bottom.
  const range = Math.max(...values) - low || 1;
  const x = (t: number): string => (2 + ((t - first[0]) / (last[0] - first[0] || 1)) * (CURVE.w - 4)).toFixed(1);
  // SVG's y grows downwards, so the value is subtracted. With balances from 1000 to 1100, 1000
  // lies at 60, 1050 at 32 and 1100 at 4.
  const y = (value: number): string => (CURVE.h - 4 - ((value - low) / range) * (CURVE.h - 8)).toFixed(1);
  const points = equity.map(([t, value]) => `${x(t)},${y(value)}`).join(' ');
  // The path is a level line at the starting balance, for comparison. A test that ends exactly
  // where it began counts as positive.
  return html`<svg class="lb-curve ${last[1] >= first[1] ? 'pos' : 'neg'}" viewBox="0 0 ${CURVE.w} ${CURVE.h}" preserveAspectRatio="none" aria-hidden="true"><path d="M0 ${y(first[1])}H${CURVE.w}"/><polyline points="${points}"/></svg>`;
}

function tradeLine(trade: TestTrade): Markup {
  const long = trade.side === 'buy';
  const side = html`<span class="badge" title="${getTradeDirection(trade)}">${long ? 'L' : 'S'}</span>`;
  return html`<li>${side}<time class="num">${formatTradeTime(trade.t0)}</time><span>${T(EXIT_REASONS[trade.why])}</span>${signed(formatDollars(trade.pnl, true))}</li>`;
}

function lastTrades(trades: readonly TestTrade[]): Markup {
  if (trades.length === 0)
    return html`<p class="bot-note">${T('Сигналов с такими настройками не было — снизьте порог или выберите период длиннее.')}</p>`;
  // Both calls return new arrays, so the result's own order stays intact. Of 30 trades, this shows
  // indexes 29 down to 18.
  const lines = trades.slice(-TRADES_SHOWN).toReversed().map(tradeLine);
  // The panel's click handler for data-lb receives "all" and opens the sheet with the whole list.
  return html`<ul class="lb-trades">${lines}</ul><button type="button" class="btn sm" data-lb="all">${T('Все сделки · {n}', { n: trades.length })}</button>`;
}

/**
 * The panel looks up the class lb-result to scroll here after a backtest or an optimisation, so
 * renaming it must include the selector in panel.ts.
 */
export function resHtml({ from, to, stats, equity, trades }: ShownTestResult): Markup {
  const head = html`<h3><b>${T('Результат')}</b><span>${dayText(from)} — ${dayText(to)}</span></h3>`;
  return html`<section class="lb-result">${head}${figures(stats)}${curve(equity)}${lastTrades(trades)}</section>`;
}
