import { AbandonedError } from './work';

/** Something that is being fetched because of somebody. */
export class ClientFetch {
  /** What has come of it. */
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
