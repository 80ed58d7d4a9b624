/** A portfolio with the operations of an exchange account. */
import { pf } from '../../src/app/pf';
import { engine } from '../../src/diary/engine';
import { storeExchangeKeyIfValid, type KeyCandidate } from '../../src/linked/sheets/connect/store-new-key';
import { replaceKey } from '../../src/linked/sheets/connect/key-sheet';
import { link } from '../../src/linked/connection/account-connection';
import { setCat } from '../../src/linked/sheets/categories/coin-category';
import { syncLinkedAccountAfterRunningSync } from '../../src/linked/sync/sync';

/** Checks the key, creates a linked portfolio and reads the account. Returns the portfolio's id. */
export async function connectExchangeAccount(name: string, candidate: KeyCandidate): Promise<string> {
  const { key, acct } = await storeExchangeKeyIfValid(candidate);
  const { ex, hint, pub } = key;
  const id = pf.create(name, { api: { ex, hint, pub, acct, created: Date.now() } });
  if (!id) throw new Error(`No portfolio "${name}" could be made`);
  await syncLinkedAccountAfterRunningSync();
  return id;
}

/** Replaces an expired key of the open portfolio's account. */
export async function replaceExchangeKey(candidate: KeyCandidate): Promise<void> {
  await replaceKey(link(), await storeExchangeKeyIfValid({ ...candidate, acct: link()?.acct }));
  await syncLinkedAccountAfterRunningSync();
}

/** The button "Загрузить историю заново". If the exchange is unavailable, nothing changes. */
export async function reloadExchangeHistory(): Promise<void> {
  await syncLinkedAccountAfterRunningSync({ history: true }).catch(() => {});
}

/** When the open portfolio's account was last read successfully. */
export const getAccountReadAt = (): number => link()?.lastOk ?? 0;

/** Deposits and withdrawals without a known price. They count at the closing price of their day. */
export const listUnpricedTransfers = (): { asset: string; at: number }[] =>
  engine
    .get()
    ?.ops.flatMap(({ api, asset, price, t }) => (api === 'move' && asset && !price ? { asset, at: t } : [])) ?? [];

/** Withdrawals that the app has added because units are missing without a record; it has chosen their times. */
export const listUnrecordedWithdrawals = (): { asset: string; units: number; at: number }[] =>
  engine
    .get()
    ?.ops.flatMap(({ api, asset, qty = 0, t }) => (api === 'gapout' && asset ? { asset, units: -qty, at: t } : [])) ??
  [];

/** The coins of the open portfolio's account with their categories. */
export const listAccountCoins = (): { id: string; cat: string }[] =>
  engine.activeAssets().filter((asset) => asset.api && !engine.isStable(asset));

export const moveCoinToCategory = (id: string, cat: string): boolean => setCat(id, cat);
