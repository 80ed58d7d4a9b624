/** The browser's small storage, and the keys under which records lie in it. */
import { isCacheRecord } from './caches';

/** The name of the open diary's text; every other record has a name of its own. */
export const DIARY_FILE = 'qz-diary';
/** What the market writes into the open diary all the time, newer than in its file. */
export const MARKET_FILE = `${DIARY_FILE}-market`;
/** The list of all portfolios. */
export const PORTFOLIO_LIST_FILE = 'portfolios';
/** How the names of changes begin that the diary's file doesn't hold yet. */
export const CHANGE_NOTE_PREFIX = 'qz-note-';
/** How the names of damaged files begin that were put aside. */
export const DAMAGED_FILE_PREFIX = `${DIARY_FILE}-unread-`;
export const DIARY_KEY = 'qz-diary-db';
const AUX_KEY = 'qz-aux-';

/** The open diary's key holds only a copy of what the database has. */
let diaryIsCopy = false;

export function markDiaryAsCopy(): void {
  diaryIsCopy = true;
}

export function isChangeNote(name: string): boolean {
  return name.startsWith(CHANGE_NOTE_PREFIX);
}

/** What is written often, between two writes of the files themselves. */
export function isFrequentlyWritten(name: string): boolean {
  return isChangeNote(name) || name === MARKET_FILE;
}

const PORTFOLIO = 'pf-';

/** The file of a portfolio that isn't open. */
export function getPortfolioFileName(pf: string): string {
  return PORTFOLIO + pf;
}

/** Whose such a file is. */
export function getPortfolioIdOfFile(name: string): string {
  return name.slice(PORTFOLIO.length);
}

/** The portfolios and their list: the person's data as much as the open diary. */
export function isPortfolioFile(name: string): boolean {
  return name === PORTFOLIO_LIST_FILE || name.startsWith(PORTFOLIO);
}

/** The files that change together. */
export function isDiaryFile(name: string): boolean {
  const single = name === DIARY_FILE || name === MARKET_FILE || name === 'qz-restoring';
  return single || isPortfolioFile(name) || isChangeNote(name) || name.startsWith(DAMAGED_FILE_PREFIX);
}

export function keyOf(name: string): string {
  if (isChangeNote(name)) return name;
  return name === DIARY_FILE ? DIARY_KEY : AUX_KEY + name;
}

/** Null for a key that holds no record. */
export function getRecordNameOfKey(key: string): string | null {
  if (key.startsWith(AUX_KEY)) return key.slice(AUX_KEY.length);
  if (key === DIARY_KEY) return DIARY_FILE;
  return isChangeNote(key) ? key : null;
}

export function listLocalStorageKeys(): string[] {
  try {
    return Object.keys(localStorage);
  } catch {
    return [];
  }
}

export function readLocalStorage(key: string): string | null {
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
    // Nothing could be stored there either.
  }
}

function taken(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}

/** Keys of which nothing is lost. Caches stand there when an older app or another way of storing left them. */
function makeRoom(): void {
  for (const key of listLocalStorageKeys())
    if (isCacheRecord(getRecordNameOfKey(key) ?? key)) deleteFromLocalStorage(key);
  if (diaryIsCopy) deleteFromLocalStorage(DIARY_KEY);
}

/** A refused text is tried once more after room was made. */
export function writeLocalStorage(key: string, text: string): boolean {
  if (taken(key, text)) return true;
  makeRoom();
  return taken(key, text);
}
