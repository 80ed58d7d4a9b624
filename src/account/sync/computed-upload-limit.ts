/**
 * Limits the uploads of data that the app computes automatically, such as closed days. Two devices with different
 * versions of the app could otherwise undo each other's results and upload the whole diary every few seconds. The
 * user's own changes aren't limited.
 */
import { MINUTE } from '../../foundation/time/durations';

const MOST = 10;
const WITHIN = 10 * MINUTE;

export class ComputedUploadLimit {
  private uploads: number[] = [];

  /** Returns how many milliseconds the next upload must wait. If it needn't, it is counted and 0 is returned. */
  waits(now: number): number {
    const passed = now - (this.uploads.at(-MOST) ?? -Infinity);
    // The device's clock may have been set back.
    if (passed >= 0 && passed < WITHIN) return WITHIN - passed;
    this.uploads = [...this.uploads, now].slice(-MOST);
    return 0;
  }
}
