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
}

export interface CloudCopy {
  /** The diary's data may have changed. */
  changed(): void;
}
