/** The names of stored records, their keys in local storage, and safe access to local storage. */
import { isCacheRecord } from './caches';

/** The record of the open portfolio's diary, called the main file. */
export const DIARY_FILE = 'qz-diary';
/** The record with the open diary's market data. This small record is written more often than the main file. */
export const MARKET_FILE = `${DIARY_FILE}-market`;
export const PORTFOLIO_LIST_FILE = 'portfolios';
/** The prefix of change notes: changes that aren't in the diary's file yet. */
export const CHANGE_NOTE_PREFIX = 'qz-note-';
/** The prefix of backups of damaged files. */
export const DAMAGED_FILE_PREFIX = `${DIARY_FILE}-unread-`;
export const DIARY_KEY = 'qz-diary-db';
const AUX_KEY_PREFIX = 'qz-aux-';

/** Whether the diary in local storage is only a copy, because the database has the original. */
let isDiaryKeyCopy = false;

/**
 * Allows `writeLocalStorage` to delete the diary from local storage when space is short. Must be called only after the
 * database contains the diary.
 */
export function allowDeletingDiaryFromLocalStorage(): void {
  isDiaryKeyCopy = true;
}

export function isDiaryChangeNote(recordName: string): boolean {
  return recordName.startsWith(CHANGE_NOTE_PREFIX);
}

/**
 * Whether a record is written more often than the diary's main file. This is true for market data and for change notes,
 * which contain changes that the portfolios' files don't contain yet.
 */
export function isFrequentlyWritten(recordName: string): boolean {
  return isDiaryChangeNote(recordName) || recordName === MARKET_FILE;
}

const PORTFOLIO_FILE_PREFIX = 'pf-';

/** The name of the file of a closed portfolio. The open portfolio is in the main file. */
export function getClosedPortfolioFileName(portfolioId: string): string {
  return PORTFOLIO_FILE_PREFIX + portfolioId;
}

export function getPortfolioIdOfFile(fileName: string): string {
  return fileName.slice(PORTFOLIO_FILE_PREFIX.length);
}

/**
 * Whether a record is the list of portfolios or the file of a closed portfolio. Both hold the user's data, as the main
 * file does.
 */
export function isClosedPortfolioOrListFile(recordName: string): boolean {
  return recordName === PORTFOLIO_LIST_FILE || recordName.startsWith(PORTFOLIO_FILE_PREFIX);
}

/**
 * Whether a record is part of the diary. Changes of several such records that are made in one go are written in one
 * transaction.
 */
export function isPartOfDiaryStorage(recordName: string): boolean {
  const single = recordName === DIARY_FILE || recordName === MARKET_FILE || recordName === 'qz-restoring';
  return (
    single ||
    isClosedPortfolioOrListFile(recordName) ||
    isDiaryChangeNote(recordName) ||
    recordName.startsWith(DAMAGED_FILE_PREFIX)
  );
}

export function getLocalStorageKey(recordName: string): string {
  if (isDiaryChangeNote(recordName)) return recordName;
  return recordName === DIARY_FILE ? DIARY_KEY : AUX_KEY_PREFIX + recordName;
}

/** Returns null for a key that doesn't belong to a record. */
export function getRecordNameOfStorageKey(key: string): string | null {
  if (key.startsWith(AUX_KEY_PREFIX)) return key.slice(AUX_KEY_PREFIX.length);
  if (key === DIARY_KEY) return DIARY_FILE;
  return isDiaryChangeNote(key) ? key : null;
}

export function listLocalStorageKeys(): string[] {
  try {
    return Object.keys(localStorage);
  } catch {
    return [];
  }
}

export function readLocalStorageWithoutFallback(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function deleteFromLocalStorage(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // If local storage can't be accessed, nothing was stored there either.
  }
}

function trySetItem(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}

/**
 * Frees space in local storage. Deletes cached data that an older version of the app has left there, and the copy of
 * the diary if the original is in the database.
 */
function deleteExpendableKeys(): void {
  for (const key of listLocalStorageKeys())
    if (isCacheRecord(getRecordNameOfStorageKey(key) ?? key)) deleteFromLocalStorage(key);
  if (isDiaryKeyCopy) deleteFromLocalStorage(DIARY_KEY);
}

/**
 * Stores a text and returns whether that worked. If local storage is full, first deletes cached data and the copy of
 * the diary.
 */
export function writeLocalStorage(key: string, text: string): boolean {
  if (trySetItem(key, text)) return true;
  deleteExpendableKeys();
  return trySetItem(key, text);
}
