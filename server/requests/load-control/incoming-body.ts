/**
 * Measures how much of a large upload has arrived, and whether it is fast enough to finish before the device gives up.
 */
import type { IncomingMessage } from 'node:http';
import { MINUTE, SECOND } from '../../../src/foundation/time/durations';

export const MEGABYTE = 1024 * 1024;
/** How long a device waits for a large upload to finish. For videos and some pictures it waits longer. */
const UPLOAD_TIMEOUT_MS = MINUTE;

interface Progress {
  at: number;
  /** How many megabytes the connection had received at the time of this measurement. */
  megabytes: number;
}

function measureProgress({ socket: { bytesRead = 0 } }: IncomingMessage): Progress {
  return { at: performance.now(), megabytes: bytesRead / MEGABYTE };
}

/**
 * A large request body that is being received. Its headers announce its size; only the received data shows whether that
 * is true.
 */
export class RequestBodyProgress {
  private readonly start: Progress;
  /**
   * The two previous measurements of the received data. The current speed is computed from the progress since the
   * earlier one.
   */
  private lastMeasured: readonly [Progress, Progress];

  constructor(
    readonly announcedMegabytes: number,
    readonly senderKey: string,
    private readonly request: IncomingMessage,
  ) {
    this.start = measureProgress(request);
    this.lastMeasured = [this.start, this.start];
  }

  get receivedMegabytes(): number {
    return Math.min(this.announcedMegabytes, Math.ceil(measureProgress(this.request).megabytes - this.start.megabytes));
  }

  /**
   * How fast the body of the request arrives, relative to the speed that it needs to be complete before the device
   * gives up. Below 1 the body is too slow. Infinity once the body is complete.
   */
  get relativeSpeed(): number {
    if (this.request.complete) return Infinity;
    const now = measureProgress(this.request);
    const [earlier, later] = this.lastMeasured;
    if (now.at - later.at > SECOND) this.lastMeasured = [later, now];
    const neededMegabytes = (this.announcedMegabytes * (now.at - earlier.at + 1)) / UPLOAD_TIMEOUT_MS;
    return (now.megabytes - earlier.megabytes) / neededMegabytes;
  }

  abort(): void {
    this.request.destroy();
  }
}
