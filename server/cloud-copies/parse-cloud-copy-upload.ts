/** Parses an upload while it arrives, because parsing many megabytes of JSON at once would block the server. */
import type { FastifyRequest } from 'fastify';
import { HttpError } from '../requests/kit/http-error';

/** The size of the parts in which a cloud copy is stored in the database. */
const PART_BYTES = 256 * 1024;
/**
 * The maximum length of an upload's other fields, not counting the copy itself. Uploads with longer fields are refused.
 */
const MAX_FIELDS_LENGTH = 16 * 1024;
const DATA_START = /"data"\s*:\s*"/;
const QUOTE = 0x22;

export type UploadChunks = readonly Buffer[];

/**
 * Collects bytes in parts of the same size. It needs little more memory than the bytes themselves, even if they arrive
 * one by one.
 */
class PartCollector {
  readonly parts: Buffer[] = [];
  private currentPart = Buffer.alloc(0);
  private filledBytes = 0;

  add(bytes: Buffer): void {
    for (let offset = 0; offset < bytes.length;) {
      if (this.filledBytes === this.currentPart.length) this.startPart();
      const copied = bytes.copy(this.currentPart, this.filledBytes, offset);
      this.filledBytes += copied;
      offset += copied;
    }
  }

  finish(): UploadChunks {
    this.parts.push(Buffer.from(this.currentPart.subarray(0, this.filledBytes)));
    return this.parts.filter(({ length }) => length > 0);
  }

  private startPart(): void {
    if (this.filledBytes > 0) this.parts.push(this.currentPart);
    this.currentPart = Buffer.allocUnsafe(PART_BYTES);
    this.filledBytes = 0;
  }
}

/** Returns the fields of the request. `data` is a list of parts, or null if the request contains no copy. */
export async function parseCloudCopyUpload(
  { routeOptions: { bodyLimit = 0 } }: FastifyRequest,
  body: AsyncIterable<Buffer>,
): Promise<object> {
  const copy = new PartCollector();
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
      const match = DATA_START.exec(otherFields);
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
    if (otherFields.length > MAX_FIELDS_LENGTH) throw new HttpError(400, 'bad_request', 'The copy is missing');
  }
  return { ...parseFields(otherFields), data: position === 'after' ? copy.finish() : null };
}

function parseFields(otherFields: string): object {
  try {
    return Object(JSON.parse(otherFields)) as object;
  } catch {
    throw new HttpError(400, 'bad_request', 'The request is no JSON');
  }
}
