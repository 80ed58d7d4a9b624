/** The progress of reading an account, which can take long and can be stopped by the user. */
import { T } from '../../foundation/i18n';
import { LinkError } from '../link/errors';
import type { SignedFetch } from '../link/types';

export class CancellableReading {
  /** The progress of the longest step, from 0 to 1. */
  part = 0;
  private end: (why: LinkError) => void = () => {};
  private readonly stopped = new Promise<never>((_, fail) => (this.end = fail));
  private isStopped = false;

  stop(): void {
    this.isStopped = true;
    this.end(this.why());
  }

  /** Rejects at once when the reading is stopped. */
  over<Read>(reading: Promise<Read>): Promise<Read> {
    return Promise.race([reading, this.stopped]);
  }

  /** Sends no further requests after the reading was stopped. */
  asking(signedFetch: SignedFetch): SignedFetch {
    return (request) => (this.isStopped ? Promise.reject(this.why()) : signedFetch(request));
  }

  private why(): LinkError {
    return new LinkError(T('Загрузка остановлена'), 'stopped');
  }
}
