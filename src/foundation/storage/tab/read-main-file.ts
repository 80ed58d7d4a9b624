/** The open diary's file at a start inside a host, which may fail to read it at first. */
import { pause } from '../../time/waiting';
import { isRecord } from '../../type-guards';
import { DIARY_FILE } from '../keys';
import { parseJson } from '../parse-json';
import { type DiaryDocument, DEFAULT_PORTFOLIO_ID, idOf } from '../diary-port';
import { hasRecordsBesideDiary, testHostReading } from './host-reading';
import type { FilesPort, HostPort } from './ports';

export interface MainFileContent {
  /** Null when there is none, or when it couldn't be read. */
  text: string | null;
  /** Null when the text holds no diary. */
  doc: DiaryDocument | null;
}

/** A new device waits for no file longer than its first frame does for its fonts. */
const AT_FIRST = { tries: 4, everyMs: 100 } as const;
const LATER_MS = 1000;
/** What is no diary after so many reads is a damaged one. */
const MOST_OF_DAMAGED = 8;

export function readMainFile(files: Pick<FilesPort, 'read'>): MainFileContent {
  const text = files.read(DIARY_FILE);
  const doc = parseJson<DiaryDocument>(text);
  return { text, doc: isRecord(doc) ? doc : null };
}

/**
 * Completes when the file was read, or when there surely is no whole one; as long as that is open, it looks again.
 * `hasList`: only the first portfolio may have none, for without it the others would be forgotten.
 */
export async function readMainFileWithRetry(
  host: HostPort,
  hasList: () => boolean,
  isOpen: () => boolean,
): Promise<MainFileContent | null> {
  for (let tries = 1; !isOpen(); tries++) {
    const early = tries < AT_FIRST.tries;
    // First, for reading may begin to work at any moment.
    const fails = !early && testHostReading(host) === 'fails';
    const read = readMainFile(host);
    const lacksList = read.doc !== null && idOf(read.doc) !== DEFAULT_PORTFOLIO_ID && !hasList();
    const lost = read.text === null ? fails || hasRecordsBesideDiary(host) : tries < MOST_OF_DAMAGED;
    if (read.doc ? !(early && lacksList) : !(early || lost)) return read;
    await pause(early ? AT_FIRST.everyMs : LATER_MS);
  }
  return null;
}
