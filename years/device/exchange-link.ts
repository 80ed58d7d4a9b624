/** Connects a portfolio to an exchange account, and lists what the app has imported from the account. */
import { pf } from '../../src/app/pf';
import { engine } from '../../src/diary/engine';
import { storeExchangeKeyIfValid, type KeyCandidate } from '../../src/linked/sheets/connect/store-new-key';
import { replaceKeyOfConnection } from '../../src/linked/sheets/connect/key-sheet';
import { getAccountConnection } from '../../src/linked/connection/account-connection';
import { changeAssetCategory } from '../../src/linked/sheets/categories/coin-category';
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

/**
 * Replaces the exchange key of the open portfolio, for example after the old key has expired, and reads the account
 * with the new key.
 */
export async function replaceExchangeKey(candidate: KeyCandidate): Promise<void> {
  await replaceKeyOfConnection(
    getAccountConnection(),
    await storeExchangeKeyIfValid({ ...candidate, acct: getAccountConnection()?.acct }),
  );
  await syncLinkedAccountAfterRunningSync();
}

/**
 * Reads the whole history of the exchange account again, as the button "Загрузить историю заново" does. Errors are
 * ignored, because the exchange may be unavailable.
 */
export async function reloadExchangeHistory(): Promise<void> {
  await syncLinkedAccountAfterRunningSync({ history: true }).catch(() => {});
}

/** Returns when the open portfolio's account was last read successfully, or 0 if it never was. */
export const getAccountReadAt = (): number => getAccountConnection()?.lastOk ?? 0;

/**
 * Returns the imported deposits and withdrawals without a known price. They count at the closing price of their day.
 */
export const listUnpricedTransfers = (): { asset: string; at: number }[] =>
  engine
    .get()
    ?.ops.flatMap(({ api, asset, price, t }) => (api === 'move' && asset && !price ? { asset, at: t } : [])) ?? [];

/**
 * Returns the withdrawals that the app has added itself, because the account holds fewer units than its records
 * explain. The app has chosen the times of these withdrawals.
 */
export const listUnrecordedWithdrawals = (): { asset: string; units: number; at: number }[] =>
  engine
    .get()
    ?.ops.flatMap(({ api, asset, qty = 0, t }) => (api === 'gapout' && asset ? { asset, units: -qty, at: t } : [])) ??
  [];

/** Returns the coins of the open portfolio's account with their categories. Stablecoins are left out. */
export const listAccountCoins = (): { id: string; cat: string }[] =>
  engine.activeAssets().filter((asset) => asset.api && !engine.isStable(asset));

export const moveCoinToCategory = (id: string, cat: string): boolean => changeAssetCategory(id, cat);
