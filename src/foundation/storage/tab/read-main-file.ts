/** Reads the main file at the start. A native host may fail to read it at first, so the file is then read again. */
import { sleep } from '../../time/waiting';
import { isRecord } from '../../type-guards';
import { DIARY_FILE } from '../keys';
import { parseJson } from '../parse-json';
import { type DiaryDocument, DEFAULT_PORTFOLIO_ID, getPortfolioId } from '../diary-port';
import { hasRecordsThatImplyDiary, testNativeHostStorage } from './host-reading';
import type { DiaryFilesPort, NativeHostPort } from './ports';

export interface MainFileContent {
  /** The text of the main file; null if the file is missing or unreadable. */
  text: string | null;
  /** The diary in the main file. Null if the file is missing or its text isn't a diary. */
  doc: DiaryDocument | null;
}

/**
 * The first attempts to read the main file follow each other quickly, because a new device has no such file and its
 * user shouldn't wait long.
 */
const FIRST_ATTEMPTS = { tries: 4, everyMs: 100 } as const;
const RETRY_MS = 1000;
/** After this many attempts, a text that isn't a diary counts as damaged. */
const MAX_ATTEMPTS_IF_DAMAGED = 8;

export function readDiaryMainFile(files: Pick<DiaryFilesPort, 'read'>): MainFileContent {
  const text = files.read(DIARY_FILE);
  const doc = parseJson<DiaryDocument>(text);
  return { text, doc: isRecord(doc) ? doc : null };
}

/**
 * Reads a native host's main file, and repeats this until the file is readable, or certainly missing or damaged.
 * Returns null if a diary was opened in the meantime. `hasPortfolioList` tells whether the list of portfolios could be
 * read. If the list should exist but can't be read, a few more attempts are made.
 */
export async function readDiaryMainFileWithRetry(
  host: NativeHostPort,
  hasPortfolioList: () => boolean,
  hasDiaryOpenedMeanwhile: () => boolean,
): Promise<MainFileContent | null> {
  for (let attempt = 1; !hasDiaryOpenedMeanwhile(); attempt++) {
    const isFirstAttempt = attempt < FIRST_ATTEMPTS.tries;
    // The host is tested before the file is read, because reading may start to work at any moment. A file that was
    // missing before a successful test could otherwise be taken for deleted.
    const fails = !isFirstAttempt && testNativeHostStorage(host) === 'fails';
    const read = readDiaryMainFile(host);
    const lacksList = read.doc !== null && getPortfolioId(read.doc) !== DEFAULT_PORTFOLIO_ID && !hasPortfolioList();
    const lost = read.text === null ? fails || hasRecordsThatImplyDiary(host) : attempt < MAX_ATTEMPTS_IF_DAMAGED;
    if (read.doc ? !(isFirstAttempt && lacksList) : !(isFirstAttempt || lost)) return read;
    await sleep(isFirstAttempt ? FIRST_ATTEMPTS.everyMs : RETRY_MS);
  }
  return null;
}
