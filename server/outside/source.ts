/** How the server asks the outside services. The simulated market answers the same requests. */
export interface SourceRequest {
  method: 'GET' | 'POST';
  url: string;
  headers: Readonly<Record<string, string>>;
  body?: string;
  /** How long a guest's question may wait until the source has time, where others can answer it as well. */
  waitMs?: number;
  /** Where an answer may be larger than usual. */
  limitBytes?: number;
  /** Breaks it off. */
  signal?: AbortSignal;
  /** A connection stands. */
  onConnected?: () => void;
  /** The answer begins. */
  onResponseStart?: () => void;
  /** So many more bytes of it lie in memory. */
  onChunk?: (bytes: number) => void;
}

export interface SourceResponse {
  status: number;
  type: string;
  body: Buffer;
  /** How long it asked to be left alone. */
  retryAfterMs?: number;
}

/** Fails when no answer came; every status is an answer. */
export type FetchSource = (request: SourceRequest) => Promise<SourceResponse>;
