/** A set of portfolios comes back from a copy: all of it, or nothing. */
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { DiaryNotSavedError } from '../../foundation/storage/diary-not-saved-error';
import { store } from '../../foundation/store';
import { dayNow } from '../../foundation/time/days';
import { runWithoutPauses, type SliceableWork } from '../../foundation/time/time-slicing';
import { get, set } from '../opening/open-diary';
import { type Backup, type IncomingPortfolio, readBackup } from '../registry/read-backup';
import {
  deletePortfolioFile,
  readPortfolioText,
  serializePortfolio,
  writePortfolioText,
} from '../registry/portfolio-files';
import {
  current,
  DEFAULT_PORTFOLIO_NAME,
  getPortfolioSource,
  list,
  type PortfolioEntry,
  type Registry,
  registry,
  setRegistry,
  deleteOrphanedFiles,
  writeRegistry,
} from '../registry/portfolio-registry';
import { copyAppData } from '../registry/data-ownership';
import { carryOverRates } from '../rates/exchanger-history';
import { openAndSavePortfolio } from './switch-portfolio';
import { withoutDerivedData, isCombinedPortfolio } from '../registry/combined-portfolio-file';
import { openable } from '../combined/build-portfolio';
import type { Diary, EpochMilliseconds } from '../types';

export interface RestoreOptions {
  /** The copy is the whole set: what it lacks is deleted here too. Otherwise portfolios made since stay. */
  replace?: boolean;
  /** The portfolio that is open now stays open when the copy has it. */
  preserveCurrent?: boolean;
  /** Adds what the open diary lacks, before it is written: afterwards there may be no room for that. */
  complete?(): void;
}

/** A copy that is read, with the files that its portfolios will have. */
export interface PreparedRestore {
  incoming: readonly [IncomingPortfolio, ...IncomingPortfolio[]];
  unusable: readonly string[];
  /** The portfolio to open. It needs no file of its own. */
  opening: IncomingPortfolio;
}

interface Plan {
  /** When the main file was written that this one replaces. */
  over: EpochMilliseconds | null;
  registry: Registry;
  /** The portfolio to open. */
  chosen: string;
  docs: IncomingPortfolio[];
}

/** On the disk while a restore is at work: the next start finishes what a kill cut short. */
const NOTE = 'qz-restoring';

export function discardPendingRestore(): void {
  store.clearAux(NOTE);
}

function replacing(incoming: readonly IncomingPortfolio[], unusable: readonly string[]): PortfolioEntry[] {
  const entries = incoming.map(({ id, name, db }): PortfolioEntry => ({
    id,
    name: db.settings.portfolioName || name || T('Портфель'),
    created: db.createdAt || Date.now(),
    ...getPortfolioSource(db),
  }));
  // The copy knows of these, so they weren't deleted: they are only damaged in it.
  const damaged = unusable.filter((id) => !entries.some((one) => one.id === id));
  return [...entries, ...list().filter(({ id }) => damaged.includes(id))];
}

function merging([opened, ...rest]: readonly [IncomingPortfolio, ...IncomingPortfolio[]]): PortfolioEntry[] {
  const entries = list().map((one) => ({ ...one }));
  for (const { id, name, db } of [...rest, opened]) {
    const nameless = db === opened.db ? DEFAULT_PORTFOLIO_NAME : T('Портфель');
    const shown = { name: name || db.settings.portfolioName || nameless, ...getPortfolioSource(db) };
    const place = entries.findIndex((one) => one.id === id);
    // What the list told of the diary that goes, as its worth, isn't true of this one.
    const entry = { id, created: entries[place]?.created ?? Date.now(), ...shown };
    entries.splice(place < 0 ? entries.length : place, 1, entry);
  }
  return entries;
}

/** Changes nothing yet. A copy of many portfolios takes seconds. */
export function* prepareRestore(
  backup: Backup,
  { replace, preserveCurrent }: RestoreOptions = {},
): SliceableWork<PreparedRestore> {
  const { incoming, unusable } = yield* readBackup(backup);
  const [opened] = incoming;
  if (replace) for (const { db } of incoming) if (db !== opened.db) copyAppData(opened.db, db);
  const opening = (replace && preserveCurrent && incoming.find(({ id }) => id === current())) || opened;
  for (const one of incoming) {
    if (one !== opening) one.text = serializePortfolio(one.id, one.db);
    yield;
  }
  return { incoming, unusable, opening };
}

function planFor(
  { incoming, unusable, opening }: PreparedRestore,
  { replace = false, preserveCurrent = false }: RestoreOptions,
  open: Diary,
): Plan {
  // The address of the server and this device's id are no part of a copy.
  if (open.settings.server) opening.db.settings.server = open.settings.server;
  carryOverRates(open.settings, opening.db.settings, dayNow(), !replace);
  // What this device has seen goes on waiting for its days, whoever closes them.
  if (preserveCurrent && opening.id === current()) opening.db.live = open.live;

  const entries = replace ? replacing(incoming, unusable) : merging(incoming);
  const stays = (id: string): boolean => entries.some((one) => one.id === id);
  const docs = [...incoming];
  if (stays(current()) && !docs.some(({ id }) => id === current()))
    docs.push({ id: current(), db: withoutDerivedData(open) });
  return {
    over: store.savedAt(),
    chosen: opening.id,
    docs,
    registry: {
      v: 1,
      current: opening.id,
      list: entries,
      gone: list()
        .map(({ id }) => id)
        .filter((id) => !stays(id)),
    },
  };
}

function putBack(files: ReadonlyMap<string, string | null>, before: Registry): void {
  // In the opposite order each step finds the room that it had.
  for (const [id, text] of [...files].toReversed()) {
    if (text) writePortfolioText(id, text);
    else deletePortfolioFile(id);
  }
  setRegistry(before);
  writeRegistry();
}

/** A sum opens while the files of portfolios that go are still there to be put back. */
function sumWithout(gone: readonly string[]): void {
  const open = get();
  if (open && isCombinedPortfolio(open) && open.sum?.members.some((id) => gone.includes(id))) set(openable(open));
}

const idsOf = (one: Registry): string => one.list.map(({ id }) => id).join();

function hold(written: boolean): void {
  if (!written) throw new Error(T('Не удалось сохранить портфель'));
}

/** The portfolio to open is written last, into the main file: until then the old one opens. Answers what undoes it. */
function carryOut({ docs, chosen, registry: next }: Plan, complete?: () => void): () => void {
  const before = registry();
  const closing = get();
  const closingId = current();
  const files = new Map<string, string | null>();
  try {
    for (const { id, db, text = serializePortfolio(id, db) } of docs.filter((one) => one.id !== chosen)) {
      files.set(id, readPortfolioText(id));
      hold(writePortfolioText(id, text));
    }
    setRegistry({ ...next });
    // A list that names the same portfolios can wait for the room that the main file gives up.
    hold(writeRegistry() || idsOf(next) === idsOf(before));
    const opening = docs.find(({ id }) => id === chosen);
    hold(opening !== undefined && openAndSavePortfolio(chosen, opening.db, complete));
  } catch (error) {
    putBack(files, before);
    throw error;
  }
  for (const id of [chosen, ...(next.gone ?? [])]) files.set(id, readPortfolioText(id));
  writeRegistry();
  deletePortfolioFile(chosen);
  deleteOrphanedFiles();
  sumWithout(next.gone ?? []);
  return () => {
    if (closing) openAndSavePortfolio(closingId, closing);
    putBack(files, before);
  };
}

/** As `resumeInterruptedRestore` reads it. */
function noteOf({ docs, ...plan }: Plan): string {
  const texts = docs.map(
    ({ id, db, text = serializePortfolio(id, db) }) => `{"id":${JSON.stringify(id)},"db":${text}}`,
  );
  return `${JSON.stringify(plan).slice(0, -1)},"docs":[${texts.join()}]}`;
}

function carryOutNoted(plan: Plan, complete?: () => void): () => void {
  // A browser's disk takes what one task has written as a whole.
  const noted = native.available && store.saveAuxText(NOTE, noteOf(plan));
  try {
    return carryOut(plan, complete);
  } catch (error) {
    if (!noted) throw error;
    // The note took room.
    discardPendingRestore();
    return carryOut(plan, complete);
  } finally {
    discardPendingRestore();
  }
}

/**
 * Completes when the set is on the disk, with the diary that is open now; the caller draws the screens. Fails when it
 * couldn't be written, and all is as it was.
 */
export async function applyPreparedRestore(prepared: PreparedRestore, options: RestoreOptions = {}): Promise<Diary> {
  const open = get();
  if (!open) throw new Error('No diary is open');
  hold(store.leads());
  // A copy may be the way out of a full storage: it doesn't wait for the diary that it replaces.
  store.save();
  store.tryFlush();
  const undo = carryOutNoted(planFor(prepared, options, open), options.complete);
  const restored = get() ?? open;
  if (await store.written()) return restored;
  undo();
  QZ.emit('diary:followed');
  throw new DiaryNotSavedError();
}

/** The same with a copy that is still to be read. */
export async function restoreSet(backup: Backup, options: RestoreOptions = {}): Promise<Diary> {
  return applyPreparedRestore(runWithoutPauses(prepareRestore(backup, options)), options);
}

/** After a start: only as long as nobody has written into the diary since. */
export function resumeInterruptedRestore(): void {
  const plan = store.leads() ? store.loadAux<Plan>(NOTE) : null;
  if (!plan) return;
  try {
    if (get()?.updatedAt === plan.over) carryOut(plan);
  } catch (error) {
    console.error('restore', error);
  }
  discardPendingRestore();
}
