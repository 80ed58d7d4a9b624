/** The module `tv`: quotes and candles from TradingView, for everything that crypto exchanges don't list. */
import { engine } from '../../diary/engine';
import { getQuoteCurrency, convertToMajorCurrencyUnit } from '../../diary/document/asset-currency';
import { QZ } from '../../foundation/qz';
import { fetchTradingViewHistory, TRADINGVIEW_TIMEFRAMES } from './history';
import { screenerMarketsByTicker, notFoundTimesByTicker, fetchQuotesFromTradingView } from './quotes';
import { isCoinInstrument, searchTradingViewInstruments } from './search';
import { mountTradingViewChart } from './widget';
import type { TradingViewQuote } from '../types';
import { formatPrice, formatNumber, getPriceDecimals } from '../../foundation/text/numbers';
import { formatMoney, formatUsd } from '../../foundation/text/money';

export type { TradingViewSearchResult } from './search';

type PriceWithCurrency = Pick<TradingViewQuote, 'p' | 'cur'>;

/** Returns the ticker for the dollar price of a currency. For pence, returns the ticker of the pound. */
function fxTicker(currency: string): string {
  const { cur } = convertToMajorCurrencyUnit(1, currency);
  return `FX_IDC:${cur}USD`;
}

/**
 * Converts a quote to dollars at the diary's own exchange rate, so that converting it back gives the quoted price. Null
 * if the price or the exchange rate isn't known.
 */
function toUsd(quote: PriceWithCurrency | null | undefined): number | null {
  if (quote?.p == null) return null;
  const { p, cur } = convertToMajorCurrencyUnit(quote.p, quote.cur);
  const units = engine.rate(cur);
  return units ? p / units : null;
}

/**
 * Formats a price in the instrument's currency. The values of indices and economic data are formatted without a
 * currency. To format the difference of two prices, pass one of them as `like`: its number of decimals is used.
 */
function fmt(
  quote: (PriceWithCurrency & { type?: string }) | null | undefined,
  kind = quote?.type,
  like = quote?.p ?? 0,
): string {
  if (quote?.p == null) return '—';
  const { p } = quote;
  if (kind === 'index' || kind === 'economic') return formatNumber(p, Math.abs(like) >= 10 ? 2 : 4);
  // The rate of the euro in dollars moves by less than a cent, so it has the four decimals of a price below 1.
  const isExchangeRate = kind === 'forex' || kind === 'currency';
  const reference = isExchangeRate && Math.abs(like) < 10 ? Math.min(Math.abs(like), 0.1) : like;
  const currency = getQuoteCurrency(quote);
  if (currency === 'USD' || currency === 'USDT') return formatUsd(p, false, reference);
  if (currency === 'RUB') return formatMoney(p, 'RUB', { dec: getPriceDecimals(reference) });
  return `${formatPrice(p, reference)} ${currency}`;
}

export const tv = {
  TF: TRADINGVIEW_TIMEFRAMES,
  marketOf: screenerMarketsByTicker,
  notFound: notFoundTimesByTicker,
  search: searchTradingViewInstruments,
  quotes: fetchQuotesFromTradingView,
  toUsd,
  inWhole: convertToMajorCurrencyUnit,
  fxTicker,
  isCrypto: isCoinInstrument,
  history: fetchTradingViewHistory,
  widget: mountTradingViewChart,
  fmt,
};
QZ.tv = tv;
