/** Everything that the crypto exchanges don't quote, from TradingView's public services. */
import { engine } from '../../diary/engine';
import { getQuoteCurrency, toMajorCurrencyUnit } from '../../diary/document/asset-currency';
import { QZ } from '../../foundation/qz';
import { history, TF } from './history';
import { marketOf, notFound, quotes } from './quotes';
import { isCrypto, search } from './search';
import { widget } from './widget';
import type { TvQuote } from '../types';
import { fmtPrice, num } from '../../foundation/text/numbers';
import { formatMoney, formatUsd } from '../../foundation/text/money';

export type { TvSearchResult } from './search';

type Priced = Pick<TvQuote, 'p' | 'cur'>;

/** The ticker whose price is dollars for one unit of a currency; for pence, for one pound. */
function fxTicker(currency: string): string {
  const { cur } = toMajorCurrencyUnit(1, currency);
  return `FX_IDC:${cur}USD`;
}

/** At the rate that the diary counts by: shown in its own currency, a price is what was quoted. */
function toUsd(quote: Priced | null | undefined): number | null {
  if (quote?.p == null) return null;
  const { p, cur } = toMajorCurrencyUnit(quote.p, quote.cur);
  const units = engine.rate(cur);
  return units ? p / units : null;
}

/** A price in the instrument's own currency; an index has none. With `like`, a difference has the decimals of that price. */
function fmt(quote: (Priced & { type?: string }) | null | undefined, kind = quote?.type, like = quote?.p ?? 0): string {
  if (quote?.p == null) return '—';
  const { p } = quote;
  if (kind === 'index' || kind === 'economic') return num(p, Math.abs(like) >= 10 ? 2 : 4);
  const currency = getQuoteCurrency(quote);
  if (currency === 'USD' || currency === 'USDT') return formatUsd(p, false, like);
  if (currency === 'RUB') return formatMoney(p, 'RUB', { dec: 2 });
  return `${fmtPrice(p, like)} ${currency}`;
}

export const tv = {
  TF,
  marketOf,
  notFound,
  search,
  quotes,
  toUsd,
  inWhole: toMajorCurrencyUnit,
  fxTicker,
  isCrypto,
  history,
  widget,
  fmt,
};
QZ.tv = tv;
