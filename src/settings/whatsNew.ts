/** Shows the release notes once after an update, and whenever the user asks for them. */
import { state } from '../app/state';
import { QZ } from '../foundation/qz';
import { stringOrEmpty } from '../foundation/type-guards';
import { createDeviceRecord } from './device-record';
import { findUnseenReleaseNote } from './release-notes/select-notes';
import { getLatestReleaseNote, findReleaseNote, RELEASE_NOTES } from './release-notes/notes';
import { openFullReleaseNotes, openShortReleaseNotes } from './release-notes/notes-sheets';
import { compareVersions } from './update/versions';

const seenVersionRecord = createDeviceRecord('qz-whatsnew', ({ seen }) => ({ seen: stringOrEmpty(seen) }));

/**
 * Shows the release notes at the first start after an update, and returns whether they were shown. New users don't see
 * them.
 */
function maybe(newUser = false): boolean {
  const { version } = state;
  const { seen } = seenVersionRecord.get();
  if (!/^\d+(?:\.\d+)+$/.test(version) || (!newUser && seen && compareVersions(seen, version) >= 0)) return false;
  seenVersionRecord.change({ seen: version });
  const due = newUser ? null : findUnseenReleaseNote(RELEASE_NOTES, version, seen);
  if (due) openShortReleaseNotes(due.v, seen);
  return due !== null;
}

export const whatsNew = {
  NOTES: RELEASE_NOTES,
  maybe,
  show: openShortReleaseNotes,
  full: openFullReleaseNotes,
  latest: getLatestReleaseNote,
  note: findReleaseNote,
};

QZ.whatsNew = whatsNew;
