/** The browser's small storage, and the keys under which records lie in it. */
import { isRemakeable } from './caches';

/** The name of the open diary's text; every other record has a name of its own. */
export const DIARY = 'qz-diary';
/** What the market writes into the open diary all the time, newer than in its file. */
export const MARKET = `${DIARY}-market`;
/** The list of all portfolios. */
export const PORTFOLIOS = 'portfolios';
/** How the names of changes begin that the diary's file doesn't hold yet. */
export const NOTE = 'qz-note-';
/** How the names of damaged files begin that were put aside. */
export const UNREAD = `${DIARY}-unread-`;
export const DIARY_KEY = 'qz-diary-db';
const AUX_KEY = 'qz-aux-';

/** The open diary's key holds only a copy of what the database has. */
let diaryIsCopy = false;

export function markDiaryAsCopy(): void {
  diaryIsCopy = true;
}

export function isNote(name: string): boolean {
  return name.startsWith(NOTE);
}

/** What is written often, between two writes of the files themselves. */
export function isSmall(name: string): boolean {
  return isNote(name) || name === MARKET;
}

const PORTFOLIO = 'pf-';

/** The file of a portfolio that isn't open. */
export function fileOf(pf: string): string {
  return PORTFOLIO + pf;
}

/** Whose such a file is. */
export function ownerOf(name: string): string {
  return name.slice(PORTFOLIO.length);
}

/** The portfolios and their list: the person's data as much as the open diary. */
export function isPortfolios(name: string): boolean {
  return name === PORTFOLIOS || name.startsWith(PORTFOLIO);
}

/** The files that change together. */
export function isDiaryFile(name: string): boolean {
  const single = name === DIARY || name === MARKET || name === 'qz-restoring';
  return single || isPortfolios(name) || isNote(name) || name.startsWith(UNREAD);
}

export function keyOf(name: string): string {
  if (isNote(name)) return name;
  return name === DIARY ? DIARY_KEY : AUX_KEY + name;
}

/** Null for a key that holds no record. */
export function nameOf(key: string): string | null {
  if (key.startsWith(AUX_KEY)) return key.slice(AUX_KEY.length);
  if (key === DIARY_KEY) return DIARY;
  return isNote(key) ? key : null;
}

export function allKeys(): string[] {
  try {
    return Object.keys(localStorage);
  } catch {
    return [];
  }
}

export function readKey(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function deleteKey(key: string): void {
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
  for (const key of allKeys()) if (isRemakeable(nameOf(key) ?? key)) deleteKey(key);
  if (diaryIsCopy) deleteKey(DIARY_KEY);
}

/** A refused text is tried once more after room was made. */
export function writeKey(key: string, text: string): boolean {
  if (taken(key, text)) return true;
  makeRoom();
  return taken(key, text);
}
