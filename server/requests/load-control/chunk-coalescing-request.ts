import { IncomingMessage } from 'node:http';

const BUFFER_BYTES = 4096;

/**
 * Joins the small chunks of a request's body into larger ones. Each waiting chunk takes hundreds of extra bytes of
 * memory, and a client could send its body byte by byte.
 */
export class ChunkCoalescingRequest extends IncomingMessage {
  private buffer: Buffer | undefined;
  private bufferedBytes = 0;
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
    if (chunk && this.bufferedBytes + chunk.length <= BUFFER_BYTES) {
      this.buffer ??= Buffer.allocUnsafeSlow(BUFFER_BYTES);
      this.bufferedBytes += chunk.copy(this.buffer, this.bufferedBytes);
      return true;
    }
    if (this.buffer) super.push(this.buffer.subarray(0, this.bufferedBytes));
    this.buffer = undefined;
    this.bufferedBytes = 0;
    return super.push(chunk);
  }
}
