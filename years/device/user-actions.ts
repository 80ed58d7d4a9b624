/** Does what a user does in the app, with the same functions that the app's screens call. */
import { cloud } from '../../src/account/cloud';
import { listPortfolioRecords } from '../../src/account/merge/backup-data';
import { replaceAccountSession } from '../../src/account/session/store-new-session';
import { app } from '../../src/app/app';
import { pf } from '../../src/app/pf';
import { engine } from '../../src/diary/engine';
import type { NewAsset } from '../../src/diary/document/assets';
import type { Operation, Stake } from '../../src/diary/types';
import { renameCategoryOrShowError } from '../../src/forms/category/rename-category-or-toast';
import { AssetPricePoller } from '../../src/forms/operation/asset-price-watcher';
import { QZ } from '../../src/foundation/qz';
import { getToday } from '../../src/foundation/time/days';
import { createStakeFromDraft } from '../../src/views/staking/stake-record';

export * from './exchange-link';
export { QZ };

/**
 * Returns whether the open diary has this operation. An operation from another device is missing until the devices have
 * synchronised.
 */
export function hasOperation(id: string): boolean {
  return Boolean(engine.get()?.ops.some((op) => op.id === id));
}

export function removeOperation(id: string): void {
  engine.removeOp(id);
  void app.afterDataChange();
}

/**
 * Fetches the prices of these assets regularly, as an open form or an asset's sheet does. Returns a function that ends
 * this.
 */
export function watchPrices(assets: readonly string[]): () => void {
  const prices = new AssetPricePoller();
  prices.watchAssets(assets);
  return () => prices.stopWatching();
}

/** Opens the portfolio with this id if the device has it. Returns the id of the portfolio that is open afterwards. */
export function openPortfolio(id?: string): string {
  if (id && pf.entry(id)) pf.switchTo(id);
  return pf.current();
}

/**
 * Creates and opens a portfolio, and returns its id. If `members` has the ids of other portfolios, the new one combines
 * them.
 */
export function createPortfolio(name: string, members?: readonly string[]): string {
  const id = pf.create(name, { ...(members && { sum: members }) });
  if (!id) throw new Error(`No portfolio "${name}" could be made`);
  return id;
}

/** Saves a new stake and returns its id. */
export function saveStake(typed: Omit<Stake, 'id'>): string {
  const { id } = engine.saveStake(createStakeFromDraft({ ...typed, id: '' }, null));
  void app.afterDataChange();
  return id;
}

/** Ends a stake now. Returns false if the diary doesn't have this stake. */
export function endStake(id: string): boolean {
  const stake = engine.stake(id);
  if (stake) engine.saveStake({ ...stake, ended: getToday(), endedAt: Date.now() });
  void app.afterDataChange();
  return stake !== null;
}

/**
 * Sets the target share of a category in the whole portfolio, from 0 to 1. Creates the category if it doesn't exist.
 */
export function setCategoryPlan(cat: string, share: number): void {
  Object.assign(engine.ensureCategory(cat), { plan: share });
  void app.afterDataChange();
}

/** Returns the target share of each category, by the category's name. */
export function getCategoryPlans(): ReadonlyMap<string, number> {
  return new Map(engine.get()?.categories.map(({ name, plan: share }) => [name, share]));
}

export function renameCategory(from: string, to: string): boolean {
  const renamed = renameCategoryOrShowError(from, to) === true;
  void app.afterDataChange();
  return renamed;
}

export function addAsset(asset: NewAsset): void {
  engine.addAsset(asset);
  void app.afterDataChange();
}

/**
 * The questions about a data conflict that the app has asked the user. The simulation reports such a question as a
 * fault.
 */
export const askedQuestions: string[] = [];
Object.assign((QZ.forms ??= {}), { cloudChoice: () => void askedQuestions.push('Which data shall stay?') });

/**
 * Signs in with the server's response and synchronises the diary. Returns what happened to the diary, for example "ask"
 * if the user must choose between two diaries.
 */
export async function signIn(signInResponse: object, dataKey: string): Promise<string> {
  const { backup } = replaceAccountSession(signInResponse, dataKey);
  return cloud.afterSignIn(backup ?? null);
}

/** Resolves a data conflict as the app's sheet does: keeps the diary of the account or the one on this device. */
export async function resolveConflict(side: 'account' | 'device'): Promise<void> {
  const rev = cloud.status().conflict?.rev;
  await (side === 'account' ? cloud.restore(undefined, rev) : cloud.keepLocal(rev));
}

/** Returns the ids of the operations in all recovery copies. */
export async function listRecoveryCopyOperationIds(): Promise<string[]> {
  const copies = await Promise.all((await cloud.recoveryList()).map(({ id }) => cloud.recoveryObject(id)));
  return copies
    .flatMap((copy) => listPortfolioRecords(copy))
    .flatMap(({ db }) => (db['ops'] as Operation[]).map(({ id }) => id));
}

/**
 * Empties the list of quotes, which contains default instruments at first. Without their prices a simulation is several
 * times faster.
 */
export function clearWatchedInstruments(): void {
  const settings = engine.get()?.settings;
  if (settings) Object.assign(settings, { quotes: [], quotes115: true, quotes360: true });
  app.save();
}
