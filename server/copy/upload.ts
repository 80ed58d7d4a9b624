/** Parses an upload while it arrives, because parsing many megabytes of JSON at once would block the server. */
import type { FastifyRequest } from 'fastify';
import { HttpError } from '../requests/kit/http-error';

/** The size of a part in the database. */
const PART = 256 * 1024;
/** The maximum length of the request without the copy. */
const LONGEST_FRAME = 16 * 1024;
const COPY_BEGINS = /"data"\s*:\s*"/;
const QUOTE = 0x22;

export type UploadChunks = readonly Buffer[];

/**
 * Collects bytes in parts of the same size. It needs little more memory than the bytes themselves, even if they arrive
 * one by one.
 */
class Gathered {
  readonly parts: Buffer[] = [];
  private open = Buffer.alloc(0);
  private filled = 0;

  add(bytes: Buffer): void {
    for (let offset = 0; offset < bytes.length;) {
      if (this.filled === this.open.length) this.begin();
      const copied = bytes.copy(this.open, this.filled, offset);
      this.filled += copied;
      offset += copied;
    }
  }

  end(): UploadChunks {
    this.parts.push(Buffer.from(this.open.subarray(0, this.filled)));
    return this.parts.filter(({ length }) => length > 0);
  }

  private begin(): void {
    if (this.filled > 0) this.parts.push(this.open);
    this.open = Buffer.allocUnsafe(PART);
    this.filled = 0;
  }
}

/** Returns the fields of the request. `data` is a list of parts, or null if it isn't a text. */
export async function readUpload(
  { routeOptions: { bodyLimit = 0 } }: FastifyRequest,
  body: AsyncIterable<Buffer>,
): Promise<object> {
  const copy = new Gathered();
  let position: 'before' | 'in' | 'after' = 'before';
  let otherFields = '';
  let size = 0;
  for await (const chunk of body) {
    size += chunk.length;
    if (size > bodyLimit) throw new HttpError(413, 'too_large', 'The copy is too large');
    let rest = chunk;
    if (position === 'before') {
      const previousLength = otherFields.length;
      otherFields += chunk.toString('latin1');
      const match = COPY_BEGINS.exec(otherFields);
      if (match) {
        const end = match.index + match[0].length;
        rest = chunk.subarray(end - previousLength);
        otherFields = otherFields.slice(0, end);
        position = 'in';
      }
    }
    if (position === 'in') {
      const end = rest.indexOf(QUOTE);
      const bytes = end < 0 ? rest : rest.subarray(0, end);
      if (/[^A-Za-z0-9+/=]/.test(bytes.toString('latin1')))
        throw new HttpError(400, 'bad_request', 'The copy is not base64');
      copy.add(bytes);
      if (end < 0) continue;
      rest = rest.subarray(end);
      position = 'after';
    }
    if (position === 'after') otherFields += rest.toString('latin1');
    if (otherFields.length > LONGEST_FRAME) throw new HttpError(400, 'bad_request', 'The copy is missing');
  }
  return { ...fieldsOf(otherFields), data: position === 'after' ? copy.end() : null };
}

function fieldsOf(otherFields: string): object {
  try {
    return Object(JSON.parse(otherFields)) as object;
  } catch {
    throw new HttpError(400, 'bad_request', 'The request is no JSON');
  }
}
