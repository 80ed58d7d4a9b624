/** Restores the portfolios of a backup, either all of them or none. */
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { emit } from '../../foundation/bus';
import { getDeviceSettings } from '../../foundation/device-settings';
import { DiaryNotSavedError } from '../../foundation/storage/diary-not-saved-error';
import { store } from '../../foundation/store';
import { getToday } from '../../foundation/time/days';
import { runSynchronously, type SliceableWork } from '../../foundation/time/time-slicing';
import { isDiaryEmpty } from '../document/document';
import { getOpenDiary, setOpenDiary } from '../opening/open-diary';
import { type DiaryBackup, type IncomingPortfolio, readBackup } from '../registry/read-backup';
import {
  deletePortfolioFile,
  readClosedPortfolioText,
  serializeClosedPortfolio,
  writeClosedPortfolioText,
} from '../registry/portfolio-files';
import {
  countPortfolios,
  getCurrentPortfolioId,
  DEFAULT_PORTFOLIO_NAME,
  getPortfolioSource,
  listPortfolios,
  type PortfolioEntry,
  type PortfolioRegistry,
  getPortfolioRegistry,
  setCachedRegistry,
  deleteFilesOfDeletedPortfolios,
  writeRegistry,
} from '../registry/portfolio-registry';
import { copyAppWideData } from '../registry/data-ownership';
import { carryOverExchangeRates } from '../rates/exchanger-history';
import { openAndSavePortfolioOrRevert } from './switch-portfolio';
import { omitMemberDataIfCombined } from '../registry/combined-portfolio-file';
import { isCombinedPortfolio } from '../registry/portfolio-kind';
import { buildPortfolioIfCombined } from '../combined/build-portfolio';
import type { Diary, EpochMilliseconds } from '../types';

export interface RestoreOptions {
  /** Whether the backup replaces all portfolios, so that those which it lacks are deleted. Otherwise they stay. */
  replace?: boolean;
  /**
   * Keeps the open portfolio open. This works only if `replace` is set and the backup contains this portfolio.
   * Otherwise the backup's first portfolio is opened.
   */
  preserveCurrent?: boolean;
  /**
   * Adds data that the opened diary lacks, such as settings that are missing in older backups. Called before the diary
   * is written, because the storage may have no space for this data later.
   */
  complete?(): void;
}

/** A backup that was read, with the texts of the files that will be written. */
export interface PreparedRestore {
  incoming: readonly [IncomingPortfolio, ...IncomingPortfolio[]];
  unusable: readonly string[];
  /** The portfolio that will be opened. It is written into the main file and needs no file of its own. */
  opening: IncomingPortfolio;
}

interface RestorePlan {
  /**
   * When the main file was last written before the restore. An interrupted restore continues only if the main file
   * hasn't been written since.
   */
  over: EpochMilliseconds | null;
  registry: PortfolioRegistry;
  /** The id of the portfolio that will be opened. */
  chosen: string;
  docs: IncomingPortfolio[];
}

/**
 * The name of the record with the restore plan. In the native host this record exists while a restore runs, so that the
 * next start can complete an interrupted one. A browser doesn't need it.
 */
const RESTORE_PLAN_FILE = 'qz-restoring';

export function deleteRestorePlan(): void {
  store.clearAux(RESTORE_PLAN_FILE);
}

function listEntriesAfterReplace(
  incoming: readonly IncomingPortfolio[],
  unusable: readonly string[],
): PortfolioEntry[] {
  const entries = incoming.map(({ id, name, db }): PortfolioEntry => ({
    id,
    name: db.settings.portfolioName || name || T('Портфель'),
    created: db.createdAt || Date.now(),
    ...getPortfolioSource(db),
  }));
  // The backup lists these portfolios, so they weren't deleted. Only their data in the backup is damaged.
  const damaged = unusable.filter((id) => !entries.some((one) => one.id === id));
  return [...entries, ...listPortfolios().filter(({ id }) => damaged.includes(id))];
}

/**
 * Returns the entries in the order of this device's list, with the portfolios' values from it. New portfolios come
 * last.
 */
function keepOrderAndValues(entries: readonly PortfolioEntry[]): PortfolioEntry[] {
  const known = listPortfolios().flatMap(({ id, usd, d }) => {
    const entry = entries.find((one) => one.id === id);
    return entry ? { ...entry, ...(usd !== undefined && d !== undefined && { usd, d }) } : [];
  });
  return [...known, ...entries.filter(({ id }) => !known.some((one) => one.id === id))];
}

/** Whether this device has only an empty diary, and no linked account is about to fill it. */
function isNewDevice(): boolean {
  const open = getOpenDiary();
  return countPortfolios() === 1 && open !== null && isDiaryEmpty(open) && !open.api;
}

function listEntriesAfterMerge([opened, ...rest]: readonly [
  IncomingPortfolio,
  ...IncomingPortfolio[],
]): PortfolioEntry[] {
  // The empty diary of a new device isn't worth a portfolio of its own.
  const isReplaced = isNewDevice();
  const entries = listPortfolios()
    .filter(({ id }) => !isReplaced || [opened, ...rest].some((one) => one.id === id))
    .map((one) => ({ ...one }));
  for (const { id, name, db } of [...rest, opened]) {
    const nameless = db === opened.db ? DEFAULT_PORTFOLIO_NAME : T('Портфель');
    const shown = { name: name || db.settings.portfolioName || nameless, ...getPortfolioSource(db) };
    const place = entries.findIndex((one) => one.id === id);
    // The other fields of the previous entry, such as its value, don't apply to the restored portfolio.
    const entry = { id, created: entries[place]?.created ?? Date.now(), ...shown };
    entries.splice(place < 0 ? entries.length : place, 1, entry);
  }
  return entries;
}

/** Reads a backup without changing anything. It works in slices, because a backup of many portfolios takes seconds. */
export function* prepareRestore(
  backup: DiaryBackup,
  { replace, preserveCurrent }: RestoreOptions = {},
): SliceableWork<PreparedRestore> {
  const { incoming, unusable } = yield* readBackup(backup);
  const [opened] = incoming;
  if (replace) for (const { db } of incoming) if (db !== opened.db) copyAppWideData(opened.db, db);
  const opening = (replace && preserveCurrent && incoming.find(({ id }) => id === getCurrentPortfolioId())) || opened;
  for (const one of incoming) {
    if (one !== opening) one.text = serializeClosedPortfolio(one.id, one.db);
    yield;
  }
  return { incoming, unusable, opening };
}

function createRestorePlan(
  { incoming, unusable, opening }: PreparedRestore,
  { replace = false, preserveCurrent = false }: RestoreOptions,
  open: Diary,
): RestorePlan {
  // A backup doesn't contain what belongs to this device alone, so it is copied from the open diary.
  opening.db.settings.server = isNewDevice() ? open.settings.server : getDeviceSettings(open);
  carryOverExchangeRates(open.settings, opening.db.settings, getToday(), !replace);
  // The live prices that this device received are kept, because they still have to be applied to closed days.
  if (preserveCurrent && opening.id === getCurrentPortfolioId()) opening.db.live = open.live;

  const listed = replace ? listEntriesAfterReplace(incoming, unusable) : listEntriesAfterMerge(incoming);
  const entries = preserveCurrent ? keepOrderAndValues(listed) : listed;
  const stays = (id: string): boolean => entries.some((one) => one.id === id);
  const docs = [...incoming];
  if (stays(getCurrentPortfolioId()) && !docs.some(({ id }) => id === getCurrentPortfolioId()))
    docs.push({ id: getCurrentPortfolioId(), db: omitMemberDataIfCombined(open) });
  return {
    over: store.savedAt(),
    chosen: opening.id,
    docs,
    registry: {
      v: 1,
      current: opening.id,
      list: entries,
      gone: listPortfolios()
        .map(({ id }) => id)
        .filter((id) => !stays(id)),
    },
  };
}

function restorePreviousFiles(files: ReadonlyMap<string, string | null>, before: PortfolioRegistry): void {
  // In reverse order each step finds the free space that it had before.
  for (const [id, text] of [...files].toReversed()) {
    if (text) writeClosedPortfolioText(id, text);
    else deletePortfolioFile(id);
  }
  setCachedRegistry(before);
  writeRegistry();
}

/**
 * Rebuilds the open portfolio if it is a combined one and some of its members were deleted by a restore. The restore
 * opens the combined portfolio before it deletes the members' files, so the portfolio still contains their data.
 */
function rebuildCombinedWithout(gone: readonly string[]): void {
  const open = getOpenDiary();
  if (open && isCombinedPortfolio(open) && open.sum?.members.some((id) => gone.includes(id)))
    setOpenDiary(buildPortfolioIfCombined(open));
}

const joinPortfolioIds = (one: PortfolioRegistry): string => one.list.map(({ id }) => id).join();

function assertWritten(written: boolean): void {
  if (!written) throw new Error(T('Не удалось сохранить портфель'));
}

/**
 * Writes the portfolios of a restore plan. The one to open is written last, into the main file, so that the previous
 * portfolio can still be opened if the restore is interrupted. Returns a function that undoes everything.
 */
function executePlan({ docs, chosen, registry: next }: RestorePlan, completeDiary?: () => void): () => void {
  const before = getPortfolioRegistry();
  const closing = getOpenDiary();
  const closingId = getCurrentPortfolioId();
  const files = new Map<string, string | null>();
  try {
    for (const { id, db, text = serializeClosedPortfolio(id, db) } of docs.filter((one) => one.id !== chosen)) {
      files.set(id, readClosedPortfolioText(id));
      assertWritten(writeClosedPortfolioText(id, text));
    }
    setCachedRegistry({ ...next });
    // If the registry lists the same portfolios as before, writing it may fail here. It is written again after the main
    // file has freed space.
    assertWritten(writeRegistry() || joinPortfolioIds(next) === joinPortfolioIds(before));
    const opening = docs.find(({ id }) => id === chosen);
    assertWritten(opening !== undefined && openAndSavePortfolioOrRevert(chosen, opening.db, completeDiary));
  } catch (error) {
    restorePreviousFiles(files, before);
    throw error;
  }
  for (const id of [chosen, ...(next.gone ?? [])]) files.set(id, readClosedPortfolioText(id));
  writeRegistry();
  deletePortfolioFile(chosen);
  deleteFilesOfDeletedPortfolios();
  rebuildCombinedWithout(next.gone ?? []);
  return () => {
    if (closing) openAndSavePortfolioOrRevert(closingId, closing);
    restorePreviousFiles(files, before);
  };
}

/** The text of the restore plan that `resumeInterruptedRestore` reads. */
function serializePlan({ docs, ...plan }: RestorePlan): string {
  const texts = docs.map(
    ({ id, db, text = serializeClosedPortfolio(id, db) }) => `{"id":${JSON.stringify(id)},"db":${text}}`,
  );
  return `${JSON.stringify(plan).slice(0, -1)},"docs":[${texts.join()}]}`;
}

function executePlanWithRecovery(plan: RestorePlan, completeDiary?: () => void): () => void {
  // Only a native host needs the stored plan. A browser writes everything that one task has changed at once.
  const noted = native.available && store.saveAuxText(RESTORE_PLAN_FILE, serializePlan(plan));
  try {
    return executePlan(plan, completeDiary);
  } catch (error) {
    if (!noted) throw error;
    // The stored plan may have taken the space that was needed, so the restore is repeated without it.
    deleteRestorePlan();
    return executePlan(plan, completeDiary);
  } finally {
    deleteRestorePlan();
  }
}

/**
 * Restores the portfolios of a backup that was read by `prepareRestore`. Resolves with the opened diary as soon as
 * everything is on the disk. The caller must then redraw the screens. If the diary couldn't be written, the previous
 * portfolios are restored and an error is thrown.
 */
export async function applyPreparedRestore(prepared: PreparedRestore, options: RestoreOptions = {}): Promise<Diary> {
  const open = getOpenDiary();
  if (!open) throw new Error('No diary is open');
  assertWritten(store.leads());
  // A failure to save is ignored here, because restoring a smaller backup may be the way out of a full storage.
  store.save();
  store.tryFlush();
  const plan = createRestorePlan(prepared, options, open);
  const execute = (): (() => void) => executePlanWithRecovery(plan, options.complete);
  // A single portfolio is never half written, so its change notes may be saved separately while the page closes.
  const undo = plan.docs.length > 1 ? store.changeTogether(execute) : execute();
  const restored = getOpenDiary() ?? open;
  if (await store.written()) return restored;
  undo();
  emit('diary:followed');
  throw new DiaryNotSavedError();
}

/** Reads a backup and restores its portfolios. The backup is read without pauses, so a large one blocks the page. */
export async function restorePortfolios(backup: DiaryBackup, options: RestoreOptions = {}): Promise<Diary> {
  return applyPreparedRestore(runSynchronously(prepareRestore(backup, options)), options);
}

/** Completes an interrupted restore after a start, unless the diary was changed since. */
export function resumeInterruptedRestore(): void {
  const restorePlan = store.leads() ? store.loadAux<RestorePlan>(RESTORE_PLAN_FILE) : null;
  if (!restorePlan) return;
  try {
    if (getOpenDiary()?.updatedAt === restorePlan.over) executePlan(restorePlan);
  } catch (error) {
    console.error('restore', error);
  }
  deleteRestorePlan();
}
