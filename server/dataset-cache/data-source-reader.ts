/**
 * Loads and parses data from a source. The messages of its errors are sent to the devices, which recognise the kind of
 * failure by these texts.
 */
import { isOlderThan } from '../../src/foundation/time/age';
import { DAY } from '../../src/foundation/time/durations';
import type { DataSourceFetcher } from '../data-sources/source';

export class DataSourceReadError extends Error {}

export const NO_RESPONSE_MESSAGE = 'нет ответа';
const NO_DATA_MESSAGE = 'нет данных';

/**
 * Returns the message for a failure. An unexpected error is reported as missing data, because it usually means that the
 * source has changed its format.
 */
export function getDataSourceErrorMessage(error: unknown): string {
  return error instanceof DataSourceReadError ? error.message : NO_DATA_MESSAGE;
}

/** Parses a response. Throws if it doesn't have the expected format. */
export type ParseBody<T> = (body: Buffer) => T | Promise<T>;

export function createJsonBodyParser<T>(parseJson: (answer: unknown) => T): ParseBody<T> {
  return (body) => parseJson(JSON.parse(body.toString()));
}

/** Returns the value. Throws if it is null or undefined, because a dataset is useless without it. */
export function requireValue<T>(value: T | null | undefined): T {
  if (value == null) throw new DataSourceReadError(NO_DATA_MESSAGE);
  return value;
}

export function requireNonEmptyRows<T>(rows: T[]): T[] {
  requireValue(rows[0]);
  return rows;
}

export class UncachedDataSourceReader {
  private readonly lastReadTimes = new Map<string, number>();

  constructor(private readonly source: DataSourceFetcher) {}

  async fetchNow<T>(url: string, parse: ParseBody<T>): Promise<T> {
    const { status, body } = await this.source({ method: 'GET', url, headers: { accept: '*/*' } }).catch(() => {
      throw new DataSourceReadError(NO_RESPONSE_MESSAGE);
    });
    if (status !== 200) throw new DataSourceReadError(`HTTP ${status}`);
    return parse(body);
  }

  /**
   * Loads a long history at most once a day. Returns undefined if the history was already loaded within the last day. A
   * failure also returns undefined instead of throwing, because the dataset is usable without the history.
   */
  async fetchOncePerDay<T>(url: string, parse: ParseBody<T>): Promise<T | undefined> {
    if (!isOlderThan(this.lastReadTimes.get(url), DAY)) return undefined;
    try {
      const found = await this.fetchNow(url, parse);
      this.lastReadTimes.set(url, Date.now());
      return found;
    } catch {
      return undefined;
    }
  }

  /**
   * Lets `fetchOncePerDay` load everything again. Call this after a failed update, because the data that was loaded
   * before the failure isn't stored.
   */
  clearReadTimes(): void {
    this.lastReadTimes.clear();
  }
}
