import type { IncomingMessage } from 'node:http';
import { MINUTE, SECOND } from '../../../src/foundation/time/durations';

export const MEGABYTE = 1024 * 1024;
/** A device waits so long for its upload. */
const PATIENCE_MS = MINUTE;

interface Look {
  at: number;
  /** That had come on its connection by then. */
  megabytes: number;
}

function lookAt({ socket: { bytesRead = 0 } }: IncomingMessage): Look {
  return { at: performance.now(), megabytes: bytesRead / MEGABYTE };
}

/** A large body on its way. Its head says how much it will be, and only what has come shows whether that is true. */
export class IncomingBody {
  private readonly first: Look;
  /** The last two, a second apart. */
  private looks: readonly [Look, Look];

  constructor(
    /** As announced, in megabytes. */
    readonly weight: number,
    readonly sender: string,
    private readonly request: IncomingMessage,
  ) {
    this.first = lookAt(request);
    this.looks = [this.first, this.first];
  }

  /** In megabytes. */
  get receivedMegabytes(): number {
    return Math.min(this.weight, Math.ceil(lookAt(this.request).megabytes - this.first.megabytes));
  }

  /** Below 1 it will never be there in time. */
  get relativeSpeed(): number {
    if (this.request.complete) return Infinity;
    const now = lookAt(this.request);
    const [earlier, later] = this.looks;
    if (now.at - later.at > SECOND) this.looks = [later, now];
    const wanted = (this.weight * (now.at - earlier.at + 1)) / PATIENCE_MS;
    return (now.megabytes - earlier.megabytes) / wanted;
  }

  cut(): void {
    this.request.destroy();
  }
}
