/** The list of all portfolios, and which of them is open. */
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { DEFAULT_PORTFOLIO_ID } from '../../foundation/storage/diary-port';
import { store } from '../../foundation/store';
import { get } from '../opening/open-diary';
import { deletePortfolioFile, discardPortfolioFile, readPortfolio } from './portfolio-files';
import type { Diary, EpochMilliseconds } from '../types';

export interface PortfolioEntry {
  id: string;
  /** As entered; shown in the chosen language. */
  name: string;
  created: EpochMilliseconds;
  /** The value last seen while it was open, and when. */
  usd?: number;
  d?: EpochMilliseconds;
  /** Absent for a portfolio kept by hand. */
  kind?: 'api' | 'sum';
  ex?: string;
  chain?: string;
  /** How many a sum adds up. */
  n?: number;
}

export interface Registry {
  v: 1;
  current: string;
  list: PortfolioEntry[];
  /** Deleted portfolios whose files may still be there. */
  gone?: string[];
}

const FILE = 'portfolios';
export { DEFAULT_PORTFOLIO_ID };
export const DEFAULT_PORTFOLIO_NAME = 'Основной';

let openId = DEFAULT_PORTFOLIO_ID;
let known: Registry | null = null;
/** A host gave no list, at this moment of the run. There may be one that it only failed to read. */
let missedAt: number | null = null;
/** What isn't there so long after a start doesn't exist. */
const SURE_MS = 10_000;

export function current(): string {
  return openId;
}

export function setCurrentPortfolioId(id: string): void {
  openId = id;
}

/** Every write of the open diary says whose it is. */
export function stamp(doc: Diary): void {
  doc.pfId = openId;
}

function readRegistry(): Registry | null {
  const read = store.loadAux<Partial<Registry>>(FILE);
  const list = Array.isArray(read?.list) ? read.list.filter((one) => typeof one?.id === 'string') : [];
  return list.length > 0 ? { ...read, v: 1, current: read?.current ?? DEFAULT_PORTFOLIO_ID, list } : null;
}

/** Takes what the file says. */
export function reloadRegistry(): Registry | null {
  known = readRegistry();
  missedAt = known === null && native.available ? performance.now() : null;
  return known;
}

export function setRegistry(registry: Registry | null): void {
  known = registry;
}

export function newPortfolioEntry(id: string, doc: Diary | null): PortfolioEntry {
  return { id, name: doc?.settings.portfolioName || DEFAULT_PORTFOLIO_NAME, created: doc?.createdAt || Date.now() };
}

export function registry(): Registry {
  return (known ??= { v: 1, current: openId, list: [newPortfolioEntry(openId, get())] });
}

/** Before a list is written over, or told to the account: no portfolio is forgotten, or taken for deleted. */
function lookAgain(): void {
  if (missedAt === null) return;
  const { list: entries, gone = [] } = registry();
  const there = readRegistry()?.list ?? [];
  entries.push(...there.filter(({ id }) => !gone.includes(id) && !entries.some((one) => one.id === id)));
  if (there.length > 0 || performance.now() - missedAt > SURE_MS) missedAt = null;
}

export function writeRegistry(): boolean {
  lookAgain();
  const written = registry();
  written.current = openId;
  return store.saveAux(FILE, written);
}

export function clearRegistry(): void {
  known = null;
  missedAt = null;
  store.clearAux(FILE);
}

export function entry(id: string): PortfolioEntry | null {
  return registry().list.find((one) => one.id === id) ?? null;
}

/** Made of the moment, and nobody else's. */
export function createPortfolioId(taken = (id: string): boolean => entry(id) !== null): string {
  let moment = Date.now();
  while (taken(`p${moment.toString(36)}`)) moment++;
  return `p${moment.toString(36)}`;
}

export function count(): number {
  return known?.list.length ?? 1;
}

/** What the lists say about where a portfolio's entries come from. */
export function getPortfolioSource({ settings, api, sum }: Diary): Pick<PortfolioEntry, 'kind' | 'ex' | 'chain' | 'n'> {
  if (settings.pfKind === 'api' && api) return { kind: 'api', ex: api.ex, ...(api.chain && { chain: api.chain }) };
  return settings.pfKind === 'sum' ? { kind: 'sum', n: sum?.members.length ?? 0 } : {};
}

/** The open portfolio's entry says what is true now; it is written with the next change of the registry. */
function refresh(one: PortfolioEntry, doc: Diary): void {
  one.name = doc.settings.portfolioName || one.name;
  const usd = QZ.app?.live?.usd;
  if (usd !== undefined && Number.isFinite(usd)) Object.assign(one, { usd, d: Date.now() });
  for (const key of ['kind', 'ex', 'chain', 'n'] as const) delete one[key];
  Object.assign(one, getPortfolioSource(doc));
}

export function list(): PortfolioEntry[] {
  lookAgain();
  const { list: entries } = registry();
  const doc = get();
  const open = entries.find(({ id }) => id === openId);
  if (open && doc) refresh(open, doc);
  return [...entries];
}

/** Deletes the files of portfolios that the registry doesn't know any more; goes on where a kill cut it short. */
export function deleteOrphanedFiles(): void {
  const { gone, list: entries } = registry();
  if (!gone) return;
  for (const id of gone) if (id !== openId && !entries.some((one) => one.id === id)) deletePortfolioFile(id);
  delete registry().gone;
  writeRegistry();
}

/** Takes portfolios out of the registry, then deletes their files. That needs no room. False when all are still there. */
export function deletePortfolios(ids: readonly string[]): boolean {
  const before = registry();
  known = {
    ...before,
    list: before.list.filter(({ id }) => !ids.includes(id)),
    gone: [...(before.gone ?? []), ...ids],
  };
  const noted = writeRegistry();
  ids.forEach(discardPortfolioFile);
  if (!noted && (!store.leads() || ids.some(readPortfolio))) {
    known = before;
    return false;
  }
  deleteOrphanedFiles();
  return true;
}
