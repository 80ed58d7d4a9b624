/** The figures and texts of an instrument in the quote list. */
import { isOlderThan } from '../../foundation/time/age';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { ex } from '../../market/ex';
import { tv } from '../../market/shares/tv';
import type { QuoteItem } from '../../market/types';
import { getMarketChangeToday } from '../days/day-change';
import { getOfficialDollarRateInRubles } from '../rates/official-dollar-rate';
import { state } from '../state';
import { formatUsd } from '../../foundation/text/money';
import { formatDate, formatRelativeTime } from '../../foundation/time/date-text';
import { formatNumber } from '../../foundation/text/numbers';

export interface QuoteDisplay {
  p: number | null;
  /** The change since the previous day, as a fraction. Null if it is unknown. */
  ch: number | null;
  chAbs?: number | null;
  /** Prices for the sparkline, the oldest first. */
  spark: number[] | null;
  text: string;
  /** The text below the instrument's name. Without it, the text stored in the quote list is shown. */
  sub?: string | null;
  /** Whether the first quote is still expected. */
  isPending?: boolean;
  /**
   * For an instrument from TradingView, the ticker whose quote is shown. It begins with "YF:" if the quote is from
   * Yahoo Finance.
   */
  ticker?: string;
}

const MAX_AGE = 600_000;
const YAHOO = 'YF:';
const PAIR = 'USD / RUB · ';

/**
 * Selects the ticker whose quote is shown for an instrument that has several: the first one with a quote from the last
 * ten minutes, or else the one with the latest quote. Without any quote, this is the main ticker.
 */
export function selectQuoteTicker({ sym, alt = [], yf }: QuoteItem): string {
  const feeds = [sym, ...alt, ...(yf ? [YAHOO + yf] : [])].flatMap((ticker) => {
    const quote = state.tvq[ticker];
    return quote?.p == null ? [] : [{ ticker, ts: quote.ts }];
  });
  const fresh = feeds.find(({ ts }) => !isOlderThan(ts, MAX_AGE));
  return (fresh ?? feeds.toSorted((a, b) => b.ts - a.ts)[0])?.ticker ?? sym;
}

function rubles(rate: number, decimals: number): string {
  return `${formatNumber(rate, decimals)} ₽`;
}

function getBankQuote(): QuoteDisplay {
  const quote = getOfficialDollarRateInRubles();
  const bank = T('ЦБ РФ');
  if (!quote?.v) return { p: null, ch: null, spark: null, text: '—', sub: PAIR + bank, isPending: !quote?.errTs };
  const { v, prev, hist, date } = quote;
  return {
    p: v,
    ch: prev ? v / prev - 1 : null,
    chAbs: prev ? v - prev : null,
    spark: hist && hist.length > 1 ? hist.slice(-30).map((day) => day.v) : null,
    text: rubles(v, 4),
    sub: PAIR + T('ЦБ РФ на {d}', { d: formatDate(date, 'short') }),
  };
}

/** The exchange rate of the ruble that the portfolio uses. Quote lists of earlier versions contain it as an item. */
function getPortfolioRate(): QuoteDisplay {
  const rate = engine.fxNow();
  const before = engine.lastClosed()?.fx;
  const source = { bestchange: 'BestChange', cbr: T('ЦБ РФ'), manual: T('свой курс') }[engine.fxSrc('RUB')];
  return {
    p: rate,
    ch: rate && before ? rate / before - 1 : null,
    spark: null,
    text: rate ? rubles(rate, 2) : '—',
    sub: PAIR + source,
  };
}

function feedName(item: QuoteItem, ticker: string): string | null {
  if (ticker.startsWith(YAHOO)) return `${ticker.slice(YAHOO.length)} · Yahoo Finance`;
  return ticker === item.sym ? null : `${ticker} · TradingView`;
}

function getTradingViewQuote(item: QuoteItem): QuoteDisplay {
  const ticker = selectQuoteTicker(item);
  const quote = state.tvq[ticker];
  const last = state.tvLast[item.sym];
  if (quote?.p == null && last?.p)
    return { p: last.p, ch: null, spark: null, text: tv.fmt(last, item.type), sub: formatRelativeTime(last.ts) };
  const samples = state.tvSpark[ticker] ?? [];
  return {
    p: quote?.p ?? null,
    ch: quote?.ch ?? null,
    spark: samples.length > 1 ? samples.map(([, p]) => p) : null,
    text: tv.fmt(quote, item.type),
    sub: feedName(item, ticker),
    isPending: !state.asked.has(item.sym),
    ticker,
  };
}

function getCoinQuote({ src, sym }: QuoteItem): QuoteDisplay {
  const key = ex.marketKey(src, sym);
  const quote = state.quotes[key];
  return {
    p: quote?.p || null,
    ch: getMarketChangeToday(key, quote),
    spark: quote?.spark ?? null,
    text: quote?.p ? formatUsd(quote.p) : '—',
    isPending: !state.asked.has(key),
  };
}

/** The current figures of an instrument, from the source that quotes it. */
export function getQuoteFigures(item: QuoteItem): QuoteDisplay {
  if (item.src === 'cbr') return getBankQuote();
  if (item.src === 'fx') return getPortfolioRate();
  return item.src === 'tv' ? getTradingViewQuote(item) : getCoinQuote(item);
}
