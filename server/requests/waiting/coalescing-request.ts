import { IncomingMessage } from 'node:http';

const LARGE_BYTES = 4096;

/**
 * Each piece of a body takes hundreds of bytes beside its own for as long as it waits, be it for a reader or for the body's end, and
 * a stranger may send them byte by byte. So small ones come together here first, and go on as one.
 */
export class CoalescingRequest extends IncomingMessage {
  private gathered: Buffer | undefined;
  private filled = 0;
  private hasBegun = false;

  /** Once the first of it is here, or it turns out that there is none. */
  onceBodyStarted(goOn: () => void): void {
    if (this.hasBegun) goOn();
    else this.once('begun', goOn);
  }

  /** Takes each piece as it comes, and null after the last one. */
  override push(piece: Buffer | null): boolean {
    if (!this.hasBegun) {
      this.hasBegun = true;
      this.emit('begun');
    }
    if (piece && this.filled + piece.length <= LARGE_BYTES) {
      this.gathered ??= Buffer.allocUnsafeSlow(LARGE_BYTES);
      this.filled += piece.copy(this.gathered, this.filled);
      return true;
    }
    if (this.gathered) super.push(this.gathered.subarray(0, this.filled));
    this.gathered = undefined;
    this.filled = 0;
    return super.push(piece);
  }
}
