import { AbandonedError } from './work';

/** A request to a data source that the server sends on behalf of a client. */
export class ClientFetch {
  /** How many bytes of the response are in memory. */
  weight = 0;
  private readonly breaking = new AbortController();
  readonly signal = this.breaking.signal;

  constructor(readonly site: string) {}

  get claim(): number {
    return this.weight;
  }

  cut(): void {
    this.breaking.abort(new AbandonedError());
  }
}
