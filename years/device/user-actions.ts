/** What a user does in the app, by the same functions that its screens call. */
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
import { dayNow } from '../../src/foundation/time/days';
import { createStakeFromDraft } from '../../src/views/staking/stake-record';

export * from './exchange-link';
export { QZ };

/** Whether the open diary has this operation. One from another device arrives later. */
export function hasOperation(id: string): boolean {
  return Boolean(engine.get()?.ops.some((op) => op.id === id));
}

export function removeOperation(id: string): void {
  engine.removeOp(id);
  void app.afterDataChange();
}

/** Fetches prices as an open chart or category editor does. Returns a function that stops it. */
export function watchPrices(assets: readonly string[]): () => void {
  const prices = new AssetPricePoller();
  prices.watchAssets(assets);
  return () => prices.stopWatching();
}

/** Opens another portfolio if this device has it. Returns the id of the open one. */
export function openPortfolio(id?: string): string {
  if (id && pf.entry(id)) pf.switchTo(id);
  return pf.current();
}

/** Creates and opens a portfolio. With `members` it is a combined portfolio of them. */
export function createPortfolio(name: string, members?: readonly string[]): string {
  const id = pf.create(name, { ...(members && { sum: members }) });
  if (!id) throw new Error(`No portfolio "${name}" could be made`);
  return id;
}

/** Returns the id of the new stake. */
export function saveStake(typed: Omit<Stake, 'id'>): string {
  const { id } = engine.saveStake(createStakeFromDraft({ ...typed, id: '' }, null));
  void app.afterDataChange();
  return id;
}

/** Ends a stake today. */
export function endStake(id: string): boolean {
  const stake = engine.stake(id);
  if (stake) engine.saveStake({ ...stake, ended: dayNow(), endedAt: Date.now() });
  void app.afterDataChange();
  return stake !== null;
}

/** Sets the target share of a category in the whole portfolio. */
export function setCategoryPlan(cat: string, share: number): void {
  Object.assign(engine.ensureCategory(cat), { plan: share });
  void app.afterDataChange();
}

/** The target shares by category. */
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

/** Questions which data shall stay, which the app has asked the user. */
export const askedQuestions: string[] = [];
Object.assign((QZ.forms ??= {}), { cloudChoice: () => void askedQuestions.push('Which data shall stay?') });

/** Signs in with the server's response. Returns what happened to the diary, for example "ask" for a conflict. */
export async function signIn(signInResponse: object, dataKey: string): Promise<string> {
  const { backup } = replaceAccountSession(signInResponse, dataKey);
  return cloud.afterSignIn(backup ?? null);
}

/** What the sheet for a data conflict does when the user chooses a side. */
export async function resolveConflict(side: 'account' | 'device'): Promise<void> {
  const rev = cloud.status().conflict?.rev;
  await (side === 'account' ? cloud.restore(undefined, rev) : cloud.keepLocal(rev));
}

/** The ids of all operations in the recovery copies. */
export async function listRecoveryCopyOperationIds(): Promise<string[]> {
  const copies = await Promise.all((await cloud.recoveryList()).map(({ id }) => cloud.recoveryObject(id)));
  return copies
    .flatMap((copy) => listPortfolioRecords(copy))
    .flatMap(({ db }) => (db['ops'] as Operation[]).map(({ id }) => id));
}

/** Removes the default instruments from the watched ones, which makes a simulation several times faster. */
export function clearWatchedInstruments(): void {
  const settings = engine.get()?.settings;
  if (settings) Object.assign(settings, { quotes: [], quotes115: true, quotes360: true });
  app.save();
}
