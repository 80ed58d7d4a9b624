/**
 * The open diary's copy in the browser's small storage, for as long as it fits there. That storage takes a text at once,
 * also from a page that is closing, but brings it to the disk up to half an hour later. So each copy has the number
 * of its write, and counts only when the database is behind it or its own text is damaged.
 */
import { deleteKey, DIARY_KEY, readKey, writeKey } from './keys';

const NUMBER_KEY = 'qz-written';
/** In letters: more fits into no browser's small storage, and each refusal holds the page. */
export const MOST = 5 * 1024 * 1024;

/** 0 as long as this browser's diary has never been in the database. */
export function copyNumber(): number {
  return Number(readKey(NUMBER_KEY)) || 0;
}

export function keepCopy(text: string | null, number: number): void {
  if (text === null || text.length > MOST || !writeKey(DIARY_KEY, text)) deleteKey(DIARY_KEY);
  // Always as long, so that a full storage takes it too.
  writeKey(NUMBER_KEY, number.toFixed(6).padStart(16, '0'));
}

export function isJsonObject(text: unknown): text is string {
  try {
    return typeof text === 'string' && text.startsWith('{') && Boolean(JSON.parse(text));
  } catch {
    return false;
  }
}

/** The copy, when it is better than the text that the database holds after the write of this number. */
export function betterCopy(text: string | undefined, number: number): string | null {
  const copy = copyNumber() < number ? null : readKey(DIARY_KEY);
  return copy !== text && isJsonObject(copy) && (copyNumber() > number || !isJsonObject(text)) ? copy : null;
}
