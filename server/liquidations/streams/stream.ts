/** What has to be known of an exchange to hear its liquidations. */
import { num, text } from '../../../src/market/exchanges/adapters/adapter';
import type { SourceReader } from '../../gathering/source-reader';
import type { Side } from '../liquidation';

export interface Contract {
  /** What one contract is: so many coins, or so many dollars where it is inverse. */
  size: number;
  inverse?: boolean;
}

/** By the exchange's own name. */
export type Contracts = ReadonlyMap<string, Contract>;

/** A liquidation as it was read; a figure that wasn't there is NaN. */
export interface ParsedLiquidation {
  at: number;
  sym: string;
  side: Side | undefined;
  usd: number;
  price: number;
  pair: string;
}

export interface ParsedFrame {
  rows?: ParsedLiquidation[];
  /** What the exchange wants to be answered. */
  reply?: unknown;
  /** Why it won't send anything. */
  refused?: string;
}

/** What is sent goes as JSON, unless it is a text already. */
export interface LiquidationStream {
  ex: string;
  address: string;
  headers?: Readonly<Record<string, string>>;
  contracts?(ask: SourceReader): Promise<Contracts>;
  subscribe?(contracts: readonly string[]): unknown[];
  /** Each contract has to be subscribed to by itself. */
  isSubscribedPerContract?: true;
  /** Without it the protocol's own is used. */
  ping?(): unknown;
  read(frame: Buffer, contracts: Contracts): ParsedFrame;
}

/** Some exchanges answer a ping with a bare word. */
export function parseFrame(frame: Buffer): unknown {
  const written = frame.toString();
  return written === 'pong' ? {} : JSON.parse(written);
}

export function figure(value: unknown): number {
  return num(value) ?? NaN;
}

/** Exchanges name either the position or the order that closed it: the words for a long come first. */
export function parseSide(word: unknown, long: string, short: string): Side | undefined {
  return word === long ? 'long' : word === short ? 'short' : undefined;
}

/** The coin of "1000PEPEUSDT", "BTCUSDT_260327", "BTC-USD-SWAP" or "BTCPERP"; none where the price isn't in dollars. */
export function parseContract(contract: unknown): { sym: string; pair: string } {
  const pair = text(contract);
  return { sym: /^([\p{L}\d]+?)[-_]?(?:USD[TC]?|PERP)(?:[-_].*)?$/u.exec(pair)?.[1]?.toUpperCase() ?? '', pair };
}
