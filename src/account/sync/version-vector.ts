/**
 * Tells which of two copies includes the other. Each copy lists the last upload of every device that it includes, as a
 * mark "device.moment". The moments of one device only increase.
 */
import { uid } from '../../foundation/helpers';
import { isRecord, stringOrEmpty } from '../../foundation/type-guards';

type Marks = readonly string[];

const MOST_DEVICES = 32;
/**
 * The number of characters of a moment. The characters behind it distinguish two devices of which one is a copy of the
 * other.
 */
const MOMENT = Date.now().toString(36).length;

const deviceOf = (mark: string): string => mark.slice(0, mark.indexOf('.'));
const momentOf = (mark: string): string => mark.slice(mark.indexOf('.') + 1, mark.indexOf('.') + 1 + MOMENT);

/** Returns null for a copy from versions without marks. */
export function readVersionVector(copy: object): string[] | null {
  const marks = isRecord(copy) && copy['uploads'];
  return Array.isArray(marks) ? marks.map((mark) => stringOrEmpty(mark)) : null;
}

/** Creates the mark of this device's next upload. */
export function createUploadMark(device: string, earlierMarks: Marks, now: number): string {
  const usedMoments = earlierMarks
    .filter((mark) => deviceOf(mark) === device)
    .map((mark) => parseInt(momentOf(mark), 36) + 1);
  return `${device}.${Math.max(now, ...usedMoments).toString(36)}${uid().slice(MOMENT)}`;
}

/** Whether the copy includes all uploads in `earlierMarks`. */
export function hasAllUploads(copy: Marks | null, earlierMarks: Marks): boolean {
  if (!copy) return true;
  const moments = new Map(copy.map((mark) => [deviceOf(mark), momentOf(mark)]));
  // With very many devices, those with the oldest uploads are left out of the list.
  const momentIfMissing = copy.length >= MOST_DEVICES ? '~' : '';
  return earlierMarks.every((mark) => (moments.get(deviceOf(mark)) ?? momentIfMissing) >= momentOf(mark));
}

/** Merges the marks of two copies into those of a copy that includes both. */
export function mergeVersionVectors(one: Marks, other: Marks): string[] {
  const latest = new Map<string, string>();
  for (const mark of [...one, ...other]) {
    const known = latest.get(deviceOf(mark));
    latest.delete(deviceOf(mark));
    latest.set(deviceOf(mark), known && momentOf(known) > momentOf(mark) ? known : mark);
  }
  return [...latest.values()].slice(-MOST_DEVICES);
}
