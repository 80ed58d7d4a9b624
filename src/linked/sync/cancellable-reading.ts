/** Tells how far the reading of a linked account has got, and can stop the reading, which may take long. */
import { T } from '../../foundation/i18n';
import { ExchangeAccountError } from '../connection/errors';
import type { SignedFetch } from '../connection/types';

export class AccountReadingController {
  /** The part of a Binance account's trading pairs that has been read, from 0 to 1. Stays 0 for other accounts. */
  progress = 0;
  private reject: (why: ExchangeAccountError) => void = () => {};
  private readonly stopped = new Promise<never>((_, fail) => (this.reject = fail));
  private isStopped = false;

  stop(): void {
    this.isStopped = true;
    this.reject(this.createStoppedError());
  }

  /** Returns the result of `reading`, but rejects as soon as `stop` is called, without waiting for running requests. */
  rejectWhenStopped<Read>(reading: Promise<Read>): Promise<Read> {
    return Promise.race([reading, this.stopped]);
  }

  /** Returns a version of `signedFetch` that rejects further requests after the reading was stopped. */
  wrapFetch(signedFetch: SignedFetch): SignedFetch {
    return (request) => (this.isStopped ? Promise.reject(this.createStoppedError()) : signedFetch(request));
  }

  private createStoppedError(): ExchangeAccountError {
    return new ExchangeAccountError(T('Загрузка остановлена'), 'stopped');
  }
}
