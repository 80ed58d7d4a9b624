/** The open diary's file at a start inside a host, which may fail to read it at first. */
import { pause } from '../../time/waiting';
import { isRecord } from '../../untrusted';
import { DIARY } from '../keys';
import { parseJson } from '../parse-json';
import { type Doc, FIRST_PORTFOLIO, idOf } from '../ports';
import { isBesideDiary, tryReading } from './host-reading';
import type { FilesPort, HostPort } from './ports';

export interface Read {
  /** Null when there is none, or when it couldn't be read. */
  text: string | null;
  /** Null when the text holds no diary. */
  doc: Doc | null;
}

/** A new device waits for no file longer than its first frame does for its fonts. */
const AT_FIRST = { tries: 4, everyMs: 100 } as const;
const LATER_MS = 1000;
/** What is no diary after so many reads is a damaged one. */
const MOST_OF_DAMAGED = 8;

export function readMain(files: Pick<FilesPort, 'read'>): Read {
  const text = files.read(DIARY);
  const doc = parseJson<Doc>(text);
  return { text, doc: isRecord(doc) ? doc : null };
}

/**
 * Completes when the file was read, or when there surely is no whole one; as long as that is open, it looks again.
 * `hasList`: only the first portfolio may have none, for without it the others would be forgotten.
 */
export async function firstRead(host: HostPort, hasList: () => boolean, isOpen: () => boolean): Promise<Read | null> {
  for (let tries = 1; !isOpen(); tries++) {
    const early = tries < AT_FIRST.tries;
    // First, for reading may begin to work at any moment.
    const fails = !early && tryReading(host) === 'fails';
    const read = readMain(host);
    const lacksList = read.doc !== null && idOf(read.doc) !== FIRST_PORTFOLIO && !hasList();
    const lost = read.text === null ? fails || isBesideDiary(host) : tries < MOST_OF_DAMAGED;
    if (read.doc ? !(early && lacksList) : !(early || lost)) return read;
    await pause(early ? AT_FIRST.everyMs : LATER_MS);
  }
  return null;
}
