import { amounts, type Book } from '../document/book';
import { curCodes, fiatCfg, fxLive, fxSrc, isDollar } from '../document/currencies';
import { kept } from '../document/per-revision';
import { countedMoney } from '../document/quote-money';
import type { MarketNow } from './market-now';
import { unitsAt } from './rates';
import type { Amounts } from '../types';

/** Where the rates of the moment come from: the currency settings, the days and their prices. */
export type RateBook = Pick<Book, 'doc' | 'views' | 'index' | 'memo'>;

function firstPositive(...rates: (number | null | undefined | (() => number | null))[]): number | null {
  for (const candidate of rates) {
    const rate = typeof candidate === 'function' ? candidate() : candidate;
    if (rate != null && rate > 0) return rate;
  }
  return null;
}

/** The newest rate that a day has. */
function lastDayRate({ views }: RateBook, code: string): number | null {
  for (let i = views.length - 1; i >= 0; i--) {
    const rate = unitsAt(views[i] ?? null, code, true);
    if (rate != null && rate > 0) return rate;
  }
  return null;
}

/** Units of a currency for one dollar now, null when unknown. */
export function rate(book: RateBook, code: string | null | undefined, market: MarketNow): number | null {
  if (isDollar(code) || !code) return 1;
  if (code === 'BTC') {
    const price = market.btc || book.views.at(-1)?.btcPx;
    return price ? 1 / price : null;
  }
  if (code === 'USDC') return 1 / (market.usdc || book.index.lastPrice('USDC') || 1);

  const { settings } = book.doc;
  const { src, manual } = fiatCfg(settings, code);
  const { cb, best } = fxLive(settings, code);
  const official = (src === 'bestchange' && cb?.beside) || cb?.value;
  const counted = { cbr: official, bestchange: best?.sell?.rate, manual }[fxSrc(settings, code)];
  // Until the central bank has told more, theirs is the last word. Without a connection it is silent too.
  const heardLast = src === 'bestchange' && (best?.at ?? 0) > (cb?.ts ?? 0);
  return firstPositive(heardLast ? best?.sell?.rate : null, counted, () => lastDayRate(book, code), manual, cb?.value);
}

/** Units paid for one dollar now: only a bank has a price of its own for that. */
export function rateBuy(book: RateBook, code: string): number | null {
  const { settings } = book.doc;
  if (fxSrc(settings, code) !== 'bestchange') return null;
  return fxLive(settings, code).best?.buy?.rate ?? null;
}

/** Rubles for one dollar. */
export function fxNow(book: RateBook, market: MarketNow): number | null {
  return rate(book, 'RUB', market);
}

function collect(codes: readonly string[], rateOf: (code: string) => number | null): Amounts | null {
  const rates = amounts();
  for (const code of codes) {
    const found = rateOf(code);
    if (found != null && found > 0) rates[code] = found;
  }
  return Object.keys(rates).length > 0 ? rates : null;
}

/** Every tick asks for it. */
const moneyIn = (book: RateBook): readonly string[] => kept(book, 'money', () => countedMoney(book.doc));

/** The current rates that a day keeps in `fxs`; the ruble's and bitcoin's have fields of their own. */
export function ratesNow(book: RateBook, market: MarketNow): Amounts | null {
  const codes = new Set([...curCodes(book.doc.settings), ...moneyIn(book)]);
  return collect(
    [...codes].filter((code) => code !== 'RUB' && code !== 'BTC'),
    (code) => rate(book, code, market),
  );
}

export function ratesBuyNow(book: RateBook): Amounts | null {
  const codes = moneyIn(book).filter((code) => code !== 'RUB');
  return collect(codes, (code) => rateBuy(book, code));
}
