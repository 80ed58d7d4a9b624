import type { IncomingMessage } from 'node:http';
import { MINUTE, SECOND } from '../../../src/foundation/time/durations';

export const MEGABYTE = 1024 * 1024;
/** How long a device waits for an upload to finish. */
const PATIENCE_MS = MINUTE;

interface Look {
  at: number;
  /** How many megabytes the connection had received by then. */
  megabytes: number;
}

function lookAt({ socket: { bytesRead = 0 } }: IncomingMessage): Look {
  return { at: performance.now(), megabytes: bytesRead / MEGABYTE };
}

/**
 * A large request body that is being received. Its headers announce its size; only the received data shows whether that
 * is true.
 */
export class IncomingBody {
  private readonly first: Look;
  /** The last two measurements, at least a second apart, from which the speed is computed. */
  private looks: readonly [Look, Look];

  constructor(
    /** The announced size in megabytes. */
    readonly weight: number,
    readonly sender: string,
    private readonly request: IncomingMessage,
  ) {
    this.first = lookAt(request);
    this.looks = [this.first, this.first];
  }

  /** The received size in megabytes. */
  get receivedMegabytes(): number {
    return Math.min(this.weight, Math.ceil(lookAt(this.request).megabytes - this.first.megabytes));
  }

  /** The current speed relative to the needed one. Below 1 the body won't be complete before the device gives up. */
  get relativeSpeed(): number {
    if (this.request.complete) return Infinity;
    const now = lookAt(this.request);
    const [earlier, later] = this.looks;
    if (now.at - later.at > SECOND) this.looks = [later, now];
    const neededMegabytes = (this.weight * (now.at - earlier.at + 1)) / PATIENCE_MS;
    return (now.megabytes - earlier.megabytes) / neededMegabytes;
  }

  cut(): void {
    this.request.destroy();
  }
}
