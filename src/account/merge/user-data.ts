/**
 * What a person put into a record, apart from what the app writes there by itself: it prices, closes, fires, fills and
 * reads on every device. Only the first counts as a change when two devices differ.
 */
import { isReport } from '../../diary/days/day-views';
import { CATEGORY_FIELDS } from '../../diary/document/op-fields';
import { isNumber, isRecord, listOr, recordOr } from '../../foundation/untrusted';
import { digest, same } from './canonical';
import { type Copy, type Entry, type Loose, without } from './copy';
import { byId, stripped } from './fingerprint';

export const isImported = (day: unknown): boolean => isReport(recordOr(day));

/** Of what an account's readings tell, a person only says in which category it lies. */
export function opData(op: unknown): Loose {
  const { api, ...fields } = recordOr(op);
  return api ? Object.fromEntries(CATEGORY_FIELDS.map((field) => [field, fields[field]])) : recordOr(op);
}

/** Logos are looked for, and an exchange's prices noted, on every device. */
export const assetData = (asset: unknown): Loose => without(asset, ['logo', 'logoTried', 'apiPx']);

/** One that follows an exchange's product takes its rate, and notes that in its journal. */
export function stakeData(stake: unknown): Loose {
  const { src, log, ...own } = without(stake, ['endSeenAt']);
  const byHand = listOr(log).filter((change) => !recordOr(change)['auto']);
  const journal = byHand.length > 0 && { log: byHand };
  return isRecord(src)
    ? { ...without(own, ['apr', 'rates']), ...journal, src: without(src, ['checked', 'id']) }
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
export function alertData(rule: unknown): Loose {
  const { enabled, firedDay, repeat, value, units, asSet: kept } = recordOr(rule);
  const wentOff = !enabled && repeat === 'once' && Boolean(firedDay);
  const own = without(rule, ['lastFired', 'firedDay', 'fired', 'setAt', 'units', 'asSet']);
  return { ...own, enabled: wentOff || enabled, value: kept ?? asSet(value, units) };
}

/** So do a drawing's prices. */
export function drawingData(drawing: unknown): Loose {
  const { units, asSet: kept } = recordOr(drawing);
  const own = { ...without(drawing, ['setAt', 'units', 'asSet']), ...recordOr(kept) };
  const spot = (one: unknown): unknown => (isRecord(one) ? { ...one, v: asSet(one['v'], kept ? 1 : units) } : one);
  const { a, b, pts, off } = own;
  return { ...own, a: spot(a), b: spot(b), pts: listOr(pts).map(spot), off: asSet(off, kept ? 1 : units) };
}

/**
 * When a person, or a bot for them, last did something in the demo account; what a price fills, stops or liquidates there
 * is the app's. An account that an earlier version wrote tells it by its entries alone.
 */
export function lastByHand(paper: unknown): number {
  const { byHand, fills, moves, orders } = recordOr(paper);
  const traded = listOr(fills)
    .map(recordOr)
    .find(({ type, liq }) => !liq && type !== 'limit' && type !== 'stop');
  const placed = listOr(orders)
    .map(recordOr)
    .filter(({ reduce, liq }) => !reduce && !liq);
  const moments = [byHand, traded?.['at'], recordOr(listOr(moves)[0])['at']];
  return Math.max(
    0,
    ...[...moments, ...placed.flatMap(({ at, movedAt }) => [at, movedAt])].map((at) => Number(at) || 0),
  );
}

/** Which account it is; all else says how its readings went. */
export function linkData(link: unknown): Loose {
  const { ex, chain, addr, hint } = recordOr(link);
  return { ex, chain, addr, hint };
}

export function userData(entry: Entry): Loose {
  const doc = stripped(entry);
  return {
    ...doc,
    settings: without(doc['settings'], ['closesGraded', 'preloadSeen']),
    // The rates of further currencies are filled into imported days too.
    days: listOr(doc['days'])
      .filter(isImported)
      .map((day) => without(day, ['fxs', 'fxb', 'fxAway'])),
    assets: listOr(doc['assets']).map(assetData),
    stakes: listOr(doc['stakes']).map(stakeData),
    inflowEdits: { items: {}, extra: [], ...recordOr(doc['inflowEdits']) },
    api: linkData(doc['api']),
  };
}

const valuesOf = (list: unknown, key: string): Set<unknown> => new Set(listOr(list).map((one) => recordOr(one)[key]));

/** Its readings give an account's portfolio operations, coins, and a category for a new coin. */
function withoutReadings({ ops, assets, categories, ...own }: Loose, before: Entry): Loose {
  const [coins, parts] = [valuesOf(before.db['assets'], 'id'), valuesOf(before.db['categories'], 'name')];
  const known = listOr(assets).filter((asset) => coins.has(recordOr(asset)['id']));
  const homes = valuesOf(
    listOr(assets).filter((asset) => !known.includes(asset)),
    'cat',
  );
  return {
    ...own,
    ops: listOr(ops).filter((op) => !recordOr(op)['api']),
    // Each device that meets a coin makes its asset.
    assets: known.map((asset) => without(asset, ['archived', 'api', 'createdAt', 'color'])),
    categories: listOr(categories).filter((one) => {
      const { name } = recordOr(one);
      return parts.has(name) || !homes.has(name);
    }),
  };
}

/** Whether no person has changed the portfolio since. */
export function isAsLeft(before: Entry, now: Entry): boolean {
  const dataOf = (entry: Entry): Loose => (now.db['api'] ? withoutReadings(userData(entry), before) : userData(entry));
  return same(dataOf(before), dataOf(now));
}

/** Changes only with an entry made by hand: an exchange account's or a wallet's portfolio fills itself. */
export function userDataFingerprint(copy: Copy): string {
  return digest(byId(copy).map((entry) => (entry.db['api'] ? entry.id : userData(entry))));
}
