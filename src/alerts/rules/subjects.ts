/** What a rule is about: an asset, an index, a portfolio, a drawing. */
import { quoteList } from '../../app/quotes/quote-list';
import { pf } from '../../app/pf';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { idOf } from '../../foundation/storage/diary-port';
import { TRADINGVIEW } from '../../market/archive/instruments';
import type { QuoteItem } from '../../market/types';
import { list } from './list';

const USUAL_WINDOW = 15;

/** In minutes. */
export function getWindowMinutes({ window }: Pick<StoredAlertRule, 'window'>): number {
  return window || USUAL_WINDOW;
}

export function getRuleAssetId({ type, target, asset }: StoredAlertRule): string | null {
  return type === 'draw' || (type === 'jump' && target !== 'asset') ? null : (asset ?? null);
}

/** What a rule keeps of its asset. */
export function ruleAssetFields(
  asset: Asset | null,
): Pick<StoredAlertRule, 'ticker' | 'sym' | 'source' | 'tv' | 'cur'> {
  return { ticker: asset?.ticker, sym: asset?.sym, source: asset?.source, tv: asset?.tv, cur: asset?.cur };
}

/** "T" may be a share in one portfolio and a coin in another. A rule's own record tells them apart, where there are several. */
export function isRuleAboutAsset({ sym, tv }: StoredAlertRule, asset: Asset): boolean {
  if (pf.count() < 2 || !(tv || sym)) return true;
  return engine.isTv(asset) ? tv === asset.tv : !tv;
}

/** The open diary's asset, else the one that the rule was made for: under an id that nothing else has there. */
export function getRuleAsset(rule: StoredAlertRule): Asset | null {
  const id = getRuleAssetId(rule);
  const own = id ? engine.asset(id) : null;
  const { ticker, sym = null, source, tv, cur } = rule;
  if (!id || !ticker || (own && isRuleAboutAsset(rule, own))) return own;
  const quoted = { ticker, sym, source, tv, cur };
  const free = own ? `${id} ${tv ?? sym}` : id;
  return { id: free, ...quoted, name: ticker, cat: '', color: '', kind: 'market', createdAt: 0, archived: false };
}

/** The id of the rule's asset among those of the open portfolio. */
export function getRuleAssetIdInOpenDiary(rule: StoredAlertRule): string | null {
  return getRuleAsset(rule)?.id ?? getRuleAssetId(rule);
}

export function tickerOf(rule: StoredAlertRule): string {
  return getRuleAsset(rule)?.ticker || rule.asset || '';
}

/** The assets of the rules that are on: the price loop asks for them too. */
export function listWatchedAssets(): Asset[] {
  const assets = new Map<string, Asset>();
  for (const rule of list()) {
    const asset = rule.enabled ? getRuleAsset(rule) : null;
    if (asset && !assets.has(asset.id)) assets.set(asset.id, asset);
  }
  return [...assets.values()];
}

/** Its history at TradingView is in another money than its price here. */
export function isQuotedInForeignCurrency(asset: Asset): boolean {
  return engine.isTv(asset) && (asset.cur || 'USD') !== 'USD';
}

export function indexList(): QuoteItem[] {
  return quoteList().filter(({ src }) => src === 'tv');
}

export function findMarketIndex({ quote }: Pick<StoredAlertRule, 'quote'>): QuoteItem | null {
  return indexList().find(({ sym }) => sym === quote) ?? null;
}

export function getOpenPortfolioId(): string {
  const doc = engine.get();
  return doc ? idOf(doc) : '';
}

/** A sum of dollars set for one portfolio says nothing about another. */
export function isForOtherPortfolio({ type, pf }: StoredAlertRule, open = getOpenPortfolioId()): boolean {
  return type === 'value' && Boolean(pf) && pf !== open;
}

/** The two halves of an instrument's key. */
export function parseSourceAndSymbol(key: string | null | undefined): { src: string; sym: string } | null {
  const colon = key?.indexOf(':') ?? -1;
  return key && colon > 0 ? { src: key.slice(0, colon), sym: key.slice(colon + 1) } : null;
}

/** The TradingView ticker of the share whose price a rule watches: a split changes that. */
export function getWatchedShare(rule: StoredAlertRule): string | null {
  if (rule.type === 'draw') {
    const { src, sym } = parseSourceAndSymbol(rule.key) ?? {};
    return (src === TRADINGVIEW && sym) || null;
  }
  const asset = getRuleAsset(rule);
  return (asset && engine.isTv(asset) && asset.tv) || null;
}

/** The archive keeps their days, which tell of splits. */
export function listWatchedShares(): string[] {
  return list().flatMap((rule) => (rule.enabled && getWatchedShare(rule)) || []);
}
