/** Whether the portfolio's value is complete enough for alerts, and whether it is comparable with earlier values. */
import { hasUnclosedDaysBefore } from '../../app/days/pending-today-change';
import { getStockInstrumentKey } from '../../app/days/fetch-midnight-prices';
import { isRateStale } from '../../app/rates/pending-rates';
import { state } from '../../app/state';
import { getAssetCurrency } from '../../diary/document/asset-currency';
import { isNonDollarFiat } from '../../diary/document/currencies';
import { engine } from '../../diary/engine';
import { getOpenPortfolioId } from '../../diary/opening/open-diary';
import type { LiveView, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { getToday } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { candles } from '../../market/candles';
import { hashText } from '../rules/hash';
import { getFreshPriceInDollars, isHeldStockSplitSuspected } from './fresh-prices';

/** How long alerts on the portfolio wait for missing prices and for data on share splits. */
const MISSING_DATA_TIMEOUT = 2 * MINUTE;
/** How long alerts on today's change wait until all earlier days have their closing prices. */
const DAY_CLOSE_TIMEOUT = 10 * MINUTE;

let missingSince = new Map<string, EpochMilliseconds>();
let unclosedDay = { dayKey: '', since: 0 };
let cachedLedgerSignature = { rev: -1, signature: '' };

/**
 * Lists what the portfolio's value still lacks: current prices of held assets, their exchange rates, and the splits of
 * held shares, which may not be loaded yet.
 */
function findMissingData(live: LiveView): string[] {
  const missing = Object.keys(live.a).flatMap((id) => {
    const asset = engine.asset(id);
    if (asset?.kind !== 'market') return [];
    const currency = getAssetCurrency(asset);
    const isQuotedByTradingView = engine.isTv(asset);
    return [
      !getFreshPriceInDollars(asset) && id,
      isQuotedByTradingView && !candles.knowsSplits(getStockInstrumentKey(asset)) && `splits of ${id}`,
      isQuotedByTradingView && isNonDollarFiat(currency) && isRateStale(currency) && `rate of ${currency}`,
    ].filter((one) => one !== false);
  });
  missingSince = new Map(missing.map((one) => [one, missingSince.get(one) ?? Date.now()]));
  return missing;
}

/**
 * Whether the portfolio's value can be used for alerts: no data are missing, and no share is suspected of an unknown
 * split. Alerts stop waiting for missing data after `MISSING_DATA_TIMEOUT`.
 */
export function isPortfolioValueReady(live: LiveView): boolean {
  const isPriced = findMissingData(live).every((one) => isOlderThan(missingSince.get(one), MISSING_DATA_TIMEOUT));
  return isPriced && !Object.entries(live.a).some(([id, held]) => isHeldStockSplitSuspected(engine.asset(id), held));
}

/**
 * Whether the change of the day is still unknown, because earlier days aren't closed or because prices or exchange
 * rates are missing. If the earlier days can't be closed within `DAY_CLOSE_TIMEOUT`, alerts use the change since the
 * last closed day.
 */
export function isWaitingForUnclosedDays({ d }: LiveView): boolean {
  const isOpen = hasUnclosedDaysBefore(d);
  const dayKey = isOpen ? `${getOpenPortfolioId()}:${d}` : '';
  if (unclosedDay.dayKey !== dayKey) unclosedDay = { dayKey, since: Date.now() };
  // The view's day isn't today if the view was made just before midnight. It then has the figures of yesterday.
  return state.catchingUp || d !== getToday() || (isOpen && !isOlderThan(unclosedDay.since, DAY_CLOSE_TIMEOUT));
}

function getLedgerSignature(): string {
  if (cachedLedgerSignature.rev === engine.rev()) return cachedLedgerSignature.signature;
  const { ops = [], stakes = [], baseline, assets = [] } = engine.get() ?? {};
  const held = engine.qtyNow();
  const sources = assets.filter(({ id }) => held[id]).map(({ source, sym, tv, cur }) => [source, sym, tv, cur]);
  const signature = `${ops.length}:${hashText(JSON.stringify([ops, stakes, baseline, sources]))}`;
  cachedLedgerSignature = { rev: engine.rev(), signature };
  return signature;
}

/** When each held share was last split, as far as it is known. */
function listLastSplitTimes(live: LiveView): (number | undefined)[] {
  const held = Object.keys(live.a).flatMap((id) => engine.asset(id) ?? []);
  return held.filter(engine.isTv).map((share) => candles.splits(getStockInstrumentKey(share)).at(-1)?.[0]);
}

/**
 * Returns a text that changes when the portfolio's value may have changed for another reason than the market, for
 * example a deposit, a correction, an asset's first price, another source of an exchange rate, or a split that has
 * become known.
 */
export function getPortfolioContentFingerprint(live: LiveView): string {
  const rateSources = engine.fiatCodes().flatMap((code) => Object.values(engine.fiatCfg(code)));
  return [getLedgerSignature(), findMissingData(live), listLastSplitTimes(live), rateSources].join(':');
}
