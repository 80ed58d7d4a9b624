/**
 * What the app only computes, as closed days, goes up at once, but not without end: a page of another version that is still open elsewhere
 * may take it back each time, and the two would send each other the whole diary every other second. What a person does never waits.
 */
import { MINUTE } from '../../foundation/time/durations';

const MOST = 10;
const WITHIN = 10 * MINUTE;

export class ComputedUploadLimit {
  private uploads: number[] = [];

  /** How long the next upload has to wait; one that needn't is counted. */
  waits(now: number): number {
    const passed = now - (this.uploads.at(-MOST) ?? -Infinity);
    // A clock may be put back.
    if (passed >= 0 && passed < WITHIN) return WITHIN - passed;
    this.uploads = [...this.uploads, now].slice(-MOST);
    return 0;
  }
}
