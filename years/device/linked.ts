/** A portfolio that an exchange fills. */
import { pf } from '../../src/app/pf';
import { engine } from '../../src/diary/engine';
import { attempt, type KeyCandidate } from '../../src/linked/sheets/connect/try-key';
import { replaceKey } from '../../src/linked/sheets/connect/key-sheet';
import { link } from '../../src/linked/link/link';
import { setCat } from '../../src/linked/sheets/categories/coin-category';
import { syncAfresh } from '../../src/linked/sync/sync';

/** Tries the key, and reads the account; answers the portfolio's id. */
export async function connectAccount(name: string, candidate: KeyCandidate): Promise<string> {
  const { key, acct } = await attempt(candidate);
  const { ex, hint, pub } = key;
  const id = pf.create(name, { api: { ex, hint, pub, acct, created: Date.now() } });
  if (!id) throw new Error(`No portfolio "${name}" could be made`);
  await syncAfresh();
  return id;
}

/** Another key of the open portfolio's account, once the old one is over. */
export async function renewKey(candidate: KeyCandidate): Promise<void> {
  await replaceKey(link(), await attempt({ ...candidate, acct: link()?.acct }));
  await syncAfresh();
}

/** "Загрузить историю заново": an exchange that isn't there just now changes nothing. */
export async function readHistoryAnew(): Promise<void> {
  await syncAfresh({ history: true }).catch(() => {});
}

/** When the open portfolio's account was read, as its card says. */
export const readAt = (): number => link()?.lastOk ?? 0;

/** What came or went for a price that nobody could tell, and when: it counts for the close of its day. */
export const unpricedMoves = (): { asset: string; at: number }[] =>
  engine
    .get()
    ?.ops.flatMap(({ api, asset, price, t }) => (api === 'move' && asset && !price ? { asset, at: t } : [])) ?? [];

/** What left without a record, at moments that the app has made up. */
export const unrecorded = (): { asset: string; units: number; at: number }[] =>
  engine
    .get()
    ?.ops.flatMap(({ api, asset, qty = 0, t }) => (api === 'gapout' && asset ? { asset, units: -qty, at: t } : [])) ??
  [];

/** The coins of the open portfolio's account, each with its category. */
export const coinsOfAccount = (): { id: string; cat: string }[] =>
  engine.activeAssets().filter((asset) => asset.api && !engine.isStable(asset));

export const putCoinInto = (id: string, cat: string): boolean => setCat(id, cat);
