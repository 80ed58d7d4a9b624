/** Everything that the crypto exchanges don't quote, from TradingView's public services. */
import { engine } from '../diary/engine';
import { QZ } from '../foundation/qz';
import { util } from '../foundation/util';
import { history, TF } from './shares/history';
import { marketOf, notFound, quotes } from './shares/quotes';
import { isCrypto, search } from './shares/search';
import { widget } from './shares/widget';
import type { TvQuote } from './types';

export type { TvFound } from './shares/search';

type Priced = Pick<TvQuote, 'p' | 'cur'>;

const DOLLARS: ReadonlySet<string> = new Set(['USD', 'USDT', 'USDC', 'POINT']);

function currencyOf({ cur }: { cur?: string | null }): string {
  return (cur || 'USD').toUpperCase();
}

/** Whether a price in this currency needs TradingView's own rate to be counted in dollars. */
function needsRate(cur: string): boolean {
  const code = currencyOf({ cur });
  return code !== 'RUB' && !DOLLARS.has(code);
}

/** The ticker whose price is dollars for one unit of a currency. */
function fxTicker(currency: string): string {
  return `FX_IDC:${currency.toUpperCase()}USD`;
}

/** `rates`: dollars for one unit, by currency code. */
function toUsd(
  quote: Priced | null | undefined,
  rates: Readonly<Record<string, number | null | undefined>>,
): number | null {
  if (quote?.p == null) return null;
  const currency = currencyOf(quote);
  if (DOLLARS.has(currency)) return quote.p;
  if (currency === 'RUB') {
    const roubles = engine.fxNow();
    return roubles ? quote.p / roubles : null;
  }
  const rate = Object.hasOwn(rates, currency) ? rates[currency] : null;
  return rate ? quote.p * rate : null;
}

/** A price in the instrument's own currency; an index has none. */
function fmt(quote: (Priced & { type?: string }) | null | undefined, kind = quote?.type): string {
  if (quote?.p == null) return '—';
  const { p } = quote;
  if (kind === 'index' || kind === 'economic') return util.num(p, Math.abs(p) >= 10 ? 2 : 4);
  const currency = currencyOf(quote);
  if (currency === 'USD' || currency === 'USDT') return util.usd(p);
  if (currency === 'RUB') return util.money(p, 'RUB', { dec: 2 });
  return `${util.fmtPrice(p)} ${currency}`;
}

export const tv = {
  TF,
  marketOf,
  notFound,
  search,
  quotes,
  toUsd,
  needsRate,
  fxTicker,
  isCrypto,
  history,
  widget,
  fmt,
};
QZ.tv = tv;
