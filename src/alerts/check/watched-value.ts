/**
 * The current value that a rule on sharp moves watches: a price, an index, the ruble's rate or the portfolio's value.
 */
import { selectQuoteTicker } from '../../app/quotes/quote-display';
import { state } from '../../app/state';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { type LatestRate, getLatestExchangeRate } from '../../diary/document/currencies';
import { engine } from '../../diary/engine';
import { getOpenPortfolioId } from '../../diary/opening/open-diary';
import type { Asset, LiveView } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { getRuleAssetOrSubstitute, findMarketIndexOfRule, hasNonDollarQuote } from '../rules/rule-subject';
import { isPortfolioValueReady, getPortfolioContentFingerprint } from './portfolio-readiness';
import { isPriceFresh, findLatestPriceEntry } from './fresh-prices';
import { PORTFOLIO_SERIES_PREFIX, RUBLE_SERIES_KEY } from './watched-value-samples';
import { adjustLiveViewForMissedSplits } from './adjust-for-splits';

export interface WatchedValue {
  /** The key under which the value's samples are recorded. */
  key: string;
  /**
   * Identifies what the value is based on: the market, the source of the exchange rate, or the portfolio's holdings.
   * The difference between values with different sources doesn't count, because it may have another reason than a move
   * of the market.
   */
  source: string;
  value: number;
  /** The price of one unit of the value in dollars. Missing if the value is shown as it is. */
  usd?: number;
  /**
   * The market whose one-minute candles show the earlier course of the value, in addition to the recorded samples.
   * Missing if no market has comparable candles, for example for the portfolio's value.
   */
  market?: { src: string; sym: string };
}

/**
 * An exchange rate of the ruble that is older than this isn't used for alerts on sharp moves. The limit is longer than
 * for market prices, because exchange rates are requested less often. The central bank's official rate has a limit of
 * its own.
 */
const MAX_EXCHANGER_QUOTE_AGE = 30 * MINUTE;
const MAX_OFFICIAL_RATE_AGE = 4 * HOUR;

function getCandleMarket(asset: Asset): WatchedValue['market'] {
  const { source = '', sym, tv = '' } = asset;
  if (engine.isTv(asset)) return { src: 'tv', sym: tv };
  return sym ? { src: ex.is(source) ? source : DEFAULT_EXCHANGE, sym } : undefined;
}

/**
 * Whether the app stores one-minute candles of the asset, as it does for all held assets and for those in the quote
 * list.
 */
export function hasStoredMinuteCandles(asset: Asset): boolean {
  const market = getCandleMarket(asset);
  if (!market) return false;
  const { key } = candles.instrument(market.src, market.sym);
  return candles.instruments().some((instrument) => instrument.key === key);
}

function getWatchedAssetPrice(rule: StoredAlertRule): WatchedValue | null {
  const asset = getRuleAssetOrSubstitute(rule);
  const price = asset && findLatestPriceEntry(asset);
  if (!asset || !price?.p || !isPriceFresh(price.ts)) return null;
  const market = getCandleMarket(asset);
  const key = `${market?.src}:${market?.sym}`;
  const [split] = candles.splits(key).at(-1) ?? [];
  // A share's price is compared in the currency of its exchange, as in its candles. In dollars, each new exchange rate
  // would look like a move of the share.
  const currency = hasNonDollarQuote(asset) ? asset.cur : null;
  const value = (currency && price.native) || price.p;
  const source = [key, split, currency].filter(Boolean).join(' ');
  return { key: `a:${asset.id}`, source, value, usd: price.p / value, market };
}

function getWatchedIndexValue(rule: StoredAlertRule): WatchedValue | null {
  const index = findMarketIndexOfRule(rule);
  const source = index ? selectQuoteTicker(index) : '';
  const quote = state.tvq[source];
  if (!index || !quote?.p || !isPriceFresh(quote.ts)) return null;
  return { key: `q:${index.sym}`, source, value: quote.p, market: { src: 'tv', sym: index.sym } };
}

const getReceivedRubleRate = (): LatestRate | null => {
  const settings = engine.get()?.settings;
  return settings ? getLatestExchangeRate(settings, 'RUB') : null;
};

/**
 * Returns the ruble's exchange rate and its source, or null if there is no rate. A rate that the user has entered, or a
 * default rate, has a source of its own. A change to a received rate then doesn't look like a move of the market.
 */
export function getWatchedRublesPerDollar(): WatchedValue | null {
  const value = engine.fxNow();
  const { source: by, rate } = getReceivedRubleRate() ?? {};
  const isReceived = value === rate && by !== 'manual';
  const source = isReceived ? `${by}:${by === 'bestchange' ? engine.fiatCfg('RUB').bank : ''}` : `fixed:${value}`;
  return value ? { key: RUBLE_SERIES_KEY, source, value } : null;
}

/**
 * Whether the stored rate is too old, for example after a start or a lost connection. An outdated rate isn't watched,
 * because the difference to the next one would look like a sharp move.
 */
function isRubleRateOutdated(): boolean {
  const { source: by, at } = getReceivedRubleRate() ?? {};
  return isOlderThan(at, by === 'cbr' ? MAX_OFFICIAL_RATE_AGE : MAX_EXCHANGER_QUOTE_AGE);
}

/**
 * Returns the current value that a rule on sharp moves watches. Returns null while the value is missing, outdated or
 * incomplete.
 */
export function getValueWatchedByAlert(sharpMoveRule: StoredAlertRule, live: LiveView | null): WatchedValue | null {
  if (sharpMoveRule.target === 'asset') return getWatchedAssetPrice(sharpMoveRule);
  if (sharpMoveRule.target === 'index') return getWatchedIndexValue(sharpMoveRule);
  if (sharpMoveRule.target === 'fx') return isRubleRateOutdated() ? null : getWatchedRublesPerDollar();
  // The portfolio's value isn't recorded offline. It wouldn't change, and the first new value afterwards would look
  // like a sharp move within one minute.
  const adjustedView =
    sharpMoveRule.target === 'portfolio' && state.online && live ? adjustLiveViewForMissedSplits(live) : null;
  return adjustedView && adjustedView.usd > 0 && isPortfolioValueReady(adjustedView)
    ? {
        key: PORTFOLIO_SERIES_PREFIX + getOpenPortfolioId(),
        source: getPortfolioContentFingerprint(adjustedView),
        value: adjustedView.usd,
      }
    : null;
}
