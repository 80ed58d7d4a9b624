/** Which note, and which of its lines, a person is shown. */
import { cmp } from '../update/versions';
import type { ReleaseNoteLine, NotesLanguage, ReleaseNote } from './notes';

const MOST_LINES = 12;

export interface ReleaseNotesAudience {
  lang: NotesLanguage;
  /** In the Windows program. */
  windows: boolean;
  wide: boolean;
}

function shortOf({ short }: ReleaseNote, { lang, windows, wide }: ReleaseNotesAudience): ReleaseNoteLine[] {
  const foreign = windows ? 'android' : wide ? null : 'windows';
  return (short?.[lang] ?? []).filter(([, , only]) => only !== foreign);
}

/** Its own lines, then those of the versions that were skipped on the way from `since`. */
export function collectNoteLines(
  notes: readonly ReleaseNote[],
  shown: ReleaseNote,
  since: string,
  reader: ReleaseNotesAudience,
): ReleaseNoteLine[] {
  const skipped = since ? notes.filter(({ v }) => cmp(v, shown.v) < 0 && cmp(v, since) > 0) : [];
  return [shown, ...skipped].flatMap((note) => shortOf(note, reader)).slice(0, MOST_LINES);
}

/** The note for a start of this version after `seen`; null when the update has none of its own. */
export function findUnseenNote(notes: readonly ReleaseNote[], version: string, seen: string): ReleaseNote | null {
  const note = notes.find(({ v }) => cmp(v, version) <= 0);
  return note && (!seen || cmp(note.v, seen) > 0) ? note : null;
}
