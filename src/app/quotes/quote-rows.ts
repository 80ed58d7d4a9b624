/** The quote list as rows, each with a name, a sparkline, the price and its change. */
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import type { QuoteItem } from '../../market/types';
import { renderPercentPill } from '../kit/pills';
import { state } from '../state';
import { getQuoteFigures } from './quote-display';
import { getQuoteList } from './quote-list';
import { $$ } from '../../foundation/ui/elements';

/**
 * The minimum number of prices for drawing a sparkline of a TradingView instrument. These prices are collected while
 * the app runs, so there are few at first.
 */
const MIN_SAMPLES = 4;

export function getQuoteName({ name, tr }: QuoteItem): string {
  return tr ? T(name) : name;
}

function row(item: QuoteItem, i: number): Markup {
  const { p, ch, text, sub, isPending: awaited } = getQuoteFigures(item);
  const price =
    !p && awaited && state.online !== false
      ? html`<i class="skeleton"></i>`
      : html`<b class="num">${p ? text : '—'}</b>`;
  return html`<button type="button" class="row q" data-quote="${i}">
    <span><span class="row-t"><span class="ell">${getQuoteName(item)}</span></span><span class="row-s ell">${sub || item.sub || item.sym}</span></span>
    <canvas class="spark" data-spark="${i}"></canvas>
    <span class="row-r">${price}${renderPercentPill(ch)}</span></button>`;
}

/** All rows of the quote list. Their sparklines are drawn by `drawQuoteSparklines`. */
export function renderQuoteRows(): Markup {
  return html`${getQuoteList().map(row)}`;
}

/** Draws the sparklines of the quote list's rows, which have to be on the page already. */
export function drawQuoteSparklines(root: ParentNode): void {
  const list = getQuoteList();
  for (const canvas of $$<HTMLCanvasElement>('canvas[data-spark]', root)) {
    const item = list[Number(canvas.dataset['spark'])];
    const { spark, ch } = item ? getQuoteFigures(item) : { spark: null, ch: null };
    if (!item || !spark || spark.length < (item.src === 'tv' ? MIN_SAMPLES : 2)) continue;
    const change = ch ?? (spark.at(-1) ?? 0) - (spark[0] ?? 0);
    QZ.charts?.spark(canvas, spark, QZ.charts.theme()[change >= 0 ? 'pos' : 'neg']);
  }
}
