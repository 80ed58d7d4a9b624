/**
 * A copy of the open diary in local storage, as long as it fits. Local storage accepts a text at once, even from a
 * closing page, but may write it to the disk up to half an hour later, so the copy can be outdated. Therefore the
 * number of the last write is stored with the copy. The copy is used only when the database has an older write or a
 * damaged text.
 */
import { deleteFromLocalStorage, DIARY_KEY, readLocalStorageWithoutFallback, writeLocalStorage } from './keys';

const WRITE_NUMBER_KEY = 'qz-written';
/**
 * The maximum length, in characters, of a diary that is copied to local storage. No browser's local storage holds more,
 * and each refused write blocks the page.
 */
export const MAX_LOCAL_COPY_LENGTH = 5 * 1024 * 1024;

/**
 * Returns the number of the latest write to the diary's database that is recorded in local storage. Returns 0 if none
 * is recorded, usually because the diary has never been written to this browser's database.
 */
export function readLatestWriteNumberFromLocalStorage(): number {
  return Number(readLocalStorageWithoutFallback(WRITE_NUMBER_KEY)) || 0;
}

export function saveOrDeleteLocalDiaryCopy(diaryText: string | null, writeNumber: number): void {
  if (diaryText === null || diaryText.length > MAX_LOCAL_COPY_LENGTH || !writeLocalStorage(DIARY_KEY, diaryText))
    deleteFromLocalStorage(DIARY_KEY);
  // The number always has the same length, so that it fits even when the storage is full.
  writeLocalStorage(WRITE_NUMBER_KEY, writeNumber.toFixed(6).padStart(16, '0'));
}

export function isJsonObjectText(text: unknown): text is string {
  try {
    return typeof text === 'string' && text.startsWith('{') && Boolean(JSON.parse(text));
  } catch {
    return false;
  }
}

/**
 * Returns the diary's copy from local storage if it was written later than the database's text. If both are from the
 * same write, the copy is returned only if the database's text is missing or damaged. Otherwise returns null.
 */
export function readLocalDiaryCopyIfNeeded(
  databaseText: string | undefined,
  databaseWriteNumber: number,
): string | null {
  const copy =
    readLatestWriteNumberFromLocalStorage() < databaseWriteNumber ? null : readLocalStorageWithoutFallback(DIARY_KEY);
  return copy !== databaseText &&
    isJsonObjectText(copy) &&
    (readLatestWriteNumberFromLocalStorage() > databaseWriteNumber || !isJsonObjectText(databaseText))
    ? copy
    : null;
}
