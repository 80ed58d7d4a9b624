/**
 * Stores the last prices of open positions. They are used until live prices have been received, and to close a position
 * whose pair or share is no longer traded.
 */
import { isOlderThan } from '../../foundation/time/age';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { store } from '../../foundation/store';
import { isPositive, recordOrEmpty } from '../../foundation/type-guards';
import { candleArchive } from '../../market/archive/device-archive';
import { TRADINGVIEW } from '../../market/archive/instruments';
import type { TimedPrice } from '../../market/archive/price-changes';
import { ex } from '../../market/ex';
import { tv } from '../../market/shares/tv';
import type { PaperAccount } from '../account/account';
import { getTradablePrice, splitInstrumentKey } from './prices';
import { isPriceAwaitingSplitCheck, isUnappliedSplitSuspected } from './split-guard';

const RECORD_NAME = 'qz-demo-prices';
const WRITE_INTERVAL = 10 * MINUTE;

const lastWrites = new Map<string, number>();

/** Stores the last price of an instrument, at most once in ten minutes. */
export function saveLastPriceAtIntervals(instrumentKey: string, price: number): void {
  if (!isOlderThan(lastWrites.get(instrumentKey), WRITE_INTERVAL)) return;
  lastWrites.set(instrumentKey, Date.now());
  const stored = store.loadAux(RECORD_NAME);
  store.saveAux(RECORD_NAME, { ...recordOrEmpty(stored), [instrumentKey]: { p: price, ts: Date.now() } });
}

function readStoredPrice(key: string): TimedPrice | null {
  const stored = store.loadAux(RECORD_NAME);
  const { p, ts } = recordOrEmpty(recordOrEmpty(stored)[key]);
  return isPositive(p) && isPositive(ts) ? { p, ts } : null;
}

/**
 * Returns the live price of a position or, until the first one has been received, the stored price. Null if there is
 * neither, or while the price is on hold because of a possible share split.
 */
export function getLiveOrStoredPositionPrice(instrumentKey: string): number | null {
  return (
    getTradablePrice(instrumentKey) ??
    (isPriceAwaitingSplitCheck(instrumentKey) ? null : (readStoredPrice(instrumentKey)?.p ?? null))
  );
}

/**
 * Whether an instrument probably has no usable price any more. For a coin, this means that most exchanges have
 * responded, but none with a price. For a share, it means that TradingView doesn't know the ticker, or that the share
 * was probably split and the app doesn't know the split.
 */
async function isNoLongerQuoted(account: PaperAccount, key: string): Promise<boolean> {
  const [source = '', symbol = ''] = splitInstrumentKey(key) ?? [];
  if (source === TRADINGVIEW) return tv.notFound[symbol] !== undefined || isUnappliedSplitSuspected(account, key);
  const { listings, failures, ...rest } = await ex.listings(source, symbol);
  const isPriced = listings.some(({ p }) => p !== null);
  return !('unsupported' in rest) && !isPriced && failures.length < ex.LIST.length / 2;
}

/**
 * Returns the last known price of an instrument that probably has no usable price any more, for example because it was
 * delisted. Null if it may still be traded, if no price is known, or if the last one is less than an hour old.
 */
export async function findLastPriceIfDelisted(
  account: PaperAccount,
  instrumentKey: string,
): Promise<TimedPrice | null> {
  if (!(await isNoLongerQuoted(account, instrumentKey))) return null;
  const lastFill = account.d.fills.find((fill) => fill.key === instrumentKey);
  // Daily candles of a share aren't used, because they may count in other units than the position after a split.
  const lastCandle = instrumentKey.startsWith(TRADINGVIEW) ? null : candleArchive.getRows(instrumentKey, '1D').at(-1);
  const candidates = [
    readStoredPrice(instrumentKey),
    lastFill && { p: lastFill.price, ts: lastFill.at },
    lastCandle && { p: lastCandle[4], ts: lastCandle[0] },
  ];
  const last = candidates.reduce<TimedPrice | null>(
    (newest, candidate) => (candidate && candidate.ts > (newest?.ts ?? 0) ? candidate : newest),
    null,
  );
  return last && isOlderThan(last.ts, HOUR) ? last : null;
}
