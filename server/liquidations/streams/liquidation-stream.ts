/** What is needed to receive the liquidations of an exchange, and functions to parse its messages. */
import { parseNumber, parseText } from '../../../src/market/exchanges/adapters/adapter';
import type { UncachedDataSourceReader } from '../../dataset-cache/data-source-reader';
import type { Side } from '../liquidation';

export interface FuturesContract {
  /** The size of one contract in coins, or in dollars for an inverse contract. */
  size: number;
  inverse?: boolean;
}

/** Contracts by the exchange's own name for them. */
export type FuturesContracts = ReadonlyMap<string, FuturesContract>;

/** A liquidation from a message. Missing numbers are NaN. */
export interface ParsedLiquidation {
  at: number;
  sym: string;
  side: Side | undefined;
  usd: number;
  price: number;
  pair: string;
}

export interface ParsedMessage {
  rows?: ParsedLiquidation[];
  /** A message that the exchange expects as a reply. */
  reply?: unknown;
  /** The reason why the exchange refuses to send liquidations. */
  refused?: string;
}

/**
 * Describes the WebSocket stream of an exchange. Messages that are strings are sent to the exchange as they are, all
 * others as JSON.
 */
export interface LiquidationStream {
  ex: string;
  address: string;
  headers?: Readonly<Record<string, string>>;
  contracts?(reader: UncachedDataSourceReader): Promise<FuturesContracts>;
  subscribe?(contracts: readonly string[]): unknown[];
  /** Whether each contract needs its own subscription. */
  isSubscribedPerContract?: true;
  /** Returns a ping message. If this function is missing, the ping of the WebSocket protocol is used. */
  ping?(): unknown;
  read(frame: Buffer, contracts: FuturesContracts): ParsedMessage;
}

/**
 * Parses a message as JSON. Some exchanges answer a ping with the bare text "pong", for which an empty object is
 * returned.
 */
export function parseStreamMessage(frame: Buffer): unknown {
  const message = frame.toString();
  return message === 'pong' ? {} : JSON.parse(message);
}

export function toNumberOrNaN(value: unknown): number {
  return parseNumber(value) ?? NaN;
}

/**
 * Returns the side of the liquidated position; undefined for an unknown value. Some exchanges report the position,
 * others the order that closed it. So the caller must pass the values that the exchange reports for a long and for a
 * short position.
 */
export function parsePositionSide(reportedSide: unknown, longValue: string, shortValue: string): Side | undefined {
  return reportedSide === longValue ? 'long' : reportedSide === shortValue ? 'short' : undefined;
}

/**
 * Parses a contract's name, such as "BTCUSDT_260327", "BTC-USD-SWAP" or "BTCPERP". `sym` is the coin as the contract
 * names it: "1000PEPE" for "1000PEPEUSDT". It is empty if the price isn't in dollars. `pair` is the whole name.
 */
export function parseCoinAndContractName(contractName: unknown): { sym: string; pair: string } {
  const pair = parseText(contractName);
  return { sym: /^([\p{L}\d]+?)[-_]?(?:USD[TC]?|PERP)(?:[-_].*)?$/u.exec(pair)?.[1]?.toUpperCase() ?? '', pair };
}
