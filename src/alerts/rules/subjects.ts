/** What a rule is about: an asset, an index, a portfolio, a drawing. */
import { quoteList } from '../../app/quotes/quote-list';
import type { Rule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { idOf } from '../../foundation/storage/ports';
import { TRADINGVIEW } from '../../market/archive/instruments';
import type { QuoteItem } from '../../market/types';
import { list } from './list';

const USUAL_WINDOW = 15;

/** In minutes. */
export function windowOf({ window }: Pick<Rule, 'window'>): number {
  return window || USUAL_WINDOW;
}

export function assetIdOf({ type, target, asset }: Rule): string | null {
  return type === 'draw' || (type === 'jump' && target !== 'asset') ? null : (asset ?? null);
}

/** What a rule keeps of its asset. */
export function keptOf(asset: Asset | null): Pick<Rule, 'ticker' | 'sym' | 'source' | 'tv' | 'cur'> {
  return { ticker: asset?.ticker, sym: asset?.sym, source: asset?.source, tv: asset?.tv, cur: asset?.cur };
}

/** The open diary's asset, else the one that the rule was made for. */
export function assetOf(rule: Rule): Asset | null {
  const id = assetIdOf(rule);
  const own = id ? engine.asset(id) : null;
  const { ticker, sym = null, source, tv, cur } = rule;
  if (own || !id || !ticker) return own;
  const quoted = { ticker, sym, source, tv, cur };
  return { id, ...quoted, name: ticker, cat: '', color: '', kind: 'market', createdAt: 0, archived: false };
}

export function tickerOf(rule: Rule): string {
  return assetOf(rule)?.ticker || rule.asset || '';
}

/** The assets of the rules that are on: the price loop asks for them too. */
export function watchedAssets(): Asset[] {
  const assets = new Map<string | undefined, Asset | null>();
  for (const rule of list()) if (rule.enabled && !assets.get(rule.asset)) assets.set(rule.asset, assetOf(rule));
  return [...assets.values()].filter((asset) => asset !== null);
}

/** Its history at TradingView is in another money than its price here. */
export function inOwnCurrency(asset: Asset): boolean {
  return engine.isTv(asset) && (asset.cur || 'USD') !== 'USD';
}

export function indexList(): QuoteItem[] {
  return quoteList().filter(({ src }) => src === 'tv');
}

export function indexOf({ quote }: Pick<Rule, 'quote'>): QuoteItem | null {
  return indexList().find(({ sym }) => sym === quote) ?? null;
}

export function openPortfolio(): string {
  const doc = engine.get();
  return doc ? idOf(doc) : '';
}

/** A sum of dollars set for one portfolio says nothing about another. */
export function isOfAnother({ type, pf }: Rule, open = openPortfolio()): boolean {
  return type === 'value' && Boolean(pf) && pf !== open;
}

/** The two halves of an instrument's key. */
export function splitKey(key: string | null | undefined): { src: string; sym: string } | null {
  const colon = key?.indexOf(':') ?? -1;
  return key && colon > 0 ? { src: key.slice(0, colon), sym: key.slice(colon + 1) } : null;
}

/** The TradingView ticker of the share whose price a rule watches: a split changes that. */
export function shareOf(rule: Rule): string | null {
  if (rule.type === 'draw') {
    const { src, sym } = splitKey(rule.key) ?? {};
    return (src === TRADINGVIEW && sym) || null;
  }
  const asset = assetOf(rule);
  return (asset && engine.isTv(asset) && asset.tv) || null;
}

/** The archive keeps their days, which tell of splits. */
export function watchedShares(): string[] {
  return list().flatMap((rule) => (rule.enabled && shareOf(rule)) || []);
}
