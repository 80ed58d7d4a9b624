/** The portfolio registry: the list of all portfolios, and which of them is open. */
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { DEFAULT_PORTFOLIO_ID } from '../../foundation/storage/diary-port';
import { store } from '../../foundation/store';
import { getOpenDiary } from '../opening/open-diary';
import { deletePortfolioFile, deletePortfolioFileDespiteFullStorage, readClosedPortfolio } from './portfolio-files';
import { isCombinedPortfolio, isLinkedPortfolio } from './portfolio-kind';
import type { Diary, EpochMilliseconds } from '../types';

export interface PortfolioEntry {
  id: string;
  /** The name as the user entered it. The default name is translated when it is shown. */
  name: string;
  created: EpochMilliseconds;
  /** The value in dollars when the portfolio was last open. */
  usd?: number;
  /** When the portfolio's value in `usd` was calculated. */
  d?: EpochMilliseconds;
  /** "api" for a linked account, "sum" for a combined portfolio, absent for a portfolio with manual entries. */
  kind?: 'api' | 'sum';
  /** The exchange or wallet service of a linked account. */
  ex?: string;
  /** The blockchain of a wallet. */
  chain?: string;
  /** The number of members of a combined portfolio. */
  n?: number;
}

export interface PortfolioRegistry {
  v: 1;
  current: string;
  list: PortfolioEntry[];
  /** Ids of deleted portfolios whose files may still exist. */
  gone?: string[];
}

const REGISTRY_FILE = 'portfolios';
export { DEFAULT_PORTFOLIO_ID };
export const DEFAULT_PORTFOLIO_NAME = 'Основной';

let openPortfolioId = DEFAULT_PORTFOLIO_ID;
let cachedRegistry: PortfolioRegistry | null = null;
/**
 * The time at which the app found no portfolio registry on the native host, in milliseconds after the page was loaded.
 * The host may have failed to read an existing registry, so the app tries again for some seconds. Null if no further
 * attempt is needed.
 */
let registryMissingSince: number | null = null;
/** For this long the app tries again to read a missing registry. After that, it assumes that none exists. */
const REGISTRY_RETRY_MS = 10_000;

/**
 * The id of the open portfolio. While `db:rebuilt` announces that another portfolio has been opened, this is still the
 * id of the previous one. `getOpenPortfolioId` always returns the id that belongs to the open diary.
 */
export function getCurrentPortfolioId(): string {
  return openPortfolioId;
}

export function setCurrentPortfolioIdInMemory(id: string): void {
  openPortfolioId = id;
}

/**
 * Writes the id of the open portfolio into its document, so that every saved file tells to which portfolio it belongs.
 */
export function writePortfolioId(doc: Diary): void {
  doc.pfId = openPortfolioId;
}

function readRegistry(): PortfolioRegistry | null {
  const read = store.loadAux<Partial<PortfolioRegistry>>(REGISTRY_FILE);
  const list = Array.isArray(read?.list) ? read.list.filter((one) => typeof one?.id === 'string') : [];
  return list.length > 0 ? { ...read, v: 1, current: read?.current ?? DEFAULT_PORTFOLIO_ID, list } : null;
}

/** Reads the registry from its file again. Returns null if there is none, or if it can't be read. */
export function reloadRegistry(): PortfolioRegistry | null {
  cachedRegistry = readRegistry();
  registryMissingSince = cachedRegistry === null && native.available ? performance.now() : null;
  return cachedRegistry;
}

export function setCachedRegistry(registry: PortfolioRegistry | null): void {
  cachedRegistry = registry;
}

export function createPortfolioEntry(id: string, doc: Diary | null): PortfolioEntry {
  return { id, name: doc?.settings.portfolioName || DEFAULT_PORTFOLIO_NAME, created: doc?.createdAt || Date.now() };
}

/** The registry. If none is stored, it contains only the open portfolio. */
export function getPortfolioRegistry(): PortfolioRegistry {
  return (cachedRegistry ??= {
    v: 1,
    current: openPortfolioId,
    list: [createPortfolioEntry(openPortfolioId, getOpenDiary())],
  });
}

/**
 * Adds portfolios from the stored registry if it couldn't be read at the start. This must run before the list is
 * overwritten or sent to the account, so that no portfolio is lost or taken for deleted.
 */
function addEntriesFromStoredRegistry(): void {
  if (registryMissingSince === null) return;
  const { list: entries, gone: deletedIds = [] } = getPortfolioRegistry();
  const there = readRegistry()?.list ?? [];
  entries.push(...there.filter(({ id }) => !deletedIds.includes(id) && !entries.some((one) => one.id === id)));
  if (there.length > 0 || performance.now() - registryMissingSince > REGISTRY_RETRY_MS) registryMissingSince = null;
}

export function writeRegistry(): boolean {
  addEntriesFromStoredRegistry();
  const written = getPortfolioRegistry();
  written.current = openPortfolioId;
  return store.saveAux(REGISTRY_FILE, written);
}

export function deleteStoredRegistry(): void {
  cachedRegistry = null;
  registryMissingSince = null;
  store.clearAux(REGISTRY_FILE);
}

export function findPortfolioEntry(id: string): PortfolioEntry | null {
  return getPortfolioRegistry().list.find((one) => one.id === id) ?? null;
}

/** Creates an unused portfolio id from the current time. */
export function createPortfolioId(isTaken = (id: string): boolean => findPortfolioEntry(id) !== null): string {
  let moment = Date.now();
  while (isTaken(`p${moment.toString(36)}`)) moment++;
  return `p${moment.toString(36)}`;
}

/** The number of portfolios. 1 if no registry has been read or created yet. */
export function countPortfolios(): number {
  return cachedRegistry?.list.length ?? 1;
}

/** The fields of a registry entry that tell where the portfolio's operations come from. */
export function getPortfolioSource(doc: Diary): Pick<PortfolioEntry, 'kind' | 'ex' | 'chain' | 'n'> {
  const { api, sum } = doc;
  if (isLinkedPortfolio(doc) && api) return { kind: 'api', ex: api.ex, ...(api.chain && { chain: api.chain }) };
  return isCombinedPortfolio(doc) ? { kind: 'sum', n: sum?.members.length ?? 0 } : {};
}

/** Updates the entry of the open portfolio. It is stored with the next change of the registry. */
function updateOpenPortfolioEntry(portfolioEntry: PortfolioEntry, doc: Diary): void {
  portfolioEntry.name = doc.settings.portfolioName || portfolioEntry.name;
  const usd = QZ.app?.live?.usd;
  if (usd !== undefined && Number.isFinite(usd)) Object.assign(portfolioEntry, { usd, d: Date.now() });
  for (const key of ['kind', 'ex', 'chain', 'n'] as const) delete portfolioEntry[key];
  Object.assign(portfolioEntry, getPortfolioSource(doc));
}

/** The entries of all portfolios. The entry of the open portfolio is brought up to date first. */
export function listPortfolios(): PortfolioEntry[] {
  addEntriesFromStoredRegistry();
  const { list: entries } = getPortfolioRegistry();
  const doc = getOpenDiary();
  const open = entries.find(({ id }) => id === openPortfolioId);
  if (open && doc) updateOpenPortfolioEntry(open, doc);
  return [...entries];
}

/**
 * Deletes the files of portfolios that the user has deleted. This also completes an interrupted deletion. Files that
 * the registry doesn't know stay.
 */
export function deleteFilesOfDeletedPortfolios(): void {
  const { gone: deletedIds, list: entries } = getPortfolioRegistry();
  if (!deletedIds) return;
  for (const id of deletedIds)
    if (id !== openPortfolioId && !entries.some((one) => one.id === id)) deletePortfolioFile(id);
  delete getPortfolioRegistry().gone;
  writeRegistry();
}

/**
 * Removes portfolios from the registry and deletes their files. This also works when the storage is full. Returns false
 * if the deletion failed; the registry then still lists them.
 */
export function deletePortfolios(ids: readonly string[]): boolean {
  const before = getPortfolioRegistry();
  cachedRegistry = {
    ...before,
    list: before.list.filter(({ id }) => !ids.includes(id)),
    gone: [...(before.gone ?? []), ...ids],
  };
  const noted = writeRegistry();
  ids.forEach(deletePortfolioFileDespiteFullStorage);
  if (!noted && (!store.leads() || ids.some(readClosedPortfolio))) {
    cachedRegistry = before;
    return false;
  }
  deleteFilesOfDeletedPortfolios();
  return true;
}
