/**
 * Extracts the data that the user has entered, without what the app adds automatically on every device, such as daily
 * closing prices and the operations of linked accounts. When two devices differ, the user's changes win over automatic
 * ones.
 */
import { isImportedDay } from '../../diary/days/day-views';
import { CATEGORY_FIELDS } from '../../diary/document/operation-fields';
import { isFiniteNumber, isRecord, arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { hashCanonicalJson, isEqualCanonicalJson } from './canonical-json';
import { type BackupData, type PortfolioRecord, type UnknownRecord, omitKeys } from './backup-data';
import { sortPortfoliosById, omitAutomaticallyChangedData } from './fingerprint';

export const isImportedDayRecord = (day: unknown): boolean => isImportedDay(recordOrEmpty(day));

/**
 * Returns the fields of an operation that the user can change. For an operation read from a linked account, these are
 * only the categories.
 */
export function extractUserEnteredOperationFields(operation: unknown): UnknownRecord {
  const { api, ...fields } = recordOrEmpty(operation);
  return api ? Object.fromEntries(CATEGORY_FIELDS.map((field) => [field, fields[field]])) : recordOrEmpty(operation);
}

/**
 * Returns the fields of an asset without its logo and the price that a linked account has reported. The app updates
 * these by itself, so they don't count as the user's changes.
 */
export const extractUserEnteredAssetFields = (asset: unknown): UnknownRecord =>
  omitKeys(asset, ['logo', 'logoTried', 'apiPx']);

/**
 * Returns a stake without the parts that change automatically, such as the interest rate if it follows an exchange's
 * product.
 */
export function extractUserEnteredStakeFields(stake: unknown): UnknownRecord {
  const { src, log, ...own } = omitKeys(stake, ['endSeenAt']);
  const byHand = arrayOrEmpty(log).filter((change) => !recordOrEmpty(change)['auto']);
  const journal = byHand.length > 0 && { log: byHand };
  return isRecord(src)
    ? { ...omitKeys(own, ['apr', 'rates']), ...journal, src: omitKeys(src, ['checked', 'id', 'at']) }
    : { ...own, ...journal };
}

/**
 * Converts a price that was adjusted for share splits back to the price that the user set. The result is rounded to
 * nine significant digits, because the conversion isn't exact.
 */
function restoreSetPrice(price: unknown, units: unknown): unknown {
  return isFiniteNumber(price) ? Number((price * (isFiniteNumber(units) ? units : 1)).toPrecision(9)) : price;
}

/**
 * Returns the alert's fields as the user entered them, without the changes that the app made when the alert fired or a
 * share was split. For example, an alert that was switched off by its only firing is returned as enabled.
 */
export function extractUserEnteredAlertFields(alert: unknown): UnknownRecord {
  const { enabled, firedDay, repeat, value, units, asSet: kept } = recordOrEmpty(alert);
  const isSwitchedOffByFiring = !enabled && repeat === 'once' && Boolean(firedDay);
  const own = omitKeys(alert, ['lastFired', 'firedDay', 'fired', 'setAt', 'units', 'asSet']);
  return { ...own, enabled: isSwitchedOffByFiring || enabled, value: kept ?? restoreSetPrice(value, units) };
}

/** Returns a drawing with the prices that the user set, before the app adjusted them for share splits. */
export function extractUserEnteredDrawingFields(drawing: unknown): UnknownRecord {
  const { units, asSet: kept } = recordOrEmpty(drawing);
  const own = { ...omitKeys(drawing, ['setAt', 'units', 'asSet']), ...recordOrEmpty(kept) };
  const restorePoint = (one: unknown): unknown =>
    isRecord(one) ? { ...one, v: restoreSetPrice(one['v'], kept ? 1 : units) } : one;
  const { a, b, pts, off } = own;
  return {
    ...own,
    a: restorePoint(a),
    b: restorePoint(b),
    pts: arrayOrEmpty(pts).map(restorePoint),
    off: restoreSetPrice(off, kept ? 1 : units),
  };
}

/**
 * Returns when the user or a bot last used the demo account, in milliseconds; 0 if never. Liquidations and the later
 * execution of limit orders and stops don't count. Accounts from older versions don't store this time, so it is derived
 * from their entries.
 */
export function getDemoAccountLastUseTime(demoAccount: unknown): number {
  const { byHand, fills, moves, orders } = recordOrEmpty(demoAccount);
  const traded = arrayOrEmpty(fills)
    .map(recordOrEmpty)
    .find(({ type, liq }) => !liq && type !== 'limit' && type !== 'stop');
  const placed = arrayOrEmpty(orders)
    .map(recordOrEmpty)
    .filter(({ reduce, liq }) => !reduce && !liq);
  const moments = [byHand, traded?.['at'], recordOrEmpty(arrayOrEmpty(moves)[0])['at']];
  return Math.max(
    0,
    ...[...moments, ...placed.flatMap(({ at, movedAt }) => [at, movedAt])].map((at) => Number(at) || 0),
  );
}

/** Returns only the fields that identify a linked account. */
export function extractLinkedAccountIdentity(accountLink: unknown): UnknownRecord {
  const { ex, chain, addr, hint } = recordOrEmpty(accountLink);
  return { ex, chain, addr, hint };
}

export function extractUserEnteredData(portfolio: PortfolioRecord): UnknownRecord {
  const doc = omitAutomaticallyChangedData(portfolio);
  return {
    ...doc,
    settings: omitKeys(doc['settings'], ['closesGraded', 'preloadSeen']),
    // Imported days are kept without the exchange rates of currencies other than the ruble, because the app adds these
    // rates itself.
    days: arrayOrEmpty(doc['days'])
      .filter(isImportedDayRecord)
      .map((day) => omitKeys(day, ['fxs', 'fxb', 'fxAway'])),
    assets: arrayOrEmpty(doc['assets']).map(extractUserEnteredAssetFields),
    stakes: arrayOrEmpty(doc['stakes']).map(extractUserEnteredStakeFields),
    inflowEdits: { items: {}, extra: [], ...recordOrEmpty(doc['inflowEdits']) },
    api: extractLinkedAccountIdentity(doc['api']),
  };
}

const collectValues = (list: unknown, key: string): Set<unknown> =>
  new Set(arrayOrEmpty(list).map((one) => recordOrEmpty(one)[key]));

/**
 * Leaves out what a linked account has added automatically: all operations read from it, and the assets that are new
 * since `before`, with their new categories.
 */
function omitLinkedAccountData(
  { ops, assets, categories, ...own }: UnknownRecord,
  before: PortfolioRecord,
): UnknownRecord {
  const [knownAssetIds, knownCategories] = [
    collectValues(before.db['assets'], 'id'),
    collectValues(before.db['categories'], 'name'),
  ];
  const knownAssets = arrayOrEmpty(assets).filter((asset) => knownAssetIds.has(recordOrEmpty(asset)['id']));
  const categoriesOfNewAssets = collectValues(
    arrayOrEmpty(assets).filter((asset) => !knownAssets.includes(asset)),
    'cat',
  );
  return {
    ...own,
    ops: arrayOrEmpty(ops).filter((op) => !recordOrEmpty(op)['api']),
    // These fields are left out, because each device sets them itself when it reads a coin from the linked account.
    assets: knownAssets.map((asset) => omitKeys(asset, ['archived', 'api', 'createdAt', 'color'])),
    categories: arrayOrEmpty(categories).filter((one) => {
      const { name } = recordOrEmpty(one);
      return knownCategories.has(name) || !categoriesOfNewAssets.has(name);
    }),
  };
}

export function isPortfolioUnchangedByUser(before: PortfolioRecord, now: PortfolioRecord): boolean {
  const dataOf = (entry: PortfolioRecord): UnknownRecord =>
    now.db['api'] ? omitLinkedAccountData(extractUserEnteredData(entry), before) : extractUserEnteredData(entry);
  return isEqualCanonicalJson(dataOf(before), dataOf(now));
}

/**
 * Returns a fingerprint that changes only with the user's entries. A portfolio with a linked account is represented
 * only by its id, because the app fills it automatically.
 */
export function fingerprintUserEnteredData(backup: BackupData): string {
  return hashCanonicalJson(
    sortPortfoliosById(backup).map((entry) => (entry.db['api'] ? entry.id : extractUserEnteredData(entry))),
  );
}
