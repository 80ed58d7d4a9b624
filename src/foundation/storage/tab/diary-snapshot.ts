/**
 * A snapshot of the open diary as the disk and the other tabs know it. New changes are found by comparing the diary
 * with the snapshot. A long diary consists mostly of closed days. A closed day is never edited in place, so the
 * snapshot refers to the same records instead of copying them.
 */
import { isRecord, arrayOrEmpty, recordOrEmpty } from '../../type-guards';
import { applyPatch, createPatch, type DocumentPatch } from '../patch';
import { type DiaryPort, type DiaryDocument, getPortfolioId } from '../diary-port';

type JsonRecord = Record<string, unknown>;
type Entry = [key: string, patch: DocumentPatch | null];

const DAYS = 'days';

function cloneJson<Value>(value: Value): Value {
  if (Array.isArray(value)) return value.map(cloneJson) as Value;
  if (!isRecord(value)) return value;
  const copy: JsonRecord = { ...value };
  for (const key in copy) if (typeof copy[key] === 'object') copy[key] = cloneJson(copy[key]);
  return copy as Value;
}

function getEntries(patch: DocumentPatch | null): Entry[] {
  return patch && 'entries' in patch ? patch.entries : [];
}

export const removeDaysPatch = (patch: DocumentPatch): DocumentPatch => ({
  entries: getEntries(patch).filter(([key]) => key !== DAYS),
});

export const keepOnlyDaysPatch = (patch: DocumentPatch): DocumentPatch => ({
  entries: getEntries(patch).filter(([key]) => key === DAYS),
});

const getDaysPatch = (patch: DocumentPatch): DocumentPatch | null =>
  getEntries(patch).find(([key]) => key === DAYS)?.[1] ?? null;

const getDays = (doc: object): unknown => Reflect.get(doc, DAYS);

/** Maps each date to its day. Returns null if a day has no date or two days have the same one. */
function indexByDate(days: readonly unknown[]): Map<string, unknown> | null {
  const dates = new Map<string, unknown>();
  for (const day of days) {
    const { d } = recordOrEmpty(day);
    if (typeof d !== 'string' || dates.has(d)) return null;
    dates.set(d, day);
  }
  return dates;
}

/**
 * Returns the changes between two lists of days; null if there are none. A changed day is replaced as a whole, because
 * its prices and exchange rates belong together.
 */
function createDaysPatch(days: readonly unknown[], list: unknown): DocumentPatch | null {
  if (!Array.isArray(list)) return null;
  const [before, now] = [indexByDate(days), indexByDate(list)];
  if (!before || !now) return { to: list };
  const patch: DocumentPatch & { by: string } = { by: 'd', drop: [], add: [], inside: [] };
  for (const d of before.keys()) if (!now.has(d)) patch.drop.push(d);
  for (const [d, record] of now) {
    const known = before.get(d);
    if (known === undefined) patch.add.push({ record });
    else if (known !== record && createPatch(known, record)) patch.inside.push([d, { to: record }]);
  }
  return patch.drop.length + patch.add.length + patch.inside.length > 0 ? patch : null;
}

/**
 * Returns the list of days with a patch applied. Changed days are copied first, because the diary and its snapshot
 * share the records of days.
 */
function applyDaysPatch(days: readonly unknown[], patch: DocumentPatch | null): readonly unknown[] {
  if (patch && 'to' in patch) return arrayOrEmpty(patch.to).slice();
  if (!patch || !('by' in patch)) return days;
  const changed = new Set(patch.inside.map(([d]) => d));
  const own = days.map((day) => (changed.has(String(recordOrEmpty(day)[patch.by])) ? cloneJson(day) : day));
  return arrayOrEmpty(applyPatch(own, patch));
}

export class SavedDiarySnapshot {
  private readonly otherFields: JsonRecord;
  private days: readonly unknown[];
  readonly portfolioId: string;

  constructor(
    doc: DiaryDocument,
    private readonly diary: Pick<DiaryPort, 'ownerOf'>,
  ) {
    this.portfolioId = getPortfolioId(doc);
    this.otherFields = cloneJson(this.selectOtherFields(doc));
    this.days = arrayOrEmpty(getDays(doc)).slice();
  }

  /** The snapshot's diary without its days, for looking up which fields of the diary are lists. */
  get emptyDiary(): DiaryDocument {
    return { ...this.otherFields, [DAYS]: [] } as unknown as DiaryDocument;
  }

  /**
   * Returns the fields of the diary without the days and the market data. Days are compared separately, and each tab
   * updates the market data itself.
   */
  private selectOtherFields(doc: DiaryDocument): JsonRecord {
    const isKept = (field: string): boolean => field !== DAYS && this.diary.ownerOf(field) !== 'now';
    return Object.fromEntries(Object.entries(doc).filter(([field]) => isKept(field)));
  }

  /** The changes from the snapshot to this version of the diary; null if there are none. */
  createPatchTo(doc: DiaryDocument): DocumentPatch | null {
    const entries = getEntries(createPatch(this.otherFields, this.selectOtherFields(doc)));
    const days = createDaysPatch(this.days, getDays(doc));
    if (days) entries.push([DAYS, days]);
    return entries.length > 0 ? { entries } : null;
  }

  /** Must be called after the changes in `patch` were written, so that the snapshot equals `doc` again. */
  updateSnapshot(doc: DiaryDocument, patch: DocumentPatch | null): void {
    if (patch) applyPatch(this.otherFields, cloneJson(removeDaysPatch(patch)));
    this.days = arrayOrEmpty(getDays(doc)).slice();
  }

  /**
   * Applies another tab's change to the open diary and to the snapshot. Changes that this tab hasn't written yet are
   * kept. `later` are newer changes that were applied before this one arrived. The newer changes are applied again, so
   * that the older one can't undo them.
   */
  applyRemotePatch(doc: DiaryDocument, patch: DocumentPatch, later: readonly DocumentPatch[] = []): void {
    const before = later.length > 0 ? cloneJson(this.otherFields) : null;
    for (const one of [patch, ...later]) applyPatch(this.otherFields, cloneJson(removeDaysPatch(one)));
    const rest = before ? createPatch(before, this.otherFields) : removeDaysPatch(patch);
    if (rest) applyPatch(doc, cloneJson(rest));

    const known = [patch, ...later].reduce((days, one) => applyDaysPatch(days, getDaysPatch(one)), this.days);
    const days = before ? createDaysPatch(this.days, known) : getDaysPatch(patch);
    this.days = known;
    if (days) Reflect.set(doc, DAYS, applyDaysPatch(arrayOrEmpty(getDays(doc)), days));
  }
}
