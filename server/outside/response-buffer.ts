/** Node 20 supports resizable buffers, but the configured TypeScript library has no types for them. */
type Resizable = ArrayBuffer & { resize(bytes: number): void };
const ResizableBuffer = ArrayBuffer as unknown as new (bytes: number, options: { maxByteLength: number }) => Resizable;

const SHORT_BYTES = 1024 * 1024;
const STEP_BYTES = 256 * 1024;

/**
 * Collects the chunks of a response. A large response has memory of its own, which can be released at once when the
 * request fails. Otherwise hundreds of megabytes could wait for the garbage collector.
 */
export class ResponseBuffer {
  size = 0;
  private parts: Buffer[] = [];
  private long: Resizable | null = null;

  constructor(private readonly mostBytes: number) {}

  /** Whether the response is large. The server then pauses between its chunks to process other requests. */
  get isLong(): boolean {
    return this.long !== null;
  }

  add(chunk: Buffer): void {
    const from = this.size;
    this.size += chunk.length;
    if (this.size > this.mostBytes) throw new Error('The answer is too large');
    if (this.long) this.put(chunk, from);
    else this.parts.push(chunk);
    if (this.long || this.size <= SHORT_BYTES) return;
    this.long = new ResizableBuffer(0, { maxByteLength: this.mostBytes });
    let offset = 0;
    for (const earlierChunk of this.parts) {
      this.put(earlierChunk, offset);
      offset += earlierChunk.length;
    }
    this.parts = [];
  }

  toBuffer(): Buffer {
    return this.long ? Buffer.from(this.long, 0, this.size) : Buffer.concat(this.parts);
  }

  release(): void {
    this.long?.resize(0);
  }

  private put(chunk: Buffer, offset: number): void {
    const { long: largeBuffer, mostBytes: maxBytes } = this;
    const end = offset + chunk.length;
    if (!largeBuffer) return;
    if (end > largeBuffer.byteLength) largeBuffer.resize(Math.min(maxBytes, end + STEP_BYTES));
    new Uint8Array(largeBuffer, offset, chunk.length).set(chunk);
  }
}
