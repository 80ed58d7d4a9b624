/** Simulates TradingView's symbol search, its screener and its logos. */
import { listPairsOnExchange } from './coins';
import { CURRENCY_CODES } from './currencies';
import { getDailyTicker, createJsonResponse, type SimulatedService } from './service';
import { findInstrumentByTicker, INSTRUMENTS, type Instrument, getInstrumentQuote } from './instruments';
import { TRADING_HOURS } from './trading-hours';

/**
 * Matches beyond this number are only counted, in `symbols_remaining`.
 */
const MAX_RESULTS = 50;

/**
 * Marks the first occurrence of the text, ignoring case but keeping the symbol's own letters:
 * `AAPL` searched with `aap` becomes `<em>AAP</em>L`. Without a match, or with an empty text, the
 * symbol is returned unchanged.
 */
function highlightMatch(symbol: string, text: string): string {
  const at = symbol.toUpperCase().indexOf(text.toUpperCase());
  return text === '' || at < 0
    ? symbol
    : `${symbol.slice(0, at)}<em>${symbol.slice(at, at + text.length)}</em>${symbol.slice(at + text.length)}`;
}

/**
 * Builds an instrument for a pair on Binance, or returns undefined for other tickers. `hours` must
 * be the `TRADING_HOURS.always` object itself, because `getColumnValues` recognizes
 * round-the-clock trading by comparing references.
 */
function findCoin(ticker: string): Instrument | undefined {
  const found = listPairsOnExchange('binance').find(({ sym }) => ticker === `BINANCE:${sym}`);
  return (
    found && {
      tickers: [ticker],
      name: `${found.base} / ${found.quote}`,
      type: 'spot',
      specs: ['crypto'],
      market: 'crypto',
      currency: found.quote,
      country: '',
      logo: `crypto/XTVC${found.base}`,
      hours: TRADING_HOURS.always,
      bar: found.bar,
    }
  );
}

/**
 * All instruments that the simulated symbol search can find, including the pairs on Binance and the exchange rates of
 * the dollar.
 */
function listAllInstruments(): Instrument[] {
  // `?? []` makes `flatMap` drop tickers for which nothing was found.
  const coins = listPairsOnExchange('binance').flatMap(({ sym }) => findCoin(`BINANCE:${sym}`) ?? []);
  const currencies = CURRENCY_CODES.flatMap((code) => findInstrumentByTicker(`FX_IDC:USD${code}`) ?? []);
  return [...INSTRUMENTS, ...coins, ...currencies];
}

export const tradingViewSearch: SimulatedService = ({ path, query }) => {
  if (path !== '/symbol_search/v3/') return undefined;
  const text = (query.get('text') ?? '').trim();
  // Comparisons use upper case, while `highlightMatch` gets the text as typed.
  const wanted = text.toUpperCase();
  const found = listAllInstruments().flatMap((instrument) =>
    instrument.tickers.map((ticker) => {
      const [exchange = '', symbol = ''] = ticker.split(':');
      // A lower rank is a better match: the exact symbol, its beginning, the name, then the inside
      // of the symbol. Rank 4 means no match. Every symbol starts with an empty text, so an empty
      // search matches everything.
      const rank =
        symbol === wanted
          ? 0
          : symbol.startsWith(wanted)
            ? 1
            : instrument.name.toUpperCase().includes(wanted)
              ? 2
              : symbol.includes(wanted)
                ? 3
                : 4;
      return { instrument, exchange, symbol, rank };
    }),
  );
  // The sort is stable, so matches of equal rank keep the order of `listAllInstruments`:
  // instruments, then coins, then currencies.
  const best = found.filter(({ rank }) => rank < 4).toSorted((a, b) => a.rank - b.rank);
  return createJsonResponse({
    symbols_remaining: Math.max(0, best.length - MAX_RESULTS),
    symbols: best.slice(0, MAX_RESULTS).map(({ instrument, exchange, symbol }) => ({
      symbol: highlightMatch(symbol, text),
      description: highlightMatch(instrument.name, text),
      type: instrument.type,
      exchange,
      currency_code: instrument.currency,
      provider_id: exchange.toLowerCase(),
      source2: { id: exchange, name: exchange, description: exchange },
      source_id: exchange,
      typespecs: instrument.specs,
      ...(instrument.country && { country: instrument.country }),
      // A pair has a logo for each of its two currencies, so its logo is in another field. Only the base currency's
      // logo is sent.
      ...(['spot', 'forex'].includes(instrument.type)
        ? { 'base-currency-logoid': instrument.logo }
        : { logoid: instrument.logo }),
    })),
  });
};

/** Whether a market of the screener contains the instrument. The global market has only shares and funds. */
function isListed(market: string, instrument: Instrument): boolean {
  return market === instrument.market || (market === 'global' && ['stock', 'fund'].includes(instrument.type));
}

/**
 * Returns the values by column name, or null if there is no quote. Instruments that trade around
 * the clock are measured over the last 24 hours, others against the `before` of their quote.
 */
function getColumnValues(instrument: Instrument, now: number): Record<string, unknown> | null {
  const quote =
    instrument.hours === TRADING_HOURS.always
      ? {
          ...getDailyTicker(
            { bar: (from, to) => instrument.bar(from, to) ?? { o: 0, h: 0, l: 0, c: 0, v: 0 }, listed: 0 },
            now,
          ),
        }
      : getInstrumentQuote(instrument, now);
  if (!quote) return null;
  // A daily ticker has no `before`, so its open, the price 24 hours ago, takes that place. With
  // 200 before and 210 now, `change` is 5 (percent) and `change_abs` is 10.
  const before = 'before' in quote ? quote.before : quote.o;
  return {
    close: quote.c,
    change: (quote.c / before - 1) * 100,
    change_abs: quote.c - before,
    description: instrument.name,
    currency: instrument.currency,
    type: instrument.type,
    high: quote.h,
    low: quote.l,
    open: quote.o,
    volume: quote.v,
  };
}

interface ScreenerQuery {
  symbols?: { tickers?: string[] };
  columns?: string[];
}

export const tradingViewScreener: SimulatedService = ({ path, body, now }) => {
  // The market is the first part of the path: `/global/scan` gives `global`.
  const market = /^\/(\w+)\/scan$/.exec(path)?.[1];
  if (!market) return undefined;
  const { symbols, columns = [] } = JSON.parse(body || '{}') as ScreenerQuery;
  // Tickers that are unknown, belong to another market or have no quote are left out, so the
  // response can be shorter than the request. Each row therefore carries its ticker in `s`.
  const data = (symbols?.tickers ?? []).flatMap((s) => {
    const instrument = findInstrumentByTicker(s) ?? findCoin(s);
    const values = instrument && isListed(market, instrument) ? getColumnValues(instrument, now) : null;
    // The values follow the order of the requested columns. An unknown column gets null, so that
    // the later ones keep their positions.
    return values ? [{ s, d: columns.map((column) => values[column] ?? null) }] : [];
  });
  return createJsonResponse({ totalCount: data.length, data });
};

/**
 * Captures up to three characters from the start of the file name: `apple.svg` gives `app`.
 */
const LETTERS = /([A-Za-z0-9]{1,3})[A-Za-z0-9-]*\.svg$/;

export const tradingViewLogos: SimulatedService = ({ path }) => {
  // Without its prefix, a coin's logo shows the coin's own letters: `XTVCBTC.svg` gives `BTC`.
  const letters = LETTERS.exec(path.replace('XTVC', ''))?.[1];
  if (!letters) return undefined;
  // The colour depends only on the path, so a logo looks the same on each request.
  const hue = [...path].reduce((sum, char) => sum + char.charCodeAt(0) * 7, 0) % 360;
  return {
    status: 200,
    type: 'image/svg+xml',
    body:
      `<svg xmlns="http://www.w3.org/2000/svg" width="18" height="18"><path fill="hsl(${hue} 55% 42%)" d="M0 0h18v18H0z"/>` +
      `<text x="9" y="12" fill="#fff" font-family="sans-serif" font-size="7" font-weight="700" text-anchor="middle">${letters.toUpperCase()}</text></svg>`,
  };
};
