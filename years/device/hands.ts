/** What a person does in the app, by the same functions that its forms call. */
import { cloud } from '../../src/account/cloud';
import { listPortfolioRecords } from '../../src/account/merge/backup-data';
import { install } from '../../src/account/session/install';
import { app } from '../../src/app/app';
import { pf } from '../../src/app/pf';
import { engine } from '../../src/diary/engine';
import type { NewAsset } from '../../src/diary/document/assets';
import type { Operation, Stake } from '../../src/diary/types';
import { renameOrToast } from '../../src/forms/category/rename';
import { WatchedPrices } from '../../src/forms/operation/watch-prices';
import { QZ } from '../../src/foundation/qz';
import { dayNow } from '../../src/foundation/time/days';
import { build } from '../../src/views/staking/record';

export * from './linked';
export { QZ };

/** Whether the device has heard of it by now. */
export function shows(id: string): boolean {
  return Boolean(engine.get()?.ops.some((op) => op.id === id));
}

export function remove(id: string): void {
  engine.removeOp(id);
  void app.afterDataChange();
}

/** An open chart, or a category's editor, watches the prices of what it is about; answers what ends that. */
export function watchPrices(assets: readonly string[]): () => void {
  const prices = new WatchedPrices();
  prices.show(assets);
  return () => prices.stopWatching();
}

/** Opens another portfolio, if the device has heard of it; answers which one is open. */
export function openPortfolio(id?: string): string {
  if (id && pf.entry(id)) pf.switchTo(id);
  return pf.current();
}

/** Makes a portfolio and opens it: one kept by hand, or the sum of others. */
export function makePortfolio(name: string, sum?: readonly string[]): string {
  const id = pf.create(name, { ...(sum && { sum }) });
  if (!id) throw new Error(`No portfolio "${name}" could be made`);
  return id;
}

/** Answers its id. */
export function saveStake(typed: Omit<Stake, 'id'>): string {
  const { id } = engine.saveStake(build({ ...typed, id: '' }, null));
  void app.afterDataChange();
  return id;
}

/** From today on it earns nothing more. */
export function endStake(id: string): boolean {
  const stake = engine.stake(id);
  if (stake) engine.saveStake({ ...stake, ended: dayNow(), endedAt: Date.now() });
  void app.afterDataChange();
  return stake !== null;
}

/** The share of everything that it's meant to have. */
export function plan(cat: string, share: number): void {
  Object.assign(engine.ensureCategory(cat), { plan: share });
  void app.afterDataChange();
}

/** By category. */
export function plans(): ReadonlyMap<string, number> {
  return new Map(engine.get()?.categories.map(({ name, plan: share }) => [name, share]));
}

export function renameCategory(from: string, to: string): boolean {
  const renamed = renameOrToast(from, to) === true;
  void app.afterDataChange();
  return renamed;
}

export function addAsset(asset: NewAsset): void {
  engine.addAsset(asset);
  void app.afterDataChange();
}

/** Questions about the account's copy that the person was asked. */
export const asked: string[] = [];
Object.assign((QZ.forms ??= {}), { cloudChoice: () => void asked.push('Which data shall stay?') });

/** With the session that the server has opened; answers what became of the diary. */
export async function signIn(answer: object, key: string): Promise<string> {
  const { backup } = install(answer, key);
  return cloud.afterSignIn(backup ?? null);
}

/** What the sheet does that asks which data shall stay. */
export async function keep(side: 'account' | 'device'): Promise<void> {
  const rev = cloud.status().conflict?.rev;
  await (side === 'account' ? cloud.restore(undefined, rev) : cloud.keepLocal(rev));
}

/** Of every entry in the copies that were put aside before something was replaced. */
export async function idsAside(): Promise<string[]> {
  const copies = await Promise.all((await cloud.recoveryList()).map(({ id }) => cloud.recoveryObject(id)));
  return copies
    .flatMap((copy) => listPortfolioRecords(copy))
    .flatMap(({ db }) => (db['ops'] as Operation[]).map(({ id }) => id));
}

/** The short list of instruments beside the portfolio: without the default ones a life is several times as quick. */
export function watchNothing(): void {
  const settings = engine.get()?.settings;
  if (settings) Object.assign(settings, { quotes: [], quotes115: true, quotes360: true });
  app.save();
}
