/** Node 20 has these; the types come with a later version of the language. */
type Resizable = ArrayBuffer & { resize(bytes: number): void };
const ResizableBuffer = ArrayBuffer as unknown as new (bytes: number, options: { maxByteLength: number }) => Resizable;

const SHORT_BYTES = 1024 * 1024;
const STEP_BYTES = 256 * 1024;

/**
 * Where an answer comes together. A long one has memory of its own, which is given back in the same moment when it breaks off: of
 * what is merely forgotten hundreds of megabytes pile up while somebody has the server fetch one after the other.
 */
export class ResponseBuffer {
  size = 0;
  private parts: Buffer[] = [];
  private long: Resizable | null = null;

  constructor(private readonly mostBytes: number) {}

  /** Then it is long work as well, and others are served while it comes. */
  get isLong(): boolean {
    return this.long !== null;
  }

  add(part: Buffer): void {
    const from = this.size;
    this.size += part.length;
    if (this.size > this.mostBytes) throw new Error('The answer is too large');
    if (this.long) this.put(part, from);
    else this.parts.push(part);
    if (this.long || this.size <= SHORT_BYTES) return;
    this.long = new ResizableBuffer(0, { maxByteLength: this.mostBytes });
    let place = 0;
    for (const before of this.parts) {
      this.put(before, place);
      place += before.length;
    }
    this.parts = [];
  }

  toBuffer(): Buffer {
    return this.long ? Buffer.from(this.long, 0, this.size) : Buffer.concat(this.parts);
  }

  release(): void {
    this.long?.resize(0);
  }

  private put(part: Buffer, from: number): void {
    const { long, mostBytes } = this;
    const end = from + part.length;
    if (!long) return;
    if (end > long.byteLength) long.resize(Math.min(mostBytes, end + STEP_BYTES));
    new Uint8Array(long, from, part.length).set(part);
  }
}
