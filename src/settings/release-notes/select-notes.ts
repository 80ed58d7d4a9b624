/**
 * Selects the release note that is shown after an update, and its lines for the user's language and device. The lines
 * of skipped versions follow.
 */
import { compareVersions } from '../update/versions';
import type { ReleaseNoteLine, NotesLanguage, ReleaseNote } from './notes';

const MAX_LINES = 12;

export interface ReleaseNotesReader {
  lang: NotesLanguage;
  /** Whether the app runs as the Windows program. */
  windows: boolean;
  wide: boolean;
}

function listShortLines({ short }: ReleaseNote, { lang, windows, wide }: ReleaseNotesReader): ReleaseNoteLine[] {
  const otherPlatform = windows ? 'android' : wide ? null : 'windows';
  return (short?.[lang] ?? []).filter(([, , only]) => only !== otherPlatform);
}

/**
 * Returns the lines of the release note, followed by those of the versions that the user has skipped since
 * `sinceVersion`, but at most 12 lines.
 */
export function collectReleaseNoteLines(
  notes: readonly ReleaseNote[],
  shownNote: ReleaseNote,
  sinceVersion: string,
  reader: ReleaseNotesReader,
): ReleaseNoteLine[] {
  const skipped = sinceVersion
    ? notes.filter(({ v }) => compareVersions(v, shownNote.v) < 0 && compareVersions(v, sinceVersion) > 0)
    : [];
  return [shownNote, ...skipped].flatMap((note) => listShortLines(note, reader)).slice(0, MAX_LINES);
}

/**
 * Returns the release note to show after an update from version `lastSeenVersion`, or null if the update has no new
 * note.
 */
export function findUnseenReleaseNote(
  notes: readonly ReleaseNote[],
  installedVersion: string,
  lastSeenVersion: string,
): ReleaseNote | null {
  const note = notes.find(({ v }) => compareVersions(v, installedVersion) <= 0);
  return note && (!lastSeenVersion || compareVersions(note.v, lastSeenVersion) > 0) ? note : null;
}
