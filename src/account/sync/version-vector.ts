/**
 * Tells which of two copies of the diary includes the other. Each copy lists the devices whose data it includes, with
 * the last included upload of each device as a mark "device.moment". The moments of one device only increase.
 */
import { createUniqueId } from '../../foundation/helpers';
import { isRecord, stringOrEmpty } from '../../foundation/type-guards';

type VersionVector = readonly string[];

const MOST_DEVICES = 32;
/**
 * The number of characters of the time stamp in an upload mark. Random characters follow the time stamp. They
 * distinguish two devices with the same id, which exist if one was set up with a copy of the other's data.
 */
const MOMENT_LENGTH = Date.now().toString(36).length;

const getDevice = (mark: string): string => mark.slice(0, mark.indexOf('.'));
const getMoment = (mark: string): string => mark.slice(mark.indexOf('.') + 1, mark.indexOf('.') + 1 + MOMENT_LENGTH);

/**
 * Returns the upload marks of a copy. Returns null if the copy was made by an older version of the app, which didn't
 * add marks.
 */
export function readVersionVector(backup: object): string[] | null {
  const marks = isRecord(backup) && backup['uploads'];
  return Array.isArray(marks) ? marks.map((mark) => stringOrEmpty(mark)) : null;
}

/**
 * Creates the mark of this device's next upload. The mark's time stamp is later than those of the device's earlier
 * marks, even if the clock was set back.
 */
export function createVersionVectorEntry(deviceId: string, earlierMarks: VersionVector, now: number): string {
  const usedMoments = earlierMarks
    .filter((mark) => getDevice(mark) === deviceId)
    .map((mark) => parseInt(getMoment(mark), 36) + 1);
  return `${deviceId}.${Math.max(now, ...usedMoments).toString(36)}${createUniqueId().slice(MOMENT_LENGTH)}`;
}

/**
 * Whether the copy includes all uploads in `earlierMarks`. Also true if an older version of the app made the copy,
 * because it then has no marks.
 */
export function hasAllUploads(copyMarks: VersionVector | null, earlierMarks: VersionVector): boolean {
  if (!copyMarks) return true;
  const moments = new Map(copyMarks.map((mark) => [getDevice(mark), getMoment(mark)]));
  // The list holds at most `MOST_DEVICES` devices and drops those with the oldest uploads. If the list has reached this
  // limit, a missing device may have been dropped, so its uploads count as included.
  const momentIfMissing = copyMarks.length >= MOST_DEVICES ? '~' : '';
  return earlierMarks.every((mark) => (moments.get(getDevice(mark)) ?? momentIfMissing) >= getMoment(mark));
}

/**
 * Merges the upload marks of two copies of the diary. Keeps the latest mark of each device, for at most `MOST_DEVICES`
 * devices.
 */
export function mergeVersionVectors(one: VersionVector, other: VersionVector): string[] {
  const latest = new Map<string, string>();
  for (const mark of [...one, ...other]) {
    const known = latest.get(getDevice(mark));
    latest.delete(getDevice(mark));
    latest.set(getDevice(mark), known && getMoment(known) > getMoment(mark) ? known : mark);
  }
  return [...latest.values()].slice(-MOST_DEVICES);
}
