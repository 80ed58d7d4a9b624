/**
 * What a person put into a record, apart from what the app writes there by itself: it prices, closes, fires, fills and
 * reads on every device. Only the first counts as a change when two devices differ.
 */
import { isReportedDay } from '../../diary/days/day-views';
import { CATEGORY_FIELDS } from '../../diary/document/operation-fields';
import { isNumber, isRecord, arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { hashCanonicalJson, same } from './canonical-json';
import { type BackupData, type PortfolioRecord, type UnknownRecord, omitKeys } from './backup-data';
import { byId, extractComparableData } from './fingerprint';

export const isImportedDayRecord = (day: unknown): boolean => isReportedDay(recordOrEmpty(day));

/** Of what an account's readings tell, a person only says in which category it lies. */
export function extractUserOpData(op: unknown): UnknownRecord {
  const { api, ...fields } = recordOrEmpty(op);
  return api ? Object.fromEntries(CATEGORY_FIELDS.map((field) => [field, fields[field]])) : recordOrEmpty(op);
}

/** Logos are looked for, and an exchange's prices noted, on every device. */
export const extractUserAssetData = (asset: unknown): UnknownRecord => omitKeys(asset, ['logo', 'logoTried', 'apiPx']);

/** One that follows an exchange's product takes its rate, and notes that in its journal. */
export function extractUserStakeData(stake: unknown): UnknownRecord {
  const { src, log, ...own } = omitKeys(stake, ['endSeenAt']);
  const byHand = arrayOrEmpty(log).filter((change) => !recordOrEmpty(change)['auto']);
  const journal = byHand.length > 0 && { log: byHand };
  return isRecord(src)
    ? { ...omitKeys(own, ['apr', 'rates']), ...journal, src: omitKeys(src, ['checked', 'id']) }
    : { ...own, ...journal };
}

/** A price as the person set it, to so many digits as a division and its undoing leave: a share's split has changed it since. */
function asSet(price: unknown, units: unknown): unknown {
  return isNumber(price) ? Number((price * (isNumber(units) ? units : 1)).toPrecision(9)) : price;
}

/**
 * A rule that fires notes when, and one that is to fire once goes off. Switched on again, it has forgotten the day. Its
 * price follows a share's split.
 */
export function extractUserAlertData(rule: unknown): UnknownRecord {
  const { enabled, firedDay, repeat, value, units, asSet: kept } = recordOrEmpty(rule);
  const wentOff = !enabled && repeat === 'once' && Boolean(firedDay);
  const own = omitKeys(rule, ['lastFired', 'firedDay', 'fired', 'setAt', 'units', 'asSet']);
  return { ...own, enabled: wentOff || enabled, value: kept ?? asSet(value, units) };
}

/** So do a drawing's prices. */
export function extractUserDrawingData(drawing: unknown): UnknownRecord {
  const { units, asSet: kept } = recordOrEmpty(drawing);
  const own = { ...omitKeys(drawing, ['setAt', 'units', 'asSet']), ...recordOrEmpty(kept) };
  const spot = (one: unknown): unknown => (isRecord(one) ? { ...one, v: asSet(one['v'], kept ? 1 : units) } : one);
  const { a, b, pts, off } = own;
  return { ...own, a: spot(a), b: spot(b), pts: arrayOrEmpty(pts).map(spot), off: asSet(off, kept ? 1 : units) };
}

/**
 * When a person, or a bot for them, last did something in the demo account; what a price fills, stops or liquidates there
 * is the app's. An account that an earlier version wrote tells it by its entries alone.
 */
export function getLastManualActionTime(paper: unknown): number {
  const { byHand, fills, moves, orders } = recordOrEmpty(paper);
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

/** Which account it is; all else says how its readings went. */
export function extractLinkIdentity(link: unknown): UnknownRecord {
  const { ex, chain, addr, hint } = recordOrEmpty(link);
  return { ex, chain, addr, hint };
}

export function extractUserData(entry: PortfolioRecord): UnknownRecord {
  const doc = extractComparableData(entry);
  return {
    ...doc,
    settings: omitKeys(doc['settings'], ['closesGraded', 'preloadSeen']),
    // The rates of further currencies are filled into imported days too.
    days: arrayOrEmpty(doc['days'])
      .filter(isImportedDayRecord)
      .map((day) => omitKeys(day, ['fxs', 'fxb', 'fxAway'])),
    assets: arrayOrEmpty(doc['assets']).map(extractUserAssetData),
    stakes: arrayOrEmpty(doc['stakes']).map(extractUserStakeData),
    inflowEdits: { items: {}, extra: [], ...recordOrEmpty(doc['inflowEdits']) },
    api: extractLinkIdentity(doc['api']),
  };
}

const valuesOf = (list: unknown, key: string): Set<unknown> =>
  new Set(arrayOrEmpty(list).map((one) => recordOrEmpty(one)[key]));

/** Its readings give an account's portfolio operations, coins, and a category for a new coin. */
function withoutReadings({ ops, assets, categories, ...own }: UnknownRecord, before: PortfolioRecord): UnknownRecord {
  const [coins, parts] = [valuesOf(before.db['assets'], 'id'), valuesOf(before.db['categories'], 'name')];
  const known = arrayOrEmpty(assets).filter((asset) => coins.has(recordOrEmpty(asset)['id']));
  const homes = valuesOf(
    arrayOrEmpty(assets).filter((asset) => !known.includes(asset)),
    'cat',
  );
  return {
    ...own,
    ops: arrayOrEmpty(ops).filter((op) => !recordOrEmpty(op)['api']),
    // Each device that meets a coin makes its asset.
    assets: known.map((asset) => omitKeys(asset, ['archived', 'api', 'createdAt', 'color'])),
    categories: arrayOrEmpty(categories).filter((one) => {
      const { name } = recordOrEmpty(one);
      return parts.has(name) || !homes.has(name);
    }),
  };
}

/** Whether no person has changed the portfolio since. */
export function isUnchangedByUser(before: PortfolioRecord, now: PortfolioRecord): boolean {
  const dataOf = (entry: PortfolioRecord): UnknownRecord =>
    now.db['api'] ? withoutReadings(extractUserData(entry), before) : extractUserData(entry);
  return same(dataOf(before), dataOf(now));
}

/** Changes only with an entry made by hand: an exchange account's or a wallet's portfolio fills itself. */
export function fingerprintUserData(copy: BackupData): string {
  return hashCanonicalJson(byId(copy).map((entry) => (entry.db['api'] ? entry.id : extractUserData(entry))));
}
