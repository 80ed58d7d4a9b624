/** What one reading of an exchange account or a wallet address gives. */
import type { AccountLink, EpochMilliseconds } from '../../diary/types';

export interface Holding {
  code: string;
  qty: number;
  /** What a unit has cost in dollars, on average, where the account tells. */
  avg?: number | null;
  px: number | null;
  kind: 'cash' | 'crypto';
  /** The pair by which the coin is priced, in the form of its source; that is OKX when none is named. */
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
  /** Units of `quote` for one `base`. */
  px: number;
  fee: number;
  feeCcy: string;
  convert?: true;
  /** Binance's number of the trade within its pair. */
  n?: number;
}

/** A deposit, a withdrawal, or a transfer between the wallets of one owner. */
export interface AccountMove {
  id: string;
  ts: EpochMilliseconds;
  code: string;
  kind: 'in' | 'out';
  /** Without the fee. */
  qty: number;
  fee: number;
  px?: number;
  /** A phrase to translate. */
  note?: string;
}

/** A day's candle: when it opened, and its close. */
export interface DailyClose {
  t: EpochMilliseconds;
  c: number;
}

export interface LinkedAccountSnapshot {
  /** When the sync began. */
  at: EpochMilliseconds;
  holdings: Holding[];
  trades: Trade[];
  moves: AccountMove[];
  /** Withdrawals whose money came back: an earlier reading may have taken them. */
  refused?: AccountMove[];
  /** The whole history that the source gives was read, back to `from`. */
  deep?: boolean;
  from?: EpochMilliseconds;
  /** By code, the dollars that a unit had cost on average at `from`, where its trades tell. */
  costs?: ReadonlyMap<string, number>;
  /** False when the key can't read the deposits. */
  movesOk?: boolean;
  /** By code, the oldest first: they price what came or went on an earlier day. */
  closes?: ReadonlyMap<string, readonly DailyClose[]>;
  /** Stores the reader's cursors. Called only once the snapshot has been applied. */
  commit?(link: AccountLink): void;
}

/** What a key may do. */
export interface KeyPermissions {
  withdraw: boolean;
  trade: boolean;
  uid: string;
  /** OKX names the addresses that the key is bound to; Binance only says that it is. */
  ip: string | boolean;
  /** False when the exchange refused to tell. */
  known?: boolean;
  perm?: string[];
  label?: string;
}

/** A reading request, which the vault signs, and the exchange's answer. Any HTTP status is an answer. */
export type SignedFetch = (request: { path: string; query?: string; host?: string }) => Promise<ExchangeResponse>;

export interface ExchangeResponse {
  status: number;
  text?: string | null;
  json: unknown;
}
