/** Requests to data sources and their responses. The simulated market accepts the same requests. */
export interface DataSourceRequest {
  method: 'GET' | 'POST';
  url: string;
  headers: Readonly<Record<string, string>>;
  body?: string;
  /** How long a client's request may wait for the source's rate limit. By default 5 seconds. */
  waitMs?: number;
  /** The maximum size of the response. By default 16 MB; `fetchTrustedUrl` always allows 64 MB. */
  limitBytes?: number;
  signal?: AbortSignal;
  onConnected?: () => void;
  onResponseStart?: () => void;
  /** Called with the size of each received chunk after decompression. */
  onChunk?: (bytes: number) => void;
}

export interface DataSourceResponse {
  status: number;
  type: string;
  body: Buffer;
  /** How long the source asks the server to wait before the next request. */
  retryAfterMs?: number;
}

/**
 * Sends a request to a data source. A response with an error status is returned like any other. Rejects if no complete
 * response was received or the request isn't allowed.
 */
export type DataSourceFetcher = (request: DataSourceRequest) => Promise<DataSourceResponse>;
