/**
 * Metals and oil trade all night, and no browser has their candles. Those of the same metal's future tell how far they moved: the
 * price of now goes back the way that the future has come.
 */
import type { Asset, EpochMilliseconds } from '../../diary/types';
import { native } from '../../foundation/native';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { getTimeframeLength } from '../../market/bars/timeframes';
import { yahoo, type YahooRows } from '../../market/shares/yahoo';
import type { Timeframe } from '../../market/types';
import { state } from '../state';
import { interpolateLinear } from './estimate-session-price';

const FUTURES: Readonly<Record<string, string | undefined>> = {
  'TVC:GOLD': 'GC=F',
  'OANDA:XAUUSD': 'GC=F',
  'TVC:SILVER': 'SI=F',
  'OANDA:XAGUSD': 'SI=F',
  'TVC:UKOIL': 'BZ=F',
  'TVC:USOIL': 'CL=F',
};

/** Those of which the host has told no candles either. */
const untold = new Set<string | undefined>();

/** Null for whatever has candles of its own. */
export function getFuturesSymbol({ tv = '' }: Asset): string | null {
  return (native.has('tvHistory') && !untold.has(tv) ? null : FUTURES[tv]) ?? null;
}

/** Whether its future tells what its own candles would have. */
export function switchToFutures(asset: Asset): boolean {
  untold.add(asset.tv);
  return getFuturesSymbol(asset) !== null;
}

/** The future tells only the way, so there has to be a price of now. */
export function getRecentPrice({ tv = '' }: Asset): number | null {
  const { p, ts } = state.tvq[tv] ?? {};
  return p && !isOlderThan(ts, HOUR) ? p : null;
}

/** What the future cost when the metal's price was heard: whoever has just woken up still has that of before. */
function priceThen(rows: YahooRows, tf: Timeframe, heard: EpochMilliseconds): number {
  const [t = 0, opened = NaN, , , closed = NaN] = rows.findLast((row) => row[0] <= heard) ?? [];
  return interpolateLinear(opened, closed, (heard - t) / (Math.min(t + getTimeframeLength(tf), Date.now()) - t));
}

export async function fetchCandlesFromFutures(
  metal: Asset,
  tf: Timeframe,
  from: EpochMilliseconds,
): Promise<YahooRows> {
  const rows = await yahoo.history(getFuturesSymbol(metal) ?? '', tf, from);
  const times = (getRecentPrice(metal) ?? NaN) / priceThen(rows, tf, state.tvq[metal.tv ?? '']?.ts ?? 0);
  if (!(times > 0)) return [];
  const along: YahooRows = rows.map(([t, o, h, l, c]) => [t, o * times, h * times, l * times, c * times, null]);
  if (rows.partial) along.partial = true;
  return along;
}
