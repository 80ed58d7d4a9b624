/** One row of the search, for each sort of thing that it finds. */
import { quoteName } from '../../app/quotes/quote-rows';
import { T } from '../../foundation/i18n';
import { coinName } from '../../market/exchanges/coin-names';
import { AVERAGE, DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { USDT } from '../../market/rates/instruments';
import type { TvFound } from '../../market/shares/search';
import type { QuoteItem } from '../../market/types';
import type { Meta } from '../tabs/meta';
import { tokenSub, tvKind } from './kinds';
import type { Pair } from './pairs';
import type { Listed } from './popular';
import { deepCopy } from '../../foundation/helpers';
import { usdText } from '../../foundation/text/money';

/** An instrument that the person doesn't have yet. */
export interface Offer {
  title: string;
  sub: string;
  /** On the right: a price, or else a small note. */
  price?: string;
  note?: string;
  /** What opens, and what its star keeps. */
  q: QuoteItem;
  favourite: QuoteItem;
}

export type Found = Offer | Meta;

function pairQuote(src: string, sym: string, name: string, sub2: string): QuoteItem {
  return { src, sym, name, ...(sub2 && { sub2 }) };
}

export function pairOffer({ src, sym, base, name, sub, p }: Pair): Offer {
  const q = pairQuote(src, sym, name, sub);
  const known = [coinName(base), sym].filter(Boolean).join(' · ');
  return { title: name, sub: sub || known, price: p ? usdText(p) : undefined, q, favourite: q };
}

type Coin = readonly [pair: string, ticker: string, name: string];

export function coinOffer([sym, ticker, name]: Coin): Offer {
  const q = pairQuote(DEFAULT_EXCHANGE, sym, ticker, tokenSub(ticker));
  return { title: ticker, sub: name, q, favourite: { ...q, sub2: name } };
}

export function stablecoinOffer([sym, ticker, name]: Coin): Offer {
  const q = pairQuote(AVERAGE, sym, ticker, tokenSub(ticker));
  const [title, sub] = [`${ticker} / USDT`, T(name)];
  return { title, sub, q, favourite: { ...q, name: title, sub2: sub, type: 'currency' } };
}

export function tetherOffer(): Offer {
  const sub = T(USDT.sub2 ?? '');
  const q = { ...deepCopy(USDT), sub2: sub };
  return { title: quoteName(USDT), sub, q, favourite: q };
}

export function listedOffer([sym, short, name, logo]: Listed, type: string): Offer {
  const q = { src: 'tv', sym, name: short, sub2: T(name), type, logo };
  return { title: short, sub: q.sub2, note: sym.split(':')[0], q, favourite: q };
}

export function tvOffer({ tv: sym, symbol, name, type, typespecs, exchange, cur, logo }: TvFound): Offer {
  const kind = tvKind(type, typespecs, sym) === 'futures' ? 'futures' : type;
  const favourite = { src: 'tv', sym, name: symbol, sub2: name, type: kind, ...(logo && { logo }) };
  return { title: `${symbol} · ${exchange}`, sub: name, note: cur, q: { ...favourite, cur }, favourite };
}
