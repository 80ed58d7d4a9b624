import { IncomingMessage } from 'node:http';

const LARGE_BYTES = 4096;

/**
 * Joins the small chunks of a request's body into larger ones. Each waiting chunk takes hundreds of extra bytes of
 * memory, and a client could send its body byte by byte.
 */
export class CoalescingRequest extends IncomingMessage {
  private gathered: Buffer | undefined;
  private filled = 0;
  private hasBegun = false;

  /** Calls back when the first chunk of the body has arrived, or when it is clear that there is no body. */
  onceBodyStarted(callback: () => void): void {
    if (this.hasBegun) callback();
    else this.once('begun', callback);
  }

  /** Node calls this with each chunk, and with null after the last one. */
  override push(chunk: Buffer | null): boolean {
    if (!this.hasBegun) {
      this.hasBegun = true;
      this.emit('begun');
    }
    if (chunk && this.filled + chunk.length <= LARGE_BYTES) {
      this.gathered ??= Buffer.allocUnsafeSlow(LARGE_BYTES);
      this.filled += chunk.copy(this.gathered, this.filled);
      return true;
    }
    if (this.gathered) super.push(this.gathered.subarray(0, this.filled));
    this.gathered = undefined;
    this.filled = 0;
    return super.push(chunk);
  }
}
