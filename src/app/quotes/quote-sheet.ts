/** Shows the price and the chart of one instrument. */
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { tv } from '../../market/shares/tv';
import type { Instrument, QuoteItem, TradingViewQuote } from '../../market/types';
import { renderPercentPill } from '../kit/pills';
import { state } from '../state';
import { openOfficialDollarRateHistory } from './official-rate-sheet';
import { getQuoteFigures, selectQuoteTicker } from './quote-display';
import { getQuoteName } from './quote-rows';
import { startPollingMarket } from './watched-markets';
import { renderDotSeparatedUnbreakableItems } from '../../foundation/ui/dot-separated';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { $ } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { formatRelativeTime } from '../../foundation/time/date-text';

export function getQuoteInstrument(item: QuoteItem): Instrument {
  if (item.src !== 'tv') return candles.instrument(item.src || DEFAULT_EXCHANGE, item.sym);
  const known = candles.instrument('tv', item.sym);
  return { ...known, alt: item.alt ?? known.alt ?? [], ...(item.yf && { yf: item.yf }) };
}

function getTradingViewQuote(item: QuoteItem): TradingViewQuote | undefined {
  return item.src === 'tv' ? state.tvq[selectQuoteTicker(item)] : undefined;
}

export function formatQuotePrice(item: QuoteItem, quotePrice: number | null, priceWithSameDecimals?: number): string {
  const quote = getTradingViewQuote(item);
  return tv.fmt(
    { p: quotePrice, cur: quote?.cur || item.cur || 'USD' },
    item.type || quote?.type,
    priceWithSameDecimals,
  );
}

function describeQuoteSource(item: QuoteItem, sub: string | null | undefined): string {
  if (item.src === 'tv') return sub || `${item.sym} · TradingView`;
  return item.sub || item.sym;
}

export function renderDayOpenHighLow(item: QuoteItem): Markup | null {
  const quote = getTradingViewQuote(item);
  if (quote?.open == null && quote?.hi == null) return null;
  const { open, hi, lo } = quote;
  const prices = [
    [T('Откр'), open],
    [T('Макс'), hi],
    [T('Мин'), lo],
  ] as const;
  return html`<p class="sub">${renderDotSeparatedUnbreakableItems(prices.map(([name, p]) => html`${name} <b class="num">${formatQuotePrice(item, p)}</b>`))}</p>`;
}

/**
 * Returns when the instrument's latest quote was received, in milliseconds since 1970. Undefined before the first
 * quote.
 */
export function getQuoteReceivedAt(item: QuoteItem): number | undefined {
  return item.src === 'tv' ? getTradingViewQuote(item)?.ts : state.quotes[ex.marketKey(item.src, item.sym)]?.ts;
}

function renderQuoteHeader(item: QuoteItem): Markup {
  const { p, ch, text, sub } = getQuoteFigures(item);
  const ts = getQuoteReceivedAt(item);
  return html`<p class="quote-p"><b class="fig num">${p ? text : '—'}</b>${renderPercentPill(ch)}</p>
    <p class="sub">${renderDotSeparatedUnbreakableItems([describeQuoteSource(item, sub), ts && formatRelativeTime(ts)])}</p>${renderDayOpenHighLow(item)}`;
}

/**
 * Opens an instrument's chart in a workspace tab if possible, otherwise in a sheet. For the dollar's rate in rubles,
 * opens the history of the official rate instead.
 */
export function openQuoteChart(item: QuoteItem | null | undefined): void {
  if (!item) return;
  if (item.src === 'cbr' || item.src === 'fx') {
    openOfficialDollarRateHistory();
    return;
  }
  if (QZ.term?.takeQuote(item)) return;

  const title = getQuoteName(item);
  const AssetChart = QZ.vc?.AssetChart;
  let cleanups: (() => void)[] = [];
  const sheet = openSheet({
    title,
    cls: 'quote-sheet',
    body: html`<div class="quote-head"></div><div class="quote-chart"></div>`,
    onClose: () => cleanups.forEach((end) => end()),
  });
  const { body, close } = sheet;
  const place = $('.quote-head', body);
  const box = $('.quote-chart', body);
  const chart =
    AssetChart && box
      ? new AssetChart(box, {
          inst: getQuoteInstrument(item),
          sym: item.sym,
          title,
          tall: true,
          tf: item.tf && Object.hasOwn(candles.TF, item.tf) ? item.tf : '4h',
          ...(item.src === 'tv' && { fmt: (p: number, like?: number) => formatQuotePrice(item, p, like) }),
        })
      : null;
  if (chart) sheet.close = (silent) => chart.beforeClosing(() => close(silent));

  const draw = (): void => {
    if (place) reconcileHtml(place, renderQuoteHeader(item));
  };
  const follow = (): void => {
    draw();
    chart?.live();
  };
  cleanups = [on('live', follow), on('quotes', follow), () => chart?.destroy()];
  if (item.src !== 'tv') cleanups.push(startPollingMarket(ex.marketKey(item.src, item.sym)));
  draw();
}
