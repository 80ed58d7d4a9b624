/** Determines the URLs at which the logo of an asset may be found, and renders the image. */
import { getCompanyLogoId, getUnderlyingStockTicker } from '../stock-tokens';
import { DATA_SOURCE_HOSTS } from '../../network/hosts';
import { isBrokenImage, getCachedLogoId } from './cache';
import { isValidCoinTicker } from './search';
import { html, type Markup } from '../../text/markup';
import { QZ } from '../../qz';

/** The fields of an asset that its logo depends on. `logo` and `logoTried` are written by the search for a logo. */
export interface LogoAsset {
  id?: string;
  ticker?: string;
  kind?: string;
  source?: string;
  tv?: string;
  sym?: string | null;
  logo?: string;
  logoTried?: number;
}

/** The base URL of TradingView's logos, which include country flags and exchanges. */
export const TRADINGVIEW_LOGOS_URL = `https://${DATA_SOURCE_HOSTS.tvLogo}/`;
const OKX_ICONS_URL = 'https://static.okx.com/cdn/oksupport/asset/currency/icon/';
const COINCAP_ICONS_URL = 'https://assets.coincap.io/assets/icons/';

const FLAG_LOGO_IDS = new Map([
  ['USD', 'country/US'],
  ['RUB', 'country/RU'],
  ['EUR', 'country/EU'],
  ['CNY', 'country/CN'],
  ['JPY', 'country/JP'],
]);

/**
 * Whether a logo id is safe to use in a URL. Ids with other characters than letters, digits and `_./-`, or with "..",
 * are rejected.
 */
export function isValidLogoId(logoId: string | null | undefined): logoId is string {
  return typeof logoId === 'string' && /^[\w./-]{1,120}$/.test(logoId) && !logoId.includes('..');
}

export function getTradingViewLogoUrl(logoId: string): string {
  return `${TRADINGVIEW_LOGOS_URL}${logoId}.svg`;
}

/** Returns "XAUT" for "GOLD(XAUT)", and any other ticker unchanged. */
export function removeGoldPrefixFromTicker(ticker: string): string {
  return /^GOLD\((.+)\)$/.exec(ticker)?.[1] ?? ticker;
}

export function getCoinTicker({ ticker, id, sym, source }: LogoAsset): string {
  const ofPair = sym ? (QZ.ex?.baseOf(source ?? 'mexc', sym) ?? sym.replace(/USDT$/, '')) : '';
  return removeGoldPrefixFromTicker((ofPair || ticker || id || '').toUpperCase());
}

/**
 * Returns the URLs at which a coin's logo may be found, in the order in which they are tried: first TradingView, if the
 * logo's id there is known, then two other sites.
 */
export function getCoinLogoUrls(ticker: string): string[] {
  const id = getCachedLogoId(`c:${ticker}`);
  const name = ticker.toLowerCase();
  return [
    ...(isValidLogoId(id) ? [getTradingViewLogoUrl(id)] : []),
    `${OKX_ICONS_URL}${name}.png`,
    `${COINCAP_ICONS_URL}${name}@2x.png`,
  ];
}

function isTvPriced({ source, tv }: LogoAsset): boolean {
  return source === 'tv' || Boolean(tv);
}

function getUpperCaseTicker({ ticker, id }: LogoAsset): string {
  return (ticker || id || '').toUpperCase();
}

function listLogoUrls(asset: LogoAsset): string[] {
  if (asset.kind === 'manual') return [];
  if (isValidLogoId(asset.logo)) return [getTradingViewLogoUrl(asset.logo)];
  if (isTvPriced(asset)) return [];
  const company = getUnderlyingStockTicker(asset.ticker);
  const id = company === null ? FLAG_LOGO_IDS.get(getUpperCaseTicker(asset)) : getCompanyLogoId(company);
  if (id) return [getTradingViewLogoUrl(id)];
  const ticker = getCoinTicker(asset);
  return company === null && isValidCoinTicker(ticker) ? getCoinLogoUrls(ticker) : [];
}

/**
 * The URLs of images that may show an asset's logo, in the order in which they are tried. Images that failed to load
 * within the last week are left out.
 */
export function listUsableLogoUrls(asset: LogoAsset | null | undefined): string[] {
  return asset ? listLogoUrls(asset).filter((url) => !isBrokenImage(url)) : [];
}

/**
 * Whether the asset may be a coin whose logo a search can find. False if the asset already has a logo, and for
 * tokenized shares, common national currencies, manual assets and assets quoted on TradingView.
 */
export function canSearchCoinLogo(asset: LogoAsset): boolean {
  return (
    asset.kind !== 'manual' &&
    !asset.logo &&
    !isTvPriced(asset) &&
    getUnderlyingStockTicker(asset.ticker) === null &&
    !FLAG_LOGO_IDS.has(getUpperCaseTicker(asset))
  );
}

/**
 * A logo image with fallback URLs. When one fails to load, the page's error handler calls `logos.err`, which tries the
 * next. After the last one it searches TradingView for the logo of `logoSearchTicker`.
 */
export function renderLogoImage([firstUrl, ...fallbackUrls]: readonly string[], logoSearchTicker?: string): Markup {
  if (!firstUrl) return html``;
  return html`<img class="coin-logo" alt="" loading="lazy" decoding="async" referrerpolicy="no-referrer" src="${firstUrl}" data-alt="${fallbackUrls.join('|')}" ${logoSearchTicker && html`data-lgbase="${logoSearchTicker}"`} data-err="logo">`;
}
