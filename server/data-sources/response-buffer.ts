/** Node 20 supports resizable buffers, but the configured TypeScript library has no types for them. */
type Resizable = ArrayBuffer & { resize(bytes: number): void };
const ResizableBuffer = ArrayBuffer as unknown as new (bytes: number, options: { maxByteLength: number }) => Resizable;

const SMALL_BYTES = 1024 * 1024;
const STEP_BYTES = 256 * 1024;

/**
 * Collects the chunks of a response. A large response has memory of its own, which can be released at once when the
 * request fails. Otherwise hundreds of megabytes could wait for the garbage collector.
 */
export class ResponseBuffer {
  size = 0;
  private chunks: Buffer[] = [];
  private largeBuffer: Resizable | null = null;

  constructor(private readonly maxBytes: number) {}

  /** Whether the response is large. The server then pauses between its chunks to process other requests. */
  get isLarge(): boolean {
    return this.largeBuffer !== null;
  }

  add(chunk: Buffer): void {
    const from = this.size;
    this.size += chunk.length;
    if (this.size > this.maxBytes) throw new Error('The answer is too large');
    if (this.largeBuffer) this.write(chunk, from);
    else this.chunks.push(chunk);
    if (this.largeBuffer || this.size <= SMALL_BYTES) return;
    this.largeBuffer = new ResizableBuffer(0, { maxByteLength: this.maxBytes });
    let offset = 0;
    for (const earlierChunk of this.chunks) {
      this.write(earlierChunk, offset);
      offset += earlierChunk.length;
    }
    this.chunks = [];
  }

  toBuffer(): Buffer {
    return this.largeBuffer ? Buffer.from(this.largeBuffer, 0, this.size) : Buffer.concat(this.chunks);
  }

  release(): void {
    this.largeBuffer?.resize(0);
  }

  private write(chunk: Buffer, offset: number): void {
    const { largeBuffer, maxBytes } = this;
    const end = offset + chunk.length;
    if (!largeBuffer) return;
    if (end > largeBuffer.byteLength) largeBuffer.resize(Math.min(maxBytes, end + STEP_BYTES));
    new Uint8Array(largeBuffer, offset, chunk.length).set(chunk);
  }
}
