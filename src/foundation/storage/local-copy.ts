/**
 * The open diary's copy in the browser's small storage, for as long as it fits there. That storage takes a text at once,
 * also from a page that is closing, but brings it to the disk up to half an hour later. So each copy has the number
 * of its write, and counts only when the database is behind it or its own text is damaged.
 */
import { deleteFromLocalStorage, DIARY_KEY, readLocalStorage, writeLocalStorage } from './keys';

const NUMBER_KEY = 'qz-written';
/** In letters: more fits into no browser's small storage, and each refusal holds the page. */
export const MAX_LOCAL_COPY_LENGTH = 5 * 1024 * 1024;

/** 0 as long as this browser's diary has never been in the database. */
export function getLocalCopyWriteNumber(): number {
  return Number(readLocalStorage(NUMBER_KEY)) || 0;
}

export function saveLocalCopy(text: string | null, number: number): void {
  if (text === null || text.length > MAX_LOCAL_COPY_LENGTH || !writeLocalStorage(DIARY_KEY, text))
    deleteFromLocalStorage(DIARY_KEY);
  // Always as long, so that a full storage takes it too.
  writeLocalStorage(NUMBER_KEY, number.toFixed(6).padStart(16, '0'));
}

export function isJsonObject(text: unknown): text is string {
  try {
    return typeof text === 'string' && text.startsWith('{') && Boolean(JSON.parse(text));
  } catch {
    return false;
  }
}

/** The copy, when it is better than the text that the database holds after the write of this number. */
export function recoverLocalCopy(text: string | undefined, number: number): string | null {
  const copy = getLocalCopyWriteNumber() < number ? null : readLocalStorage(DIARY_KEY);
  return copy !== text && isJsonObject(copy) && (getLocalCopyWriteNumber() > number || !isJsonObject(text))
    ? copy
    : null;
}
