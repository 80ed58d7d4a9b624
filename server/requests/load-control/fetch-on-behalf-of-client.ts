import { ClientsDisconnectedError } from './server-task';

/**
 * A request to a data source that the server sends on behalf of a client. The memory for its response counts towards
 * the client's limit.
 */
export class DataSourceRequestForClient {
  /** How many bytes of the response are in memory. */
  heldBytes = 0;
  private readonly controller = new AbortController();
  readonly signal = this.controller.signal;

  constructor(readonly clientNetwork: string) {}

  get expectedBytes(): number {
    return this.heldBytes;
  }

  abort(): void {
    this.controller.abort(new ClientsDisconnectedError());
  }
}
