/** The list of quotes that the user has chosen to see. */
import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';
import type { QuoteItem } from '../../market/types';
import { deepCopy } from '../../foundation/helpers';

/** The official exchange rate of the dollar in rubles, as an item of the quote list. */
export const OFFICIAL_DOLLAR_RATE_QUOTE: Readonly<QuoteItem> = {
  src: 'cbr',
  sym: 'USDRUB',
  name: 'Доллар США',
  sub: 'USD / RUB · ЦБ РФ',
  tr: true,
};

/** The quote list of a new diary. The user can also restore it in the editor of the list. */
export const DEFAULT_QUOTES: readonly Readonly<QuoteItem>[] = [
  {
    src: 'tv',
    sym: 'TVC:NI225',
    alt: ['INDEX:NKY'],
    yf: '^N225',
    chart: ['INDEX:NKY', 'TVC:NI225'],
    name: 'Nikkei 225',
    sub: 'TVC:NI225 · TradingView',
    type: 'index',
  },
  {
    src: 'tv',
    sym: 'NASDAQ:NDX',
    yf: '^NDX',
    chart: ['NASDAQ:NDX', 'FOREXCOM:NSXUSD'],
    name: 'Nasdaq 100',
    sub: 'NASDAQ:NDX · TradingView',
    type: 'index',
  },
  {
    src: 'tv',
    sym: 'SP:SPX',
    alt: ['TVC:SPX'],
    yf: '^GSPC',
    chart: ['SP:SPX', 'FOREXCOM:SPXUSD'],
    name: 'S&P 500',
    sub: 'SP:SPX · TradingView',
    type: 'index',
  },
  {
    src: 'tv',
    sym: 'TVC:DXY',
    alt: ['INDEX:DXY'],
    yf: 'DX-Y.NYB',
    chart: ['INDEX:DXY', 'TVC:DXY'],
    name: 'Индекс доллара DXY',
    sub: 'TVC:DXY · TradingView',
    type: 'index',
    tr: true,
  },
  { src: 'aggregate', sym: 'USTCUSDT', name: 'USTC / USDT', sub: 'USTCUSDT', type: 'currency' },
  {
    src: 'tv',
    sym: 'KRAKEN:USDTUSD',
    alt: ['COINBASE:USDTUSD', 'BITSTAMP:USDTUSD'],
    yf: 'USDT-USD',
    name: 'USDT / USD',
    sub: 'KRAKEN:USDTUSD · TradingView',
    type: 'currency',
    cur: 'USD',
  },
  OFFICIAL_DOLLAR_RATE_QUOTE,
];

function isSameInstrument(a: Readonly<QuoteItem>, b: Readonly<QuoteItem>): boolean {
  return a.src === b.src && a.sym === b.sym;
}

/**
 * Updates a quote list from an earlier version: replaces the portfolio's exchange rate of the ruble by the official
 * one, removes the exchangers' rate, and adds the default currencies once.
 */
function migrateList(list: QuoteItem[], settings: Settings): void {
  list.forEach((item, i) => {
    if (item.src === 'fx' || ('fx' in item && item.fx)) list[i] = { ...OFFICIAL_DOLLAR_RATE_QUOTE };
  });
  for (let i = list.length - 1; i >= 0; i--) if (list[i]?.src === 'bc') list.splice(i, 1);
  if (settings.quotes360) return;
  settings.quotes360 = true;
  const missing = DEFAULT_QUOTES.filter(
    (item) => item.type === 'currency' && !list.some((known) => isSameInstrument(known, item)),
  );
  list.push(...deepCopy(missing));
}

/**
 * Returns the list in the diary's settings itself, so that changes to it are saved with the diary. Without an open
 * diary, returns a copy of the default list.
 */
export function getQuoteList(): QuoteItem[] {
  const settings = engine.get()?.settings;
  if (!settings) return deepCopy([...DEFAULT_QUOTES]);
  settings.quotes ??= deepCopy([...DEFAULT_QUOTES]);
  const list = settings.quotes as QuoteItem[];
  migrateList(list, settings);
  return list;
}
