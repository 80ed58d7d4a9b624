/**
 * Limits the uploads of data that the app computes automatically, such as daily closing prices. Two devices with
 * different versions of the app could otherwise undo each other's results and upload the whole diary every few seconds.
 * The user's own changes aren't limited.
 */
import { MINUTE } from '../../foundation/time/durations';

const MAX_UPLOADS = 10;
const WINDOW_MS = 10 * MINUTE;

export class ComputedDataUploadLimiter {
  private uploads: number[] = [];

  /** Counts an upload and returns 0 if it is allowed now. Otherwise returns the milliseconds until it is allowed. */
  countOrDelay(now: number): number {
    const passed = now - (this.uploads.at(-MAX_UPLOADS) ?? -Infinity);
    // The device's clock may have been set back.
    if (passed >= 0 && passed < WINDOW_MS) return WINDOW_MS - passed;
    this.uploads = [...this.uploads, now].slice(-MAX_UPLOADS);
    return 0;
  }
}
