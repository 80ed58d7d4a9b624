/**
 * The vocabulary of the markets: exchanges, their spelling of a pair, market keys.
 * Texts only; the server names markets by the same rules.
 */
import type { MarketKey } from '../types';

interface Exchange {
  name: string;
  /** What it writes between the two coins of a pair. */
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

/** Ids with their display names, in the order of every choice. */
export const LIST = Object.entries(EXCHANGES).map(([id, { name }]) => [id as ExchangeId, name] as const);

export const DEFAULT_EXCHANGE = 'mexc' satisfies ExchangeId;
export const AVERAGE_EXCHANGE = 'aggregate';

/** Display names by id. */
export const NAMES: Readonly<Record<string, string | undefined>> = Object.assign(
  Object.create(null) as Record<string, string>,
  Object.fromEntries(LIST),
);

export function isExchangeId(id: string): id is ExchangeId {
  return id in NAMES;
}

/** A source of crypto prices: an exchange or the average of them all. */
export function is(source: string): boolean {
  return source === AVERAGE_EXCHANGE || isExchangeId(source);
}

export function key(source: string | null | undefined, symbol: string): MarketKey {
  return !source || source === DEFAULT_EXCHANGE ? symbol : `${source}:${symbol}`;
}

export interface MarketName {
  ex: string;
  sym: string;
}

export function parse(marketKey: MarketKey): MarketName {
  const colon = marketKey.indexOf(':');
  const source = marketKey.slice(0, Math.max(0, colon));
  return source && is(source)
    ? { ex: source, sym: marketKey.slice(colon + 1) }
    : { ex: DEFAULT_EXCHANGE, sym: marketKey };
}

const SPOT_PAIR = /^([A-Z0-9]+(?:\([A-Z0-9]+\))?)[-_]?USDT$/;

/** "<BASE>USDT", the name of a pair that all exchanges share. Only pairs against USDT have one. */
export function aggregateSymbol(source: string | null | undefined, symbol: string | null | undefined): string | null {
  if (source && !is(source)) return null;
  const base = SPOT_PAIR.exec((symbol ?? '').toUpperCase())?.[1];
  return base ? `${base}USDT` : null;
}

/** Where the app quotes this pair: every pair that can be averaged is quoted as the average. */
export function marketKey(source: string | null | undefined, symbol: string): MarketKey {
  const pair = aggregateSymbol(source || DEFAULT_EXCHANGE, symbol);
  return pair ? key(AVERAGE_EXCHANGE, pair) : key(source, symbol);
}

function exchangeOf(source: string | null | undefined): Exchange {
  return EXCHANGES[source && isExchangeId(source) ? source : DEFAULT_EXCHANGE];
}

/** A pair in capitals or small letters, whichever its exchange writes. */
export function applyExchangeLetterCase(source: string | null | undefined, pair: string): string {
  return exchangeOf(source).smallLetters ? pair.toLowerCase() : pair.toUpperCase();
}

export function symFor(source: string, base: string, quote = 'USDT'): string {
  return applyExchangeLetterCase(source, base + exchangeOf(source).separator + quote);
}

export function baseOf(_source: string | null | undefined, symbol: string | null | undefined): string {
  const text = symbol ?? '';
  const separator = text.search(/[-_]/);
  return separator >= 0 ? text.slice(0, separator) : text.toUpperCase().replace(/(?:USDT|USDC|USD)$/, '');
}

/** Tokenised shares carry their ticker and "ON": TSLAON. */
export function isTokenizedShare(base: string): boolean {
  return base.length > 3 && base.endsWith('ON');
}
