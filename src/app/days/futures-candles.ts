/**
 * Candles of metals and oil, calculated from futures contracts. In a browser, no data source offers candles of the
 * metals and oil themselves. The candles of the contract show how the price moved, and are scaled to the asset's
 * current price.
 */
import type { Asset, EpochMilliseconds } from '../../diary/types';
import { native } from '../../foundation/native';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { getTimeframeLengthMs } from '../../market/bars/timeframes';
import { yahoo, type YahooCandleRows } from '../../market/shares/yahoo';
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

/**
 * The TradingView symbols whose own candles couldn't be fetched since the app's start. If such a symbol stands for a
 * metal or for oil, the candles of a futures contract are used until the app is restarted. For other symbols, this set
 * has no effect.
 */
const tickersWithoutHostCandles = new Set<string | undefined>();

/**
 * The Yahoo Finance symbol of the futures contract whose candles replace those of a metal or of oil; null if the
 * asset's own candles are used.
 */
export function getSubstituteYahooFuturesSymbol({ tv = '' }: Asset): string | null {
  return (native.has('tvHistory') && !tickersWithoutHostCandles.has(tv) ? null : FUTURES[tv]) ?? null;
}

/**
 * Remembers that the asset's own candles couldn't be fetched. Returns whether those of a futures contract can be used
 * instead.
 */
export function switchToFuturesCandlesIfPossible(asset: Asset): boolean {
  tickersWithoutHostCandles.add(asset.tv);
  return getSubstituteYahooFuturesSymbol(asset) !== null;
}

/**
 * The asset's price; null if it is unknown or more than an hour old. The candles of the futures contract are scaled to
 * this price.
 */
export function getTradingViewPriceIfRecent({ tv = '' }: Asset): number | null {
  const { p, ts } = state.tvq[tv] ?? {};
  return p && !isOlderThan(ts, HOUR) ? p : null;
}

/** The price of the futures contract at the moment when the asset's own price was received. */
function getFuturePriceAt(rows: YahooCandleRows, timeframe: Timeframe, receivedAt: EpochMilliseconds): number {
  const [t = 0, openPrice = NaN, , , closePrice = NaN] = rows.findLast((row) => row[0] <= receivedAt) ?? [];
  return interpolateLinear(
    openPrice,
    closePrice,
    (receivedAt - t) / (Math.min(t + getTimeframeLengthMs(timeframe), Date.now()) - t),
  );
}

export async function fetchCandlesFromFutures(
  metalOrOil: Asset,
  timeframe: Timeframe,
  since: EpochMilliseconds,
): Promise<YahooCandleRows> {
  const rows = await yahoo.history(getSubstituteYahooFuturesSymbol(metalOrOil) ?? '', timeframe, since);
  const scale =
    (getTradingViewPriceIfRecent(metalOrOil) ?? NaN) /
    getFuturePriceAt(rows, timeframe, state.tvq[metalOrOil.tv ?? '']?.ts ?? 0);
  if (!(scale > 0)) return [];
  const scaled: YahooCandleRows = rows.map(([t, o, h, l, c]) => [t, o * scale, h * scale, l * scale, c * scale, null]);
  if (rows.partial) scaled.partial = true;
  return scaled;
}
