/**
 * Which of two copies grew out of the other. Each names the last upload of every device that is in it, by a mark
 * "device.moment": the moments of one device only grow.
 */
import { uid } from '../../foundation/helpers';
import { isRecord, stringOrEmpty } from '../../foundation/type-guards';

type Marks = readonly string[];

const MOST_DEVICES = 32;
/** The characters of a moment; what follows tells two devices apart that were copied from one. */
const MOMENT = Date.now().toString(36).length;

const deviceOf = (mark: string): string => mark.slice(0, mark.indexOf('.'));
const momentOf = (mark: string): string => mark.slice(mark.indexOf('.') + 1, mark.indexOf('.') + 1 + MOMENT);

/** Null of a copy that was made before there were marks. */
export function readVersionVector(copy: object): string[] | null {
  const marks = isRecord(copy) && copy['uploads'];
  return Array.isArray(marks) ? marks.map((mark) => stringOrEmpty(mark)) : null;
}

export function createUploadMark(device: string, earlier: Marks, now: number): string {
  const used = earlier.filter((mark) => deviceOf(mark) === device).map((mark) => parseInt(momentOf(mark), 36) + 1);
  return `${device}.${Math.max(now, ...used).toString(36)}${uid().slice(MOMENT)}`;
}

/** Whether all that was uploaded into `earlier` is in the copy. */
export function hasAllUploads(copy: Marks | null, earlier: Marks): boolean {
  if (!copy) return true;
  const moments = new Map(copy.map((mark) => [deviceOf(mark), momentOf(mark)]));
  // Of very many devices those that have been silent for longest aren't named any more.
  const unnamed = copy.length >= MOST_DEVICES ? '~' : '';
  return earlier.every((mark) => (moments.get(deviceOf(mark)) ?? unnamed) >= momentOf(mark));
}

/** Of something that was made of two copies. */
export function mergeVersionVectors(one: Marks, other: Marks): string[] {
  const latest = new Map<string, string>();
  for (const mark of [...one, ...other]) {
    const known = latest.get(deviceOf(mark));
    latest.delete(deviceOf(mark));
    latest.set(deviceOf(mark), known && momentOf(known) > momentOf(mark) ? known : mark);
  }
  return [...latest.values()].slice(-MOST_DEVICES);
}
