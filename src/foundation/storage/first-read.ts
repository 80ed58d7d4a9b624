/**
 * The open diary's file at a start inside a host. A host answers alike for a file that isn't there and for one that it
 * couldn't read just now; the records that stand beside every diary tell the two apart.
 */
import { pause } from '../time/waiting';
import { isRecord } from '../untrusted';
import { parsed, readText } from './device';
import { DIARY, MARKET, PORTFOLIOS } from './keys';
import { diary, type Doc, FIRST, idOf } from './ports';
import { readList } from './portfolio-list';

interface MainFile {
  /** Null when there is none, or when it couldn't be read. */
  text: string | null;
  /** Null when the text holds no diary. */
  doc: Doc | null;
}

const BESIDE = [MARKET, PORTFOLIOS];
/** A new device waits for no file longer than its first frame does for its fonts. */
const AT_FIRST = { tries: 4, everyMs: 100 } as const;
const LATER_MS = 1000;
/** What is no diary after so many reads is a damaged one. */
const MOST_OF_DAMAGED = 8;

let first: MainFile | null = null;

function read(): MainFile {
  const text = readText(DIARY);
  const doc = parsed<Doc>(text);
  return { text, doc: isRecord(doc) ? doc : null };
}

/** Only the first portfolio may have no list: without it the others would be forgotten. */
function lacksList({ doc }: MainFile): boolean {
  return doc !== null && idOf(doc) !== FIRST && readList() === null;
}

/** Completes when the file was read, or when there surely is no whole one; as long as that is open, it looks again. */
export async function readMain(): Promise<void> {
  for (let tries = 1; !diary().get(); tries++) {
    first = read();
    const early = tries < AT_FIRST.tries;
    const lost = first.text === null ? BESIDE.some((name) => readText(name) !== null) : tries < MOST_OF_DAMAGED;
    if (first.doc ? !(early && lacksList(first)) : !(early || lost)) return;
    await pause(early ? AT_FIRST.everyMs : LATER_MS);
  }
}

/** As it was read at the start; once, as it changes afterwards. */
export function takeMain(): MainFile {
  const taken = first?.doc ? first : read();
  first = null;
  return taken;
}
