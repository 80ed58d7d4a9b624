/**
 * Coins that have a new ticker. The exchanges closed the old pairs and opened new ones, but an asset that was saved
 * under the old ticker is still the same coin. Every request to an exchange therefore needs the ticker of its time.
 */
import { applyExchangeLetterCase, type ExchangeId, getCoinOfPair } from './exchanges';

export interface RenamedCoin {
  before: string;
  after: string;
  /** When the exchanges changed the ticker. Some did it a day or two earlier or later. */
  at: number;
  /** The new ticker at exchanges that use another one than `after`. */
  exceptions?: Readonly<Partial<Record<ExchangeId, string>>>;
  /** The exchanges at which another coin had the new ticker before. */
  namesakeAt?: readonly ExchangeId[];
}

/** Only coins whose number stayed the same: one old coin is one new coin. */
export const RENAMED_COINS: readonly RenamedCoin[] = [
  { before: 'RNDR', after: 'RENDER', at: Date.UTC(2024, 6, 26) },
  { before: 'MATIC', after: 'POL', at: Date.UTC(2024, 8, 13) },
  { before: 'KLAY', after: 'KAIA', at: Date.UTC(2024, 9, 31) },
  { before: 'FTM', after: 'S', at: Date.UTC(2025, 0, 16) },
  { before: 'EOS', after: 'A', at: Date.UTC(2025, 4, 28) },
  {
    before: 'TON',
    after: 'GRAM',
    at: Date.UTC(2026, 6, 1),
    exceptions: { bingx: 'GRAMTON' },
    namesakeAt: ['bybit', 'mexc', 'bitget'],
  },
];

/** Finds a renamed coin by its old or its new ticker. */
export function findRenamedCoin(ticker: string): RenamedCoin | undefined {
  return RENAMED_COINS.find(({ before, after }) => ticker === before || ticker === after);
}

/** Whether a single exchange uses this ticker for a coin that others list under its common one. */
export function isTickerOfOneExchange(ticker: string): boolean {
  return RENAMED_COINS.some(({ exceptions = {} }) => Object.values(exceptions).includes(ticker));
}

/**
 * Returns the ticker under which an exchange trades a coin at a moment. `ticker` is the old or the new one. Before the
 * change, the new ticker may have belonged to another coin.
 */
export function getTickerAt(ticker: string, time = Date.now(), exchange?: ExchangeId): string {
  const coin = findRenamedCoin(ticker);
  if (!coin) return ticker;
  if (time < coin.at) return coin.before;
  return (exchange && coin.exceptions?.[exchange]) ?? coin.after;
}

/** Whether two tickers stand for the same coin, which may have been renamed. */
export function isSameCoin(ticker: string, otherTicker: string): boolean {
  return getTickerAt(ticker) === getTickerAt(otherTicker);
}

/** Returns the symbol under which an exchange trades a pair at a moment. */
export function getPairSymbolAt(exchange: ExchangeId, symbol: string, time = Date.now()): string {
  const coin = getCoinOfPair(exchange, symbol).toUpperCase();
  const ticker = getTickerAt(coin, time, exchange);
  return ticker === coin ? symbol : applyExchangeLetterCase(exchange, ticker) + symbol.slice(coin.length);
}
