/** How a document is asked of its source, and the words for a failure. Devices sort failures by these words. */
import { isOlderThan } from '../../src/foundation/time/age';
import { DAY } from '../../src/foundation/time/durations';
import type { FetchSource } from '../outside/source';

export class SourceReadError extends Error {}

export const NO_ANSWER = 'нет ответа';
const NO_DATA = 'нет данных';

/** Whatever else goes wrong while an answer is read means that its form has changed. */
export function describeFailure(error: unknown): string {
  return error instanceof SourceReadError ? error.message : NO_DATA;
}

/** Throws when the answer isn't what it used to be. */
export type ParseBody<T> = (body: Buffer) => T | Promise<T>;

export function parseJsonWith<T>(read: (answer: unknown) => T): ParseBody<T> {
  return (body) => read(JSON.parse(body.toString()));
}

/** A figure without which the answer is worth nothing. */
export function requireValue<T>(value: T | null | undefined): T {
  if (value == null) throw new SourceReadError(NO_DATA);
  return value;
}

export function requireRows<T>(rows: T[]): T[] {
  requireValue(rows[0]);
  return rows;
}

export class SourceReader {
  private readonly readAt = new Map<string, number>();

  constructor(private readonly source: FetchSource) {}

  async now<T>(url: string, read: ParseBody<T>): Promise<T> {
    const { status, body } = await this.source({ method: 'GET', url, headers: { accept: '*/*' } }).catch(() => {
      throw new SourceReadError(NO_ANSWER);
    });
    if (status !== 200) throw new SourceReadError(`HTTP ${status}`);
    return read(body);
  }

  /** For a long history, which a document can do without: nothing when it fails, or was read in the last day. */
  async readOncePerDay<T>(url: string, read: ParseBody<T>): Promise<T | undefined> {
    if (!isOlderThan(this.readAt.get(url), DAY)) return undefined;
    try {
      const found = await this.now(url, read);
      this.readAt.set(url, Date.now());
      return found;
    } catch {
      return undefined;
    }
  }

  /** What was read didn't get into the document: it has to be read again. */
  clearReadTimes(): void {
    this.readAt.clear();
  }
}
