/** Determines what an alert rule watches, for example an asset, an index, a portfolio or a drawing. */
import { getQuoteList } from '../../app/quotes/quote-list';
import { pf } from '../../app/pf';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import { getOpenPortfolioId } from '../../diary/opening/open-diary';
import type { Asset } from '../../diary/types';
import { TRADINGVIEW } from '../../market/archive/instruments';
import type { QuoteItem } from '../../market/types';
import { listAllAlertRules } from './rule-list';

const DEFAULT_WINDOW = 15;

/**
 * Returns the time within which a value must change enough for a rule on sharp moves to fire. The default is 15
 * minutes.
 */
export function getRuleWindowMinutes({ window }: Pick<StoredAlertRule, 'window'>): number {
  return window || DEFAULT_WINDOW;
}

export function getRuleAssetId({ type, target, asset }: StoredAlertRule): string | null {
  return type === 'draw' || (type === 'jump' && target !== 'asset') ? null : (asset ?? null);
}

/**
 * The details of an asset that are stored with its rule, so that the rule also works in portfolios that don't have the
 * asset.
 */
export function createRuleAssetFields(
  asset: Asset | null,
): Pick<StoredAlertRule, 'ticker' | 'sym' | 'source' | 'tv' | 'cur'> {
  return { ticker: asset?.ticker, sym: asset?.sym, source: asset?.source, tv: asset?.tv, cur: asset?.cur };
}

/**
 * Whether the rule was made for this asset and not for another one with the same id. For example, "T" can be a share in
 * one portfolio and a coin in another. The instrument that is stored in the rule tells them apart.
 */
export function isRuleForThisAsset({ sym, tv }: StoredAlertRule, asset: Asset): boolean {
  if (pf.count() < 2 || !(tv || sym)) return true;
  return engine.isTv(asset) ? tv === asset.tv : !tv;
}

/**
 * Returns the rule's asset from the open diary. If the diary doesn't have this asset, returns a substitute made from
 * the details that are stored in the rule, with an id that the diary doesn't use. Null if the rule has no asset or no
 * such details.
 */
export function getRuleAssetOrSubstitute(rule: StoredAlertRule): Asset | null {
  const id = getRuleAssetId(rule);
  const openDiaryAsset = id ? engine.asset(id) : null;
  const { ticker, sym = null, source, tv, cur } = rule;
  if (!id || !ticker || (openDiaryAsset && isRuleForThisAsset(rule, openDiaryAsset))) return openDiaryAsset;
  const marketFields = { ticker, sym, source, tv, cur };
  const unusedId = openDiaryAsset ? `${id} ${tv ?? sym}` : id;
  return {
    id: unusedId,
    ...marketFields,
    name: ticker,
    cat: '',
    color: '',
    kind: 'market',
    createdAt: 0,
    archived: false,
  };
}

/**
 * Returns the id of the rule's asset, or null if the rule has no asset. If the open diary uses the id that is stored in
 * the rule for a different asset, returns another id, so that the two assets aren't confused.
 */
export function getUnambiguousRuleAssetId(rule: StoredAlertRule): string | null {
  return getRuleAssetOrSubstitute(rule)?.id ?? getRuleAssetId(rule);
}

export function getRuleTicker(rule: StoredAlertRule): string {
  return getRuleAssetOrSubstitute(rule)?.ticker || rule.asset || '';
}

/** Returns the assets of all enabled rules. Their prices are requested even if the portfolio doesn't hold them. */
export function listAssetsOfEnabledRules(): Asset[] {
  const assets = new Map<string, Asset>();
  for (const rule of listAllAlertRules()) {
    const asset = rule.enabled ? getRuleAssetOrSubstitute(rule) : null;
    if (asset && !assets.has(asset.id)) assets.set(asset.id, asset);
  }
  return [...assets.values()];
}

/**
 * Whether TradingView quotes the asset in a currency other than the dollar. The app then converts the price to dollars.
 */
export function hasNonDollarQuote(asset: Asset): boolean {
  return engine.isTv(asset) && (asset.cur || 'USD') !== 'USD';
}

/** The market indices that a rule can watch: the entries of the quote list whose prices come from TradingView. */
export function listMarketIndices(): QuoteItem[] {
  return getQuoteList().filter(({ src }) => src === 'tv');
}

export function findMarketIndexOfRule({ quote }: Pick<StoredAlertRule, 'quote'>): QuoteItem | null {
  return listMarketIndices().find(({ sym }) => sym === quote) ?? null;
}

/**
 * Whether the rule watches the value of another portfolio than the open one. Rules of other types don't belong to a
 * single portfolio.
 */
export function isRuleForOtherPortfolio(
  { type, pf: rulePortfolioId }: StoredAlertRule,
  openPortfolioId = getOpenPortfolioId(),
): boolean {
  return type === 'value' && Boolean(rulePortfolioId) && rulePortfolioId !== openPortfolioId;
}

/** Splits an instrument's key such as "tv:NASDAQ:AAPL" at the first colon. */
export function parseInstrumentKey(key: string | null | undefined): { src: string; sym: string } | null {
  const colon = key?.indexOf(':') ?? -1;
  return key && colon > 0 ? { src: key.slice(0, colon), sym: key.slice(colon + 1) } : null;
}

/**
 * Returns the TradingView ticker of the stock whose price the rule watches, or null. After a split, the rule's price
 * level has to be converted.
 */
export function getWatchedStockTicker(rule: StoredAlertRule): string | null {
  if (rule.type === 'draw') {
    const { src, sym } = parseInstrumentKey(rule.key) ?? {};
    return (src === TRADINGVIEW && sym) || null;
  }
  const asset = getRuleAssetOrSubstitute(rule);
  return (asset && engine.isTv(asset) && asset.tv) || null;
}

/** The stocks that enabled rules watch. Their daily candles are stored, because splits are detected from them. */
export function listWatchedStockTickers(): string[] {
  return listAllAlertRules().flatMap((rule) => (rule.enabled && getWatchedStockTicker(rule)) || []);
}
