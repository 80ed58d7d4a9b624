/** The value that a sharp-move rule watches, as it is now. */
import { assetPrice } from '../../app/live/map-prices';
import { quoteTicker } from '../../app/quotes/quote-display';
import { state } from '../../app/state';
import type { Rule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import type { Asset, LiveView, Ms, PriceEntry } from '../../diary/types';
import { longAgo } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { ex } from '../../market/ex';
import { DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { assetOf, indexOf, inOwnCurrency } from '../rules/subjects';
import { isSettled, signatureOf } from './portfolio';
import { PORTFOLIO, RUBLE } from './samples';

export interface Watched {
  /** Its series of samples. */
  key: string;
  /** Where the value comes from: the step between two sources is no move. */
  source: string;
  value: number;
  /** Whose candles tell of the minutes that weren't sampled. */
  market?: { src: string; sym: string };
}

const FRESH = 5 * MINUTE;

export function isFresh(at: Ms | undefined): boolean {
  return !longAgo(at, FRESH);
}

/** Also of an asset that the open diary lacks. */
export function priceEntry(asset: Asset): PriceEntry | null {
  return (engine.asset(asset.id) ? state.prices[asset.id] : assetPrice(asset)) ?? null;
}

function marketOf(asset: Asset): Watched['market'] {
  const { source = '', sym, tv = '' } = asset;
  if (engine.isTv(asset)) return { src: 'tv', sym: tv };
  return sym ? { src: ex.is(source) ? source : DEFAULT_EXCHANGE, sym } : undefined;
}

function ofAsset(rule: Rule): Watched | null {
  const asset = assetOf(rule);
  const price = asset && priceEntry(asset);
  if (!asset || !price?.p || !isFresh(price.ts)) return null;
  const market = marketOf(asset);
  const source = `${market?.src}:${market?.sym}`;
  return { key: `a:${asset.id}`, source, value: price.p, market: inOwnCurrency(asset) ? undefined : market };
}

function ofIndex(rule: Rule): Watched | null {
  const index = indexOf(rule);
  const source = index ? quoteTicker(index) : '';
  const quote = state.tvq[source];
  if (!index || !quote?.p || !isFresh(quote.ts)) return null;
  return { key: `q:${index.sym}`, source, value: quote.p, market: { src: 'tv', sym: index.sym } };
}

/** Before its source has answered, the ruble is counted at a rate that stands in. */
export function ruble(): Watched | null {
  const value = engine.fxNow();
  const by = engine.fxSrc('RUB');
  const { fxCbr, fxBest } = engine.get()?.settings ?? {};
  const told = value === (by === 'cbr' ? fxCbr?.value : by === 'bestchange' ? fxBest?.sell?.rate : null);
  const source = told ? `${by}:${by === 'bestchange' ? engine.fiatCfg('RUB').bank : ''}` : `fixed:${value}`;
  return value ? { key: RUBLE, source, value } : null;
}

/** Null while it is missing, old or incomplete. */
export function watched(rule: Rule, live: LiveView | null): Watched | null {
  if (rule.target === 'asset') return ofAsset(rule);
  if (rule.target === 'index') return ofIndex(rule);
  if (rule.target === 'fx') return ruble();
  if (rule.target !== 'portfolio' || !live || !(live.usd > 0) || !isSettled(live)) return null;
  return { key: PORTFOLIO, source: signatureOf(live), value: live.usd };
}
