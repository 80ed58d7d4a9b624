/**
 * The exchanges with their ids, and how they write a pair's symbol. Also creates and parses market keys. The server
 * uses this code too.
 */
import type { MarketKey } from '../types';

interface Exchange {
  name: string;
  /** The character between the two coins of a pair. */
  separator: '' | '-' | '_';
  smallLetters?: true;
}

const EXCHANGES = {
  mexc: { name: 'MEXC', separator: '' },
  binance: { name: 'Binance', separator: '' },
  bybit: { name: 'Bybit', separator: '' },
  bitget: { name: 'Bitget', separator: '' },
  okx: { name: 'OKX', separator: '-' },
  bingx: { name: 'BingX', separator: '-' },
  kucoin: { name: 'KuCoin', separator: '-' },
  gate: { name: 'Gate', separator: '_' },
  htx: { name: 'HTX', separator: '', smallLetters: true },
} as const satisfies Readonly<Record<string, Exchange>>;

export type ExchangeId = keyof typeof EXCHANGES;

/** The ids and display names of all exchanges, in the order in which the app lists them. */
export const EXCHANGE_LIST = Object.entries(EXCHANGES).map(([id, { name }]) => [id as ExchangeId, name] as const);

export const DEFAULT_EXCHANGE = 'mexc' satisfies ExchangeId;
export const AVERAGE_EXCHANGE = 'aggregate';

/** The display names of the exchanges by id. */
export const EXCHANGE_NAMES: Readonly<Record<string, string | undefined>> = Object.assign(
  Object.create(null) as Record<string, string>,
  Object.fromEntries(EXCHANGE_LIST),
);

export function isExchangeId(id: string): id is ExchangeId {
  return id in EXCHANGE_NAMES;
}

/** Whether a source of prices is a crypto exchange or the average of all exchanges. */
export function isExchangeOrAverage(source: string): boolean {
  return source === AVERAGE_EXCHANGE || isExchangeId(source);
}

/**
 * Creates the market key of a symbol at an exchange, such as "bybit:BTCUSDT". For the default exchange, the key is the
 * symbol alone.
 */
export function buildMarketKey(source: string | null | undefined, symbol: string): MarketKey {
  return !source || source === DEFAULT_EXCHANGE ? symbol : `${source}:${symbol}`;
}

export interface ParsedMarketKey {
  ex: string;
  sym: string;
}

/** Splits a market key into exchange and symbol. A key without an exchange means the default exchange. */
export function parseMarketKey(marketKey: MarketKey): ParsedMarketKey {
  const colon = marketKey.indexOf(':');
  const source = marketKey.slice(0, Math.max(0, colon));
  return source && isExchangeOrAverage(source)
    ? { ex: source, sym: marketKey.slice(colon + 1) }
    : { ex: DEFAULT_EXCHANGE, sym: marketKey };
}

const SPOT_PAIR = /^([A-Z0-9]+(?:\([A-Z0-9]+\))?)[-_]?USDT$/;

/**
 * Returns the name that all exchanges share for a pair, such as "BTCUSDT". Null for pairs that aren't against USDT, and
 * for sources that aren't crypto exchanges.
 */
export function getCommonPairSymbol(
  source: string | null | undefined,
  symbol: string | null | undefined,
): string | null {
  if (source && !isExchangeOrAverage(source)) return null;
  const base = SPOT_PAIR.exec((symbol ?? '').toUpperCase())?.[1];
  return base ? `${base}USDT` : null;
}

/**
 * Returns the market key whose price the app uses for a pair: the key of the average price of all exchanges if the pair
 * can have one, otherwise the key of the pair on its own exchange.
 */
export function getPricingMarketKey(source: string | null | undefined, symbol: string): MarketKey {
  const pair = getCommonPairSymbol(source || DEFAULT_EXCHANGE, symbol);
  return pair ? buildMarketKey(AVERAGE_EXCHANGE, pair) : buildMarketKey(source, symbol);
}

function getExchange(source: string | null | undefined): Exchange {
  return EXCHANGES[source && isExchangeId(source) ? source : DEFAULT_EXCHANGE];
}

/** Writes a pair in upper or lower case, as its exchange does. */
export function applyExchangeLetterCase(exchange: string | null | undefined, symbol: string): string {
  return getExchange(exchange).smallLetters ? symbol.toLowerCase() : symbol.toUpperCase();
}

/** Returns a pair's symbol as the exchange writes it. */
export function getExchangePairSymbol(source: string, base: string, quote = 'USDT'): string {
  return applyExchangeLetterCase(source, base + getExchange(source).separator + quote);
}

/** Returns the coin of a pair's symbol, for example "BTC" for "BTCUSDT" and "BTC-USDT". */
export function getCoinOfPair(_source: string | null | undefined, symbol: string | null | undefined): string {
  const text = symbol ?? '';
  const separator = text.search(/[-_]/);
  return separator >= 0 ? text.slice(0, separator) : text.toUpperCase().replace(/(?:USDT|USDC|USD)$/, '');
}

/**
 * Whether the ticker looks like that of a tokenised share, which is the share's own ticker followed by "ON", such as
 * TSLAON.
 */
export function isTokenizedShare(coinTicker: string): boolean {
  return coinTicker.length > 3 && coinTicker.endsWith('ON');
}
