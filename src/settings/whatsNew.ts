/** What changed in the app: told once at the first start of a new version, and whenever the person asks. */
import { state } from '../app/state';
import { QZ } from '../foundation/qz';
import { stringOrEmpty } from '../foundation/type-guards';
import { createDeviceRecord } from './device-record';
import { findUnseenNote } from './release-notes/choice';
import { latest, note, NOTES } from './release-notes/notes';
import { full, show } from './release-notes/sheets';
import { cmp } from './update/versions';

const record = createDeviceRecord('qz-whatsnew', ({ seen }) => ({ seen: stringOrEmpty(seen) }));

/** At the start; answers whether the notes opened. To a new user everything is new, so they get none. */
function maybe(newUser = false): boolean {
  const { version } = state;
  const { seen } = record.get();
  if (!/^\d+(?:\.\d+)+$/.test(version) || (!newUser && seen && cmp(seen, version) >= 0)) return false;
  record.change({ seen: version });
  const due = newUser ? null : findUnseenNote(NOTES, version, seen);
  if (due) show(due.v, seen);
  return due !== null;
}

export const whatsNew = { NOTES, maybe, show, full, latest, note };

QZ.whatsNew = whatsNew;
