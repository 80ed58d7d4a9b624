/** The data that is read from an exchange account or a wallet address. */
import type { AccountConnection, EpochMilliseconds } from '../../diary/types';

export interface Holding {
  code: string;
  qty: number;
  /** The average cost of a unit in dollars, if the account reports it. */
  avg?: number | null;
  px: number | null;
  kind: 'cash' | 'crypto';
  /**
   * The symbol of the pair from which the coin's price is taken, in the notation of the exchange `src`. Without `src`,
   * the exchange is that of the account.
   */
  sym: string;
  src?: string;
}

export interface Trade {
  id: string;
  ts: EpochMilliseconds;
  base: string;
  quote: string;
  side: 'buy' | 'sell';
  qty: number;
  /** The price of one `base` in `quote`. */
  px: number;
  fee: number;
  feeCcy: string;
  convert?: true;
  /** Binance's id of the trade, which is unique within its pair. */
  n?: number;
}

/**
 * A deposit or withdrawal of the connected account. Transfers to and from other accounts or wallets at the same
 * exchange also count as such.
 */
export interface AccountTransfer {
  id: string;
  ts: EpochMilliseconds;
  code: string;
  kind: 'in' | 'out';
  /** The quantity. The fee isn't included in it. */
  qty: number;
  fee: number;
  px?: number;
  /** A note for the user, as a phrase to translate. */
  note?: string;
  /** Whether staked coins have come back. */
  isReturnedStake?: true;
}

/** The opening time and the closing price of a daily candle. */
export interface DailyClosingPrice {
  t: EpochMilliseconds;
  c: number;
}

export interface LinkedAccountSnapshot {
  /** When the sync began, in milliseconds. */
  at: EpochMilliseconds;
  holdings: Holding[];
  trades: Trade[];
  moves: AccountTransfer[];
  /**
   * Withdrawals that failed, so their money is back in the account. An earlier reading may have recorded them as
   * successful.
   */
  refused?: AccountTransfer[];
  /** Whether the snapshot contains the whole available history, which begins at the time `from`. */
  deep?: boolean;
  from?: EpochMilliseconds;
  /**
   * The average cost of each coin in dollars at the time `from`. Coins without earlier trades are missing; 0 means that
   * the cost isn't known.
   */
  costs?: ReadonlyMap<string, number>;
  /** False if the key may not read the deposits or the withdrawals. */
  movesOk?: boolean;
  /** Daily closing prices by coin code, oldest first. They provide the prices of events on past days. */
  closes?: ReadonlyMap<string, readonly DailyClosingPrice[]>;
  /** Stores in the account connection how far the account was read. Must be called after the snapshot was applied. */
  commit?(connection: AccountConnection): void;
}

/** What the reading of an exchange account needs. */
export interface AccountReadingOptions {
  signedFetch: SignedFetch;
  keyId: string;
  connection: AccountConnection;
  /** When the reading began. */
  at: EpochMilliseconds;
  isWholeHistory: boolean;
  /** May be called with the part of the account that has been read, from 0 to 1. */
  onProgress(part: number): void;
}

export interface KeyPermissions {
  withdraw: boolean;
  trade: boolean;
  uid: string;
  /** The IP addresses to which an OKX key is restricted, or whether a Binance key is restricted. */
  ip: string | boolean;
  /** False if the exchange refused to return the permissions. */
  known?: boolean;
  perm?: string[];
  label?: string;
}

/**
 * An order that the exchange hasn't executed yet, with the texts that it has returned. `inst` is the symbol of the
 * pair, `side` is "buy" or "sell", and `px` is the price, which is empty for a market order.
 */
export type OpenOrder = Record<'inst' | 'id' | 'side' | 'qty' | 'px', string>;

/** Redeems coins from Earn or staking. Each exchange and product needs other fields. */
export interface RedemptionRequest {
  kind: 'redeem';
  ccy?: string;
  amt?: string;
  ordId?: string;
  productId?: string;
  all?: true;
  positionId?: string;
}

/** Coins in Earn or staking. */
export interface EarnPosition {
  title: string;
  ccy: string;
  amt: number;
  /** Whether the coins can be redeemed to the spot account now, with the request `req`. */
  can: boolean;
  note: string;
  req: RedemptionRequest;
}

/**
 * Sends a request that only reads data. The native host's vault signs the request with the API key. Resolves for any
 * HTTP status.
 */
export type SignedFetch = (request: { path: string; query?: string; host?: string }) => Promise<ExchangeResponse>;

export interface ExchangeResponse {
  status: number;
  text?: string | null;
  json: unknown;
}
