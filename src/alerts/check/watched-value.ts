/** The value that a sharp-move rule watches, as it is now. */
import { quoteTicker } from '../../app/quotes/quote-display';
import { state } from '../../app/state';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { type LatestRate, getLatestRate } from '../../diary/document/currencies';
import { engine } from '../../diary/engine';
import type { Asset, LiveView } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { getRuleAsset, findMarketIndex, isQuotedInForeignCurrency } from '../rules/subjects';
import { isPortfolioPriced, getHoldingsSignature } from './portfolio-readiness';
import { isPriceFresh, findPriceEntry } from './fresh-prices';
import { PORTFOLIO_SERIES, RUBLE_SERIES } from './samples';
import { adjustViewForSplits } from './adjust-for-splits';

export interface WatchedValue {
  /** Its series of samples. */
  key: string;
  /** Where the value comes from: the step between two sources is no move. */
  source: string;
  value: number;
  /** Whose candles tell of the minutes that weren't sampled. */
  market?: { src: string; sym: string };
}

/** The ruble's sources are asked seldom: by then each should have answered again. */
const EXCHANGERS_OVERDUE = 30 * MINUTE;
const OFFICIAL_OVERDUE = 4 * HOUR;

function marketOf(asset: Asset): WatchedValue['market'] {
  const { source = '', sym, tv = '' } = asset;
  if (engine.isTv(asset)) return { src: 'tv', sym: tv };
  return sym ? { src: ex.is(source) ? source : DEFAULT_EXCHANGE, sym } : undefined;
}

/** The archive keeps the minutes of what is held or listed; of another coin only a rule's own samples tell. */
export function hasMinuteCandles(asset: Asset): boolean {
  const market = marketOf(asset);
  if (!market || isQuotedInForeignCurrency(asset)) return false;
  const { key } = candles.instrument(market.src, market.sym);
  return candles.instruments().some((kept) => kept.key === key);
}

function ofAsset(rule: StoredAlertRule): WatchedValue | null {
  const asset = getRuleAsset(rule);
  const price = asset && findPriceEntry(asset);
  if (!asset || !price?.p || !isPriceFresh(price.ts)) return null;
  const market = marketOf(asset);
  const key = `${market?.src}:${market?.sym}`;
  const [split] = candles.splits(key).at(-1) ?? [];
  const source = split ? `${key} since ${split}` : key;
  return {
    key: `a:${asset.id}`,
    source,
    value: price.p,
    market: isQuotedInForeignCurrency(asset) ? undefined : market,
  };
}

function ofIndex(rule: StoredAlertRule): WatchedValue | null {
  const index = findMarketIndex(rule);
  const source = index ? quoteTicker(index) : '';
  const quote = state.tvq[source];
  if (!index || !quote?.p || !isPriceFresh(quote.ts)) return null;
  return { key: `q:${index.sym}`, source, value: quote.p, market: { src: 'tv', sym: index.sym } };
}

const rubleTold = (): LatestRate | null => {
  const settings = engine.get()?.settings;
  return settings ? getLatestRate(settings, 'RUB') : null;
};

/** Before its source has answered, the ruble is counted at a rate that stands in. */
export function getWatchedRubleRate(): WatchedValue | null {
  const value = engine.fxNow();
  const { by, rate } = rubleTold() ?? {};
  const isTold = value === rate && by !== 'manual';
  const source = isTold ? `${by}:${by === 'bestchange' ? engine.fiatCfg('RUB').bank : ''}` : `fixed:${value}`;
  return value ? { key: RUBLE_SERIES, source, value } : null;
}

/** After a start or a break the stored rate is an old one, and the step to the new one took all that time. */
function rubleOverdue(): boolean {
  const { by, at } = rubleTold() ?? {};
  return isOlderThan(at, by === 'cbr' ? OFFICIAL_OVERDUE : EXCHANGERS_OVERDUE);
}

/** Null while it is missing, old or incomplete. */
export function getWatchedValue(rule: StoredAlertRule, live: LiveView | null): WatchedValue | null {
  if (rule.target === 'asset') return ofAsset(rule);
  if (rule.target === 'index') return ofIndex(rule);
  if (rule.target === 'fx') return rubleOverdue() ? null : getWatchedRubleRate();
  // Without a connection the value stands still, and all that it has missed would seem the move of one minute.
  const whole = rule.target === 'portfolio' && state.online && live ? adjustViewForSplits(live) : null;
  return whole && whole.usd > 0 && isPortfolioPriced(whole)
    ? { key: PORTFOLIO_SERIES, source: getHoldingsSignature(whole), value: whole.usd }
    : null;
}
