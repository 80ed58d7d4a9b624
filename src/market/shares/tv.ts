/** Everything that the crypto exchanges don't quote, from TradingView's public services. */
import { engine } from '../../diary/engine';
import { currencyOf, inWhole } from '../../diary/document/quote-money';
import { QZ } from '../../foundation/qz';
import { history, TF } from './history';
import { marketOf, notFound, quotes } from './quotes';
import { isCrypto, search } from './search';
import { widget } from './widget';
import type { TvQuote } from '../types';
import { fmtPrice, num } from '../../foundation/text/numbers';
import { moneyText, usdText } from '../../foundation/text/money';

export type { TvFound } from './search';

type Priced = Pick<TvQuote, 'p' | 'cur'>;

/** Whether a price in this currency needs TradingView's own rate to be counted in dollars. */
function needsRate(cur: string): boolean {
  return !['RUB', 'USD'].includes(inWhole(1, cur).cur);
}

/** The ticker whose price is dollars for one unit of a currency; for pence, for one pound. */
function fxTicker(currency: string): string {
  const { cur } = inWhole(1, currency);
  return `FX_IDC:${cur}USD`;
}

/** `rates`: dollars for one unit, by currency code. */
function toUsd(
  quote: Priced | null | undefined,
  rates: Readonly<Record<string, number | null | undefined>>,
): number | null {
  if (quote?.p == null) return null;
  const { p, cur } = inWhole(quote.p, quote.cur);
  if (cur === 'USD') return p;
  if (cur === 'RUB') {
    const roubles = engine.fxNow();
    return roubles ? p / roubles : null;
  }
  const rate = Object.hasOwn(rates, cur) ? rates[cur] : null;
  return rate ? p * rate : null;
}

/** A price in the instrument's own currency; an index has none. */
function fmt(quote: (Priced & { type?: string }) | null | undefined, kind = quote?.type): string {
  if (quote?.p == null) return '—';
  const { p } = quote;
  if (kind === 'index' || kind === 'economic') return num(p, Math.abs(p) >= 10 ? 2 : 4);
  const currency = currencyOf(quote);
  if (currency === 'USD' || currency === 'USDT') return usdText(p);
  if (currency === 'RUB') return moneyText(p, 'RUB', { dec: 2 });
  return `${fmtPrice(p)} ${currency}`;
}

export const tv = {
  TF,
  marketOf,
  notFound,
  search,
  quotes,
  toUsd,
  inWhole,
  needsRate,
  fxTicker,
  isCrypto,
  history,
  widget,
  fmt,
};
QZ.tv = tv;
