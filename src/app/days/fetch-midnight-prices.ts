/**
 * What was traded at the person's own midnight cost neither the close before nor the one afterwards: the quarter of an hour that ended
 * then tells. It is asked for once a share and night, where midnight lies within an exchange's session, and for metals.
 */
import type { KnownPrice } from '../../diary/days/merge-day-records';
import type { Asset, Day, EpochMilliseconds } from '../../diary/types';
import { native } from '../../foundation/native';
import { isOlderThan } from '../../foundation/time/age';
import { dayEndMs, dayNow } from '../../foundation/time/days';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import { waitAtMost, getBackoffDelay } from '../../foundation/time/waiting';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { pool } from '../../market/requests/job-pool';
import { copyPartialFlag, type StoredRow, toCandleRow } from '../../market/bars/candle-rows';
import { candles } from '../../market/candles';
import { isPriceMoving } from '../../market/shares/last-trade';
import { isExchangeOpen, findLastSession } from '../../market/shares/opening-hours';
import { getFuturesSymbol, getRecentPrice, fetchCandlesFromFutures, switchToFutures } from './futures-candles';
import { splitFactorSinceDay } from './split-adjustment';
import {
  MAX_MARKET_CLOSURE,
  estimatePriceAge,
  estimatePriceFromCandle,
  interpolateLinear,
  type EstimatedPrice,
} from './estimate-session-price';

/** So long do sources keep candles of each length. */
const KEPT = [
  ['15m', 15 * MINUTE, 55 * DAY],
  ['1h', HOUR, 700 * DAY],
  ['1D', DAY, Infinity],
] as const;
const ASK_AGAIN = 10 * MINUTE;
/** Who was silent is asked sooner at first. */
const TRY_AGAIN = MINUTE;
const AT_ONCE = 3;
/** A day closes then by what is known, and gets better later. */
const PATIENCE = 20_000;

/** In the units of the day on which it was told. `sure`: whether that was by a price that holds now. */
const told = new Map<string, KnownPrice & { on: Day; sure: boolean }>();
/** `failed`: so often in a row nobody has answered. */
const asked = new Map<string, { at: EpochMilliseconds; failed: number }>();
// Without a line nobody was asked.
QZ.on('net:online', () => asked.clear());
const nameOf = ({ tv }: Asset, midnight: EpochMilliseconds): string => `${tv} ${midnight}`;

export function getShareCandlesKey(share: Asset): string {
  return `${TRADINGVIEW}:${share.tv}`;
}

/** Since then a share may have been split: the answer is in today's units. */
export function getFetchedMidnightPrice(share: Asset, midnight: EpochMilliseconds): KnownPrice | null {
  const known = told.get(nameOf(share, midnight));
  if (!known) return null;
  const { p, final, at, on } = known;
  return { p: p / splitFactorSinceDay(candles.splits(getShareCandlesKey(share)), on), final, at };
}

const candlesOf = (midnight: EpochMilliseconds): (typeof KEPT)[number] =>
  KEPT.find(([, , kept]) => !isOlderThan(midnight, kept)) ?? KEPT[2];

/** Of earlier nights the device's own candles tell of a share, about as well. */
export const isTooOldForMinuteCandles = (midnight: EpochMilliseconds): boolean => candlesOf(midnight) !== KEPT[0];

/** Moscow's weekends are a part of Monday: of the nights between only the host's source tells, and no browser's. */
function isWithinSession(ticker: string, midnight: EpochMilliseconds): boolean {
  return (
    isExchangeOpen(ticker, midnight) ||
    (native.has('tvHistory') && (findLastSession(ticker, midnight)?.end ?? 0) > midnight)
  );
}

function isWanted(share: Asset, midnight: EpochMilliseconds): boolean {
  if (getFuturesSymbol(share)) return getRecentPrice(share) !== null;
  return !isTooOldForMinuteCandles(midnight) && isWithinSession(share.tv ?? '', midnight);
}

/** Only its source can tell what it cost then, and hasn't done so yet. */
export const isMidnightPriceMissing = (share: Asset, midnight: EpochMilliseconds): boolean =>
  isWanted(share, midnight) && !told.has(nameOf(share, midnight));

/** A metal's midnight is reckoned from its price of now, and that of the first quote may be an old one. */
const isSure = (share: Asset): boolean =>
  !getFuturesSymbol(share) || isPriceMoving(share.tv ?? '') || !isExchangeOpen(share.tv ?? '', Date.now());

function mayAsk(name: string): boolean {
  const { at = 0, failed = 0 } = asked.get(name) ?? {};
  return isOlderThan(at, failed > 0 ? getBackoffDelay(TRY_AGAIN, failed - 1, ASK_AGAIN) : ASK_AGAIN);
}

function isDue(share: Asset, midnight: EpochMilliseconds): boolean {
  if (!isWanted(share, midnight)) return false;
  const name = nameOf(share, midnight);
  const known = told.get(name);
  return !known?.final && (mayAsk(name) || (known?.sure === false && isSure(share)));
}

type Rows = StoredRow[] & { partial?: true };

async function rowsOf(
  share: Asset,
  tf: (typeof KEPT)[number][0],
  from: EpochMilliseconds,
  to: EpochMilliseconds,
): Promise<Rows> {
  if (getFuturesSymbol(share)) return fetchCandlesFromFutures(share, tf, from);
  try {
    const found = await candles.direct(candles.instrument(TRADINGVIEW, share.tv ?? ''), tf, from, to);
    return copyPartialFlag<Rows>(found.map(toCandleRow), found);
  } catch (error) {
    if (!switchToFutures(share)) throw error;
    return fetchCandlesFromFutures(share, tf, from);
  }
}

function priceAt(
  { tv = '' }: Asset,
  rows: Rows,
  length: EpochMilliseconds,
  midnight: EpochMilliseconds,
): EstimatedPrice | null {
  if (length < DAY) {
    const place = rows.findLastIndex(([t]) => t < midnight);
    const row = rows[place];
    if (!row) return null;
    // Until the next one nobody has traded. The last one that its source has yet may be an old one.
    const end = row[0] + length;
    const until = place + 1 < rows.length && !rows.partial ? midnight : end;
    return {
      p: interpolateLinear(row[1], row[4], (midnight - row[0]) / length),
      at: Math.min(until, midnight - estimatePriceAge(midnight - row[0], end - midnight)),
    };
  }
  const session = findLastSession(tv, midnight);
  const day = session && rows.findLast(([t]) => t <= Date.parse(session.date));
  return day ? estimatePriceFromCandle(day, session, midnight) : null;
}

/** Of all of them the source has candles of one length. */
async function ask(share: Asset, midnights: readonly EpochMilliseconds[]): Promise<void> {
  for (const name of midnights.map((midnight) => nameOf(share, midnight)))
    asked.set(name, { at: Date.now(), failed: (asked.get(name)?.failed ?? 0) + 1 });
  const [first, last] = [Math.min(...midnights), Math.max(...midnights)];
  const [tf, length] = candlesOf(first);
  const rows = await rowsOf(share, tf, first - MAX_MARKET_CLOSURE / 2, Math.min(Date.now(), last + HOUR) + 1);
  for (const midnight of midnights) {
    asked.set(nameOf(share, midnight), { at: Date.now(), failed: 0 });
    const known = priceAt(share, rows, length, midnight);
    const isOver = isOlderThan(midnight, HOUR) || rows.some(([t]) => t >= midnight);
    const sure = isSure(share);
    const final = isOver && !rows.partial && sure;
    if (known?.p) told.set(nameOf(share, midnight), { ...known, final, sure, on: dayNow() });
  }
}

interface Wanted {
  share: Asset;
  /** Its midnight is the one that ends it. */
  day: Day;
}

async function askAll(wanted: readonly Wanted[]): Promise<void> {
  const due = new Map<string, { share: Asset; midnights: EpochMilliseconds[] }>();
  for (const { share, day } of wanted) {
    const midnight = dayEndMs(day);
    if (!isDue(share, midnight)) continue;
    const name = `${share.tv} ${candlesOf(midnight)[0]}`;
    const group = due.get(name) ?? { share, midnights: [] };
    group.midnights.push(midnight);
    due.set(name, group);
  }
  await pool([...due.values()], AT_ONCE, ({ share, midnights }) => ask(share, midnights));
}

let asking: Promise<void> = Promise.resolve();

/** To be waited for before those midnights are asked about; whoever comes meanwhile waits for the same answers. Never fails. */
export async function fetchMidnightPrices(wanted: readonly Wanted[]): Promise<void> {
  asking = asking.then(() => askAll(wanted));
  await waitAtMost(PATIENCE, asking);
}
