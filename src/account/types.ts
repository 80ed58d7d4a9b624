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

/** A recent sign-in of the account on another device. */
export interface SignIn {
  id: string;
  platform?: string;
  version?: string;
  via?: string;
  created?: string;
  ip?: string;
}

export interface ServerClient {
  enabled(): boolean;
  /** Without trailing slashes; null in a build without a server. */
  base(): string | null;
  tryBases(): string[];
  baseOk(address: string): void;
  baseFailed(address: string): void;
  /** Forgets which addresses failed and which answered last. */
  resetHealth(): void;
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
  user?(): { id?: string | number; nick?: string; mail?: string; avatar?: string | null } | null;
  signedIn?(): boolean;
  account?(): { token?: string | null } | null;
  /** The alerts that the server is to check for this account, in the place of those before. */
  setAlertRules?(rules: readonly object[]): Promise<unknown>;
  isAdmin?(): boolean;
  me?(): Promise<unknown>;
  /** A failed request in the person's words. */
  errorText?(error: unknown): string;
  /** The support messages that wait. */
  outbox?(): unknown[];
  checkSignIns?(force?: boolean): unknown;
  /** Those that the person hasn't answered yet. */
  newSignIns?(): SignIn[];
  signInSeen?(id: string): void;
  endSession?(id: string): Promise<unknown>;
  /** Asks now and then whether the server answers. */
  watch?(): void;
  ping?(force?: boolean): unknown;
  /** Which providers' sign-ins the server offers; null until it has said. */
  oauthProviders?(): Readonly<Record<string, boolean>> | null;
  /** Sends the waiting support messages. */
  flush?(): Promise<unknown>;
}

export interface CloudCopy {
  /** The diary's data may have changed. */
  changed(): void;
  /**
   * All data of this device are about to be deleted. Nothing of the diary that begins now is uploaded, merged or refilled
   * by itself: its first difference from the account's copy is a conflict.
   */
  begunAnew?(): void;
  status?(): { savedAt?: number | null; conflict?: unknown; newer?: unknown; error?: string | null };
  /** One round of the copy: what waits goes up, a newer copy is noticed. */
  check?(): unknown;
  /** Uploads now what differs from the copy last agreed. */
  flush?(): unknown;
}
