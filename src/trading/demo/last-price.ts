/** The way out of a position that nobody quotes any more: exchanges close pairs, and shares leave theirs. */
import { isOlderThan } from '../../foundation/time/age';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { store } from '../../foundation/store';
import { isPositive, recordOrEmpty } from '../../foundation/type-guards';
import { candleArchive } from '../../market/archive/device-archive';
import { TRADINGVIEW } from '../../market/archive/instruments';
import type { TimedPrice } from '../../market/archive/price-changes';
import { ex } from '../../market/ex';
import { tv } from '../../market/shares/tv';
import type { Account } from '../account/account';
import { livePrice, splitInstrumentKey } from './prices';
import { isPriceOnHold, isInOldUnits } from './split-guard';

/** What this device was told of the positions; a price from before the app was closed is nowhere else. */
const FILE = 'qz-demo-prices';
const WRITE_EVERY = 10 * MINUTE;

const writtenAt = new Map<string, number>();

export function saveLastPrice(key: string, price: number): void {
  if (!isOlderThan(writtenAt.get(key), WRITE_EVERY)) return;
  writtenAt.set(key, Date.now());
  const stored = store.loadAux(FILE);
  store.saveAux(FILE, { ...recordOrEmpty(stored), [key]: { p: price, ts: Date.now() } });
}

function remembered(key: string): TimedPrice | null {
  const stored = store.loadAux(FILE);
  const { p, ts } = recordOrEmpty(recordOrEmpty(stored)[key]);
  return isPositive(p) && isPositive(ts) ? { p, ts } : null;
}

/** What a position is worth, also before the first quote since the start. */
export function getLastKnownPrice(key: string): number | null {
  return livePrice(key) ?? (isPriceOnHold(key) ? null : (remembered(key)?.p ?? null));
}

/** Most exchanges have answered, and none of them trades it. A silent source alone says nothing. */
async function isUnquoted(account: Account, key: string): Promise<boolean> {
  const [source = '', symbol = ''] = splitInstrumentKey(key) ?? [];
  if (source === TRADINGVIEW) return tv.notFound[symbol] !== undefined || isInOldUnits(account, key);
  const { listings, failures, ...rest } = await ex.listings(source, symbol);
  const isPriced = listings.some(({ p }) => p !== null);
  return !('unsupported' in rest) && !isPriced && failures.length < ex.LIST.length / 2;
}

/** Null while there may still be a price to trade at. */
export async function lastPrice(account: Account, key: string): Promise<TimedPrice | null> {
  if (!(await isUnquoted(account, key))) return null;
  const made = account.d.fills.find((fill) => fill.key === key);
  // Of a share that was split they may count in other units than the position does.
  const day = key.startsWith(TRADINGVIEW) ? null : candleArchive.rows(key, '1D').at(-1);
  const known = [remembered(key), made && { p: made.price, ts: made.at }, day && { p: day[4], ts: day[0] }];
  const last = known.reduce<TimedPrice | null>(
    (newest, one) => (one && one.ts > (newest?.ts ?? 0) ? one : newest),
    null,
  );
  return last && isOlderThan(last.ts, HOUR) ? last : null;
}
