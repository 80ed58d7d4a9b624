/**
 * What the other tabs know of the open diary, and the disk from its file and the notes: every change is measured
 * by it. Closed days are most of a long diary and are written once, so of them it keeps only digests.
 */
import { isRecord, listOr, recordOr } from '../../untrusted';
import { DayDigests, digest } from './day-digests';
import { applied, changesBetween, type Patch } from '../patch';
import { type DiaryPort, type Doc, idOf } from '../ports';

type Loose = Record<string, unknown>;
type Entry = [key: string, patch: Patch | null];

const DAYS = 'days';
/** Of a day that must be told anew. */
const UNKNOWN = Number.NaN;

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

const dayOf = (record: unknown): string => String(recordOr(record)['d']);

/** Of a patch of the days: those that it brings whole, and all that it names. Null when it brings the whole list. */
function datesIn(patch: Patch | null): { whole: Set<string>; all: string[] } | null {
  if (patch === null || !('by' in patch) || patch.by !== 'd') return null;
  const { drop, add, inside } = patch;
  const replaced = inside.flatMap(([d, change]) => ('to' in change ? d : []));
  const whole = new Set([...add.map(({ record }) => dayOf(record)), ...replaced]);
  return { whole, all: [...drop, ...whole, ...inside.map(([d]) => d)] };
}

export class Known {
  private readonly rest: Loose;
  private digests: DayDigests;
  /** Those of the diary that was compared last. */
  private compared: DayDigests;
  /** Whose it is. */
  readonly pf: string;

  /**
   * `fresh`: it was read just now. Opening it leaves the closed days as they are, so they can wait a moment, or until
   * `knowDays`.
   */
  constructor(
    doc: Doc,
    private readonly diary: Pick<DiaryPort, 'ownerOf'>,
    fresh = false,
  ) {
    this.pf = idOf(doc);
    this.rest = copied(this.restOf(doc));
    this.digests = this.compared = new DayDigests(Reflect.get(doc, DAYS));
    if (fresh) void this.digests.prepare();
    else this.digests.all();
  }

  /** To be called before closed days are changed in place: those that wait would be known as they are afterwards. */
  knowDays(): void {
    this.digests.all();
  }

  /** Its lists and records, as they are known. */
  get form(): Doc {
    return { ...this.rest, [DAYS]: [] } as unknown as Doc;
  }

  /** What the market and the clock write every tab keeps by itself. */
  private restOf(doc: Doc): Loose {
    const isKept = (field: string): boolean => field !== DAYS && this.diary.ownerOf(field) !== 'now';
    return Object.fromEntries(Object.entries(doc).filter(([field]) => isKept(field)));
  }

  /** What is different in this version of the diary; null when nothing is. */
  changesIn(doc: Doc): Patch | null {
    const entries = entriesOf(changesBetween(this.rest, this.restOf(doc)));
    const days = this.dayChanges(Reflect.get(doc, DAYS));
    if (days) entries.push([DAYS, days]);
    return entries.length > 0 ? { entries } : null;
  }

  private dayChanges(list: unknown): Patch | null {
    const before = this.digests.all();
    this.compared = new DayDigests(list);
    const now = this.compared.all();
    if (!Array.isArray(list)) return null;
    if (!before || !now) return { to: list };
    const patch: Patch & { by: string } = { by: 'd', drop: [], add: [], inside: [] };
    for (const d of before.keys()) if (!now.has(d)) patch.drop.push(d);
    for (const record of list) {
      const d = dayOf(record);
      const known = before.get(d);
      if (known === undefined) patch.add.push({ record });
      else if (known !== now.get(d)) patch.inside.push([d, { to: record }]);
    }
    return patch.drop.length + patch.add.length + patch.inside.length > 0 ? patch : null;
  }

  /** The changes that were found last are known from now on. */
  learn(patch: Patch): void {
    const entries = entriesOf(patch);
    const rest = entries.filter(([key]) => key !== DAYS);
    applied(this.rest, copied({ entries: rest }));
    if (rest.length < entries.length) this.digests = this.compared;
  }

  /**
   * Makes a change of another tab's in the open diary. What is changed there and wasn't told yet stays to be told. `later`:
   * changes that are made already and hold over this one.
   */
  takeOn(doc: Doc, patch: Patch, later: readonly Patch[] = []): void {
    const before = later.length > 0 ? copied(this.rest) : null;
    for (const one of [patch, ...later]) applied(this.rest, copied(withoutDays(one)));
    const rest = before ? changesBetween(before, this.rest) : withoutDays(patch);
    if (rest) applied(doc, copied(rest));
    for (const [, days] of entriesOf(patch).filter(([key]) => key === DAYS)) this.takeOnDays(doc, days);
  }

  private takeOnDays(doc: Doc, patch: Patch | null): void {
    const digestOf = (d: string): number | undefined => {
      const record = listOr(Reflect.get(doc, DAYS)).findLast((one) => dayOf(one) === d);
      return record === undefined ? undefined : digest(record);
    };
    const dates = datesIn(patch);
    const known = this.digests.all();
    const untold = new Set(dates?.all.filter((d) => !dates.whole.has(d) && digestOf(d) !== known?.get(d)));
    applied(doc, copied({ entries: [[DAYS, patch]] }));
    if (!dates || !known) {
      this.digests = new DayDigests(Reflect.get(doc, DAYS));
      this.digests.all();
      return;
    }
    for (const d of dates.all) {
      const now = digestOf(d);
      if (now === undefined) known.delete(d);
      else known.set(d, untold.has(d) ? UNKNOWN : now);
    }
  }
}
