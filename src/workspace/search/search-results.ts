/** Creates search results from the data of exchanges and TradingView, and from the app's suggestions. */
import { getQuoteName } from '../../app/quotes/quote-rows';
import { T } from '../../foundation/i18n';
import { findEnglishCoinName } from '../../market/exchanges/coin-names';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { USDT_INSTRUMENT } from '../../market/rates/instruments';
import type { TradingViewSearchResult } from '../../market/shares/search';
import type { QuoteItem } from '../../market/types';
import type { InstrumentInfo } from '../tabs/instrument-info';
import { getTokenDescription, getTypeFromTradingView } from './instrument-types';
import type { ExchangePair } from './exchange-pairs';
import type { SuggestedInstrument } from './popular-instruments';
import { deepCopy } from '../../foundation/helpers';
import { formatUsd } from '../../foundation/text/money';

/**
 * A result from an exchange, from TradingView or from the app's suggestions. Results from the portfolio and the quote
 * list have the type `InstrumentInfo`.
 */
export interface NewInstrumentResult {
  title: string;
  sub: string;
  /** The formatted price, shown at the right of the search result. */
  price?: string;
  /**
   * A text at the right of the search result if there is no price, for example the instrument's currency or exchange.
   */
  note?: string;
  /** The instrument that the user chooses by clicking the result. */
  q: QuoteItem;
  /** The instrument that the result's star button adds to the favourites. */
  favourite: QuoteItem;
}

export type SearchResult = NewInstrumentResult | InstrumentInfo;

function createPairQuote(src: string, sym: string, name: string, sub2: string): QuoteItem {
  return { src, sym, name, ...(sub2 && { sub2 }) };
}

export function createPairResult({ src, sym, base, name, sub, p }: ExchangePair): NewInstrumentResult {
  const q = createPairQuote(src, sym, name, sub);
  const description = [findEnglishCoinName(base), sym].filter(Boolean).join(' · ');
  return { title: name, sub: sub || description, price: p ? formatUsd(p) : undefined, q, favourite: q };
}

type PopularCoin = readonly [pair: string, ticker: string, name: string];

export function createCoinResult([sym, ticker, name]: PopularCoin): NewInstrumentResult {
  const q = createPairQuote(DEFAULT_EXCHANGE, sym, ticker, getTokenDescription(ticker));
  return { title: ticker, sub: name, q, favourite: { ...q, sub2: name } };
}

export function createStablecoinResult([sym, ticker, name]: PopularCoin): NewInstrumentResult {
  const q = createPairQuote(AVERAGE_EXCHANGE, sym, ticker, getTokenDescription(ticker));
  const [title, sub] = [`${ticker} / USDT`, T(name)];
  return { title, sub, q, favourite: { ...q, name: title, sub2: sub, type: 'currency' } };
}

export function createTetherResult(): NewInstrumentResult {
  const sub = T(USDT_INSTRUMENT.sub2 ?? '');
  const q = { ...deepCopy(USDT_INSTRUMENT), sub2: sub };
  return { title: getQuoteName(USDT_INSTRUMENT), sub, q, favourite: q };
}

export function createSuggestedInstrumentResult(
  [sym, short, name, logo]: SuggestedInstrument,
  instrumentType: string,
): NewInstrumentResult {
  const q = { src: 'tv', sym, name: short, sub2: T(name), type: instrumentType, logo };
  return { title: short, sub: q.sub2, note: sym.split(':')[0], q, favourite: q };
}

export function createTradingViewResult({
  tv: sym,
  symbol,
  name,
  type,
  typespecs,
  exchange,
  cur,
  logo,
}: TradingViewSearchResult): NewInstrumentResult {
  const instrumentType = getTypeFromTradingView(type, typespecs, sym) === 'futures' ? 'futures' : type;
  const favourite = { src: 'tv', sym, name: symbol, sub2: name, type: instrumentType, ...(logo && { logo }) };
  return { title: `${symbol} · ${exchange}`, sub: name, note: cur, q: { ...favourite, cur }, favourite };
}
