/** The client of the app's own server, as the folders below see it through `QZ.server`. */

export interface ServerFeatures {
  avg?: boolean;
  candles?: boolean;
  /** Nothing could be read: the rest says nothing. */
  unknown?: boolean;
  [key: string]: unknown;
}

/** An average as the server answers it; venues are [exchange, exchange symbol, price, included]. */
export interface ServerAverage {
  p: number;
  open?: number | null;
  ch24?: number | null;
  v?: [string, string, number, boolean][];
  f?: string[];
}

type Row = [t: number, o: number, h: number, l: number, c: number, v: number | null];

export interface ServerClient {
  enabled(): boolean;
  /** Without trailing slashes; null in a build without a server. */
  base(): string | null;
  tryBases(): string[];
  baseOk(address: string): void;
  baseFailed(address: string): void;
  oauthLink(link: string): boolean;
  request(method: string, path: string, body?: unknown, options?: { timeout?: number }): Promise<unknown>;
  features(): Promise<ServerFeatures>;
  featuresNow(): ServerFeatures | null;
  hasAvg(): boolean;
  avgQuotes(pairs: string[]): Promise<Record<string, ServerAverage | undefined>>;
  /** Rows end with the number of venues. */
  avgCandles(pair: string, tf: string, from: number, to: number, age?: number): Promise<[...Row, sources: number][]>;
  candles(symbol: string, tf: string, from?: number, to?: number, limit?: number): Promise<Row[]>;
  fxBanks(currency?: string): Promise<unknown>;
  fxRate(bank: number | string): Promise<unknown>;
  /** Null until the first answer. */
  connected?(): boolean | null;
  user?(): { nick?: string; mail?: string; avatar?: string | null } | null;
  signedIn?(): boolean;
  /** Asks now and then whether the server answers. */
  watch?(): void;
  ping?(force?: boolean): unknown;
  /** Sends the waiting support messages. */
  flush?(): Promise<unknown>;
}

export interface CloudCopy {
  /** The diary's data may have changed. */
  changed(): void;
  /** One round of the copy: what waits goes up, a newer copy is noticed. */
  check?(): unknown;
  /** Uploads now what differs from the copy last agreed. */
  flush?(): unknown;
}
