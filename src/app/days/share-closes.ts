/** The closes of shares in dollars, in the units in which the diary counted on that day. */
import type { MissingClose } from '../../diary/days/close-day';
import { type KnownPrice, type KnownClose, getKnownPrice, getKnownRate } from '../../diary/days/merge-day-records';
import { adjustPriceForSplits } from '../../diary/days/price-on-day';
import { findLastIndexUpTo } from '../../diary/document/search-by-day';
import { getExchangeRate, type DayExchangeRates } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { Asset, Day, DayRecord, EpochMilliseconds } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { isOlderThan } from '../../foundation/time/age';
import { addDays, dayNow } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { ignoreFailure } from '../../foundation/time/waiting';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { isSplitSizedJump } from '../../market/archive/splits';
import { candles } from '../../market/candles';
import { tv } from '../../market/shares/tv';
import type { Instrument } from '../../market/types';
import { fetchCloseBeforeArchive } from './before-archive';
import { getMidnightPrice } from './midnight-prices';
import { getShareCandlesKey, fetchMidnightPrices } from './fetch-midnight-prices';
import { fetchPastRates } from '../rates/past-rates';
import {
  isUnadjustedPrice,
  findReferencePrice,
  splitFactorSinceDay,
  type SplitAdjustment,
  getSplitAdjustment,
} from './split-adjustment';

const ASK_AGAIN = 10 * MINUTE;

const ratesFailedAt = new Map<string, EpochMilliseconds>();
QZ.on('net:online', () => ratesFailedAt.clear());

/**
 * Whether a past price may be in other units than the diary's: the share's splits haven't been fetched yet, and the
 * price is far from what the diary knows.
 */
function isUnread(share: Asset, day: Day, p: number): boolean {
  if (candles.knowsSplits(getShareCandlesKey(share)) || day >= addDays(dayNow(), -1)) return false;
  const known = engine.worthOn(share.id, day);
  return known > 0 && isSplitSizedJump(p, known);
}

/**
 * Converts a close in dollars from today's units to those in which the diary counted on its day. Null while the units
 * are uncertain.
 */
function inOwnUnits(
  share: Asset,
  day: Day,
  { p, ...told }: KnownPrice,
  { enteredFactor: counted, isConfirmed: isTold }: SplitAdjustment,
): KnownPrice | null {
  // A quote may not take the split into account yet.
  const own =
    told.final && isTold ? p * counted : adjustPriceForSplits(requireComputedDiary(), share.id, p * counted, day);
  return isUnread(share, day, own) ? null : { ...told, p: own };
}

/** The share's price at the end of a day in dollars, at the rates of that day; null when it is unknown. */
export function getShareCloseInDollars(share: Asset, day: Day, rates: DayExchangeRates): KnownPrice | null {
  const units = unitsOfShare(share.id, day);
  // If a split hasn't been entered, it takes longer to find out in which units the diary counts.
  const known = units.left === 1 ? getMidnightPrice(share, day) : null;
  if (!known) return null;
  const { p, cur } = tv.inWhole(known.p, share.cur);
  const rate = cur === 'USD' ? 1 : getExchangeRate(rates, cur);
  return rate ? inOwnUnits(share, day, { ...known, p: p / rate }, units) : null;
}

function isNewShare({ src, key, assetId }: Instrument): boolean {
  return src === TRADINGVIEW && Boolean(assetId) && candles.settledTo(key, '1D') === 0;
}

/** Fetches the candles of a share that has none yet, without waiting for the next regular run. */
export function syncNewShareCandles(): void {
  const share = candles.instruments().find(isNewShare);
  if (!share) return;
  // A run that has already started doesn't include the new share.
  const free = candles.syncing() ? candles.sync() : Promise.resolve();
  ignoreFailure(free.then(() => candles.sync({ only: share.key })));
}

/**
 * Finds past exchange rates of the dollar: a day's stored rate, else one from a data source. For closed days in a
 * currency that the diary uses nothing is fetched here, because `fx-history.ts` fills in their missing rates.
 */
async function ratesOn(code: string, days: readonly Day[]): Promise<(day: Day) => number | null> {
  const doc = engine.get();
  // The record is looked up each time, because a day whose rate has changed is a new record.
  const recordOf = (day: Day): DayRecord | null => {
    const last = doc?.days[findLastIndexUpTo(doc.days, day)];
    return last?.d === day ? last : null;
  };
  const ownRate = (day: Day): number | null => {
    const record = recordOf(day);
    return code === 'USD' ? 1 : ((record && getKnownRate(record, code)?.rate) ?? null);
  };
  const isOpen = (day: Day): boolean => recordOf(day) !== null && engine.fiatCodes().includes(code);
  const unknown = [...new Set(days)].filter((day) => !ownRate(day) && !isOpen(day)).toSorted();
  const mayAsk = unknown.length > 0 && isOlderThan(ratesFailedAt.get(code), ASK_AGAIN);
  const past = mayAsk ? await fetchPastRates(code, unknown) : null;
  if (past && past.size < unknown.length) ratesFailedAt.set(code, Date.now());
  return (day) => ownRate(day) ?? past?.get(day)?.rate ?? null;
}

/** `p` is in the share's own currency and today's units. */
interface Close extends KnownClose {
  cur: string;
}

function closeOn(id: string, d: Day): Close[] {
  const share = engine.asset(id);
  const known = share && getMidnightPrice(share, d);
  return known ? [{ ...known, d, id, ...tv.inWhole(known.p, share.cur) }] : [];
}

function unitsOfShare(id: string, day: Day): SplitAdjustment {
  const share = engine.asset(id);
  return getSplitAdjustment(id, share ? candles.splits(getShareCandlesKey(share)) : [], day);
}

/**
 * A close from before a split, with the last purchase up to that day. The purchase price shows in which units the diary
 * counts.
 */
interface Doubt {
  bought: number;
  thatDay: Close;
  since: SplitAdjustment;
}

/** Null when there is nothing to check; undefined while the share's market price on the day of purchase isn't known. */
async function doubtOf({ id, d }: Close): Promise<Doubt | null | undefined> {
  const share = engine.asset(id);
  const op = unitsOfShare(id, d).left === 1 ? null : findReferencePrice(id, d);
  if (!share || !op) return null;
  const [thatDay] = closeOn(id, op.d);
  if (thatDay) return { bought: op.price, thatDay, since: unitsOfShare(id, op.d) };
  const older = await fetchCloseBeforeArchive(share, op.d);
  if (!older) return older;
  const close: Close = { d: op.d, id, final: true, ...tv.inWhole(older.p, share.cur) };
  return { bought: op.price, thatDay: close, since: getSplitAdjustment(id, older.splits, op.d) };
}

/**
 * Prepares closes in dollars. The returned function converts them when it is called, because a day's exchange rate may
 * change in the meantime.
 */
async function inDollars(missing: readonly MissingClose[]): Promise<() => KnownClose[]> {
  const found = missing.flatMap(({ d, id, seen }) => closeOn(id, d).filter(({ final, at }) => final || at || !seen));
  const checked = await Promise.all(found.map(async (close) => ({ close, doubt: await doubtOf(close) })));
  const closes = checked.filter(({ doubt: splitCheck }) => splitCheck !== undefined);
  const codes = [...new Set(closes.map(({ close }) => close.cur))];
  const daysIn = (code: string): Day[] =>
    closes.flatMap(({ close, doubt: splitCheck }) =>
      close.cur === code ? [close.d, ...(splitCheck ? [splitCheck.thatDay.d] : [])] : [],
    );
  const rates = new Map(
    await Promise.all(codes.map(async (code) => [code, await ratesOn(code, daysIn(code))] as const)),
  );
  const toDollars = ({ cur, d, p }: Close): number => p / (rates.get(cur)?.(d) ?? 0);
  return () =>
    closes.flatMap(({ close, doubt: splitCheck }) => {
      const { d, id, final, at } = close;
      const share = engine.asset(id);
      if (!share || !rates.get(close.cur)?.(d)) return [];
      const units = unitsOfShare(id, d);
      const isUnadjusted = (): boolean =>
        splitCheck
          ? isUnadjustedPrice(
              splitCheck.bought,
              toDollars(splitCheck.thatDay) * splitCheck.since.enteredFactor,
              splitCheck.since.left,
            )
          : units.enteredFactor !== 1;
      const p = toDollars(close) * (units.left !== 1 && isUnadjusted() ? units.left : 1);
      const known = inOwnUnits(share, d, { p, final, at }, units);
      return known ? [{ d, id, ...known }] : [];
    });
}

/** Fetches missing closes. The returned function gives those that were found. */
export async function fetchShareCloses(missing: readonly MissingClose[]): Promise<() => KnownClose[]> {
  await fetchMidnightPrices(
    missing.flatMap(({ d, id }) => {
      const share = engine.asset(id);
      return share ? [{ share, day: d }] : [];
    }),
  );
  return inDollars(missing);
}

/** What a share cost at the end of a day, in its own currency and in units of that day. Later splits aren't applied. */
export async function fetchUnadjustedClose(share: Asset, day: Day): Promise<{ p: number; cur: string } | null> {
  await fetchMidnightPrices([{ share, day }]);
  const stored = getMidnightPrice(share, day);
  const close = stored
    ? { p: stored.p, splits: candles.splits(getShareCandlesKey(share)) }
    : await fetchCloseBeforeArchive(share, day);
  return close ? tv.inWhole(close.p * splitFactorSinceDay(close.splits, day), share.cur) : null;
}

/** The state of the diary and its splits at the last check, and when an exchange rate was missing. */
let looked: { at: string; missedAt?: EpochMilliseconds } = { at: '' };

/**
 * Stored closes from before a split, or from before the user entered it. They may be in other units than the purchases,
 * if the split became known after they were stored or the purchase was entered again since.
 */
function closesBeforeSplits(): KnownClose[] {
  const doc = engine.get();
  const split = (doc?.assets ?? []).flatMap((asset) => {
    const last = engine.isTv(asset) ? candles.splits(getShareCandlesKey(asset)).at(-1) : null;
    if (!last) return [];
    const putIn = requireComputedDiary().index.units.getSplits(asset.id);
    const days = [new Date(last[0]).toISOString().slice(0, 10), ...putIn.map(({ d }) => d)];
    return [{ id: asset.id, until: days.toSorted().at(-1) ?? '' }];
  });
  const now = `${engine.rev()} ${JSON.stringify(split)}`;
  const again = now !== looked.at || (looked.missedAt && isOlderThan(looked.missedAt, ASK_AGAIN));
  if (!doc || split.length === 0 || !again) return [];
  looked = { at: now };
  return split.flatMap(({ id, until }) =>
    doc.days.flatMap((day) => {
      const known = day.src === 'auto' && day.d < until ? getKnownPrice(day, id) : null;
      return known ? [{ d: day.d, id, ...known }] : [];
    }),
  );
}

const nameOf = ({ d, id }: MissingClose): string => `${d} ${id}`;

/**
 * Finds stored closes that are in the wrong units because of a split. The returned function gives the corrected ones.
 */
export async function fetchSplitCorrectedCloses(): Promise<() => KnownClose[]> {
  const stored = closesBeforeSplits();
  const closes = await inDollars(stored);
  return () => {
    const right = new Map(closes().map((close) => [nameOf(close), close]));
    if (stored.some((close) => !right.has(nameOf(close)))) looked.missedAt = Date.now();
    const wrong = stored.filter((close) => isSplitSizedJump(close.p, (right.get(nameOf(close)) ?? close).p));
    return wrong.flatMap((close) => right.get(nameOf(close)) ?? []);
  };
}
