/** How a document is asked of its source, and the words for a failure. Devices sort failures by these words. */
import { isOlderThan } from '../../src/foundation/time/age';
import { DAY } from '../../src/foundation/time/durations';
import type { Source } from '../outside/source';

export class SourceFailure extends Error {}

export const NO_ANSWER = 'нет ответа';
const NO_DATA = 'нет данных';

/** Whatever else goes wrong while an answer is read means that its form has changed. */
export function reasonOf(error: unknown): string {
  return error instanceof SourceFailure ? error.message : NO_DATA;
}

/** Throws when the answer isn't what it used to be. */
export type Reader<T> = (body: Buffer) => T | Promise<T>;

export function fromJson<T>(read: (answer: unknown) => T): Reader<T> {
  return (body) => read(JSON.parse(body.toString()));
}

/** A figure without which the answer is worth nothing. */
export function requireValue<T>(value: T | null | undefined): T {
  if (value == null) throw new SourceFailure(NO_DATA);
  return value;
}

export function requireRows<T>(rows: T[]): T[] {
  requireValue(rows[0]);
  return rows;
}

export class SourceReader {
  private readonly readAt = new Map<string, number>();

  constructor(private readonly source: Source) {}

  async now<T>(url: string, read: Reader<T>): Promise<T> {
    const { status, body } = await this.source({ method: 'GET', url, headers: { accept: '*/*' } }).catch(() => {
      throw new SourceFailure(NO_ANSWER);
    });
    if (status !== 200) throw new SourceFailure(`HTTP ${status}`);
    return read(body);
  }

  /** For a long history, which a document can do without: nothing when it fails, or was read in the last day. */
  async daily<T>(url: string, read: Reader<T>): Promise<T | undefined> {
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
  forget(): void {
    this.readAt.clear();
  }
}
