/**
 * What the other tabs know of the open diary, and the disk from its file and the notes: every change is measured
 * by it. Closed days are most of a long diary and never changed in place, so of them it keeps the records themselves.
 */
import { isRecord, arrayOrEmpty, recordOrEmpty } from '../../type-guards';
import { applyPatch, createPatch, type Patch } from '../patch';
import { type DiaryPort, type DiaryDocument, idOf } from '../diary-port';

type Loose = Record<string, unknown>;
type Entry = [key: string, patch: Patch | null];

const DAYS = 'days';

function copied<Value>(value: Value): Value {
  if (Array.isArray(value)) return value.map(copied) as Value;
  if (!isRecord(value)) return value;
  const copy: Loose = { ...value };
  for (const key in copy) if (typeof copy[key] === 'object') copy[key] = copied(copy[key]);
  return copy as Value;
}

function entriesOf(patch: Patch | null): Entry[] {
  return patch && 'entries' in patch ? patch.entries : [];
}

const withoutDays = (patch: Patch): Patch => ({ entries: entriesOf(patch).filter(([key]) => key !== DAYS) });

const daysOf = (patch: Patch): Patch | null => entriesOf(patch).find(([key]) => key === DAYS)?.[1] ?? null;

const daysIn = (doc: object): unknown => Reflect.get(doc, DAYS);

/** Null when they can't be told apart by their dates. */
function byDate(days: readonly unknown[]): Map<string, unknown> | null {
  const dates = new Map<string, unknown>();
  for (const day of days) {
    const { d } = recordOrEmpty(day);
    if (typeof d !== 'string' || dates.has(d)) return null;
    dates.set(d, day);
  }
  return dates;
}

/** A changed day is told whole: its closes and rates belong together. */
function dayChanges(days: readonly unknown[], list: unknown): Patch | null {
  if (!Array.isArray(list)) return null;
  const [before, now] = [byDate(days), byDate(list)];
  if (!before || !now) return { to: list };
  const patch: Patch & { by: string } = { by: 'd', drop: [], add: [], inside: [] };
  for (const d of before.keys()) if (!now.has(d)) patch.drop.push(d);
  for (const [d, record] of now) {
    const known = before.get(d);
    if (known === undefined) patch.add.push({ record });
    else if (known !== record && createPatch(known, record)) patch.inside.push([d, { to: record }]);
  }
  return patch.drop.length + patch.add.length + patch.inside.length > 0 ? patch : null;
}

/** Takes on a patch of the days. What it says of the inside of one makes a new record. */
function withDays(days: readonly unknown[], patch: Patch | null): readonly unknown[] {
  if (patch && 'to' in patch) return arrayOrEmpty(patch.to).slice();
  if (!patch || !('by' in patch)) return days;
  const changed = new Set(patch.inside.map(([d]) => d));
  const own = days.map((day) => (changed.has(String(recordOrEmpty(day)[patch.by])) ? copied(day) : day));
  return arrayOrEmpty(applyPatch(own, patch));
}

export class SharedSnapshot {
  private readonly rest: Loose;
  private days: readonly unknown[];
  /** Whose it is. */
  readonly pf: string;

  constructor(
    doc: DiaryDocument,
    private readonly diary: Pick<DiaryPort, 'ownerOf'>,
  ) {
    this.pf = idOf(doc);
    this.rest = copied(this.restOf(doc));
    this.days = arrayOrEmpty(daysIn(doc)).slice();
  }

  /** Its lists and records, as they are known. */
  get form(): DiaryDocument {
    return { ...this.rest, [DAYS]: [] } as unknown as DiaryDocument;
  }

  /** What the market and the clock write every tab keeps by itself. */
  private restOf(doc: DiaryDocument): Loose {
    const isKept = (field: string): boolean => field !== DAYS && this.diary.ownerOf(field) !== 'now';
    return Object.fromEntries(Object.entries(doc).filter(([field]) => isKept(field)));
  }

  /** What is different in this version of the diary; null when nothing is. */
  createPatchTo(doc: DiaryDocument): Patch | null {
    const entries = entriesOf(createPatch(this.rest, this.restOf(doc)));
    const days = dayChanges(this.days, daysIn(doc));
    if (days) entries.push([DAYS, days]);
    return entries.length > 0 ? { entries } : null;
  }

  /** These changes of the diary, which were found in it just now, are known from now on. */
  updateSnapshot(doc: DiaryDocument, patch: Patch | null): void {
    if (patch) applyPatch(this.rest, copied(withoutDays(patch)));
    this.days = arrayOrEmpty(daysIn(doc)).slice();
  }

  /**
   * Makes a change of another tab's in the open diary. What is changed there and wasn't told yet stays to be told. `later`:
   * changes that are made already and hold over this one.
   */
  applyRemotePatch(doc: DiaryDocument, patch: Patch, later: readonly Patch[] = []): void {
    const before = later.length > 0 ? copied(this.rest) : null;
    for (const one of [patch, ...later]) applyPatch(this.rest, copied(withoutDays(one)));
    const rest = before ? createPatch(before, this.rest) : withoutDays(patch);
    if (rest) applyPatch(doc, copied(rest));

    const known = [patch, ...later].reduce((days, one) => withDays(days, daysOf(one)), this.days);
    const days = before ? dayChanges(this.days, known) : daysOf(patch);
    this.days = known;
    if (days) Reflect.set(doc, DAYS, withDays(arrayOrEmpty(daysIn(doc)), days));
  }
}
