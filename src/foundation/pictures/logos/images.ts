import { getCompanyLogoId, getTokenizedStockTicker } from '../stock-tokens';
import { HOSTS } from '../../network/hosts';
import { isBrokenImage, getCachedLogoId } from './cache';
import { isCoinTicker } from './search';
import { html, type Markup } from '../../text/markup';
import { QZ } from '../../qz';

/** What the logos read of an asset; `logo` and `logoTried` are written back. */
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

/** Base address of TradingView's symbol logos; flags and exchanges have theirs there too. */
export const TV = `https://${HOSTS.tvLogo}/`;
const OKX = 'https://static.okx.com/cdn/oksupport/asset/currency/icon/';
const COINCAP = 'https://assets.coincap.io/assets/icons/';

const FLAGS = new Map([
  ['USD', 'country/US'],
  ['RUB', 'country/RU'],
  ['EUR', 'country/EU'],
  ['CNY', 'country/CN'],
  ['JPY', 'country/JP'],
]);

/** Nothing but such an id is ever put into an image address. */
export function isLogoId(id: string | null | undefined): id is string {
  return typeof id === 'string' && /^[\w./-]{1,120}$/.test(id) && !id.includes('..');
}

export function getTradingViewLogoUrl(id: string): string {
  return `${TV}${id}.svg`;
}

/** "GOLD(XAUT)" shows what it stands for. */
export function resolveCoinAlias(base: string): string {
  return /^GOLD\((.+)\)$/.exec(base)?.[1] ?? base;
}

export function getCoinTicker({ ticker, id, sym, source }: LogoAsset): string {
  const ofPair = sym ? (QZ.ex?.baseOf(source ?? 'mexc', sym) ?? sym.replace(/USDT$/, '')) : '';
  return resolveCoinAlias((ofPair || ticker || id || '').toUpperCase());
}

/** TradingView's image once it was found, then the icons of two coin sites. */
export function getCoinLogoUrls(base: string): string[] {
  const id = getCachedLogoId(`c:${base}`);
  const name = base.toLowerCase();
  return [...(isLogoId(id) ? [getTradingViewLogoUrl(id)] : []), `${OKX}${name}.png`, `${COINCAP}${name}@2x.png`];
}

function isTvPriced({ source, tv }: LogoAsset): boolean {
  return source === 'tv' || Boolean(tv);
}

function nameOf({ ticker, id }: LogoAsset): string {
  return (ticker || id || '').toUpperCase();
}

function candidates(asset: LogoAsset): string[] {
  if (asset.kind === 'manual') return [];
  if (isLogoId(asset.logo)) return [getTradingViewLogoUrl(asset.logo)];
  if (isTvPriced(asset)) return [];
  const company = getTokenizedStockTicker(asset.ticker);
  const id = company === null ? FLAGS.get(nameOf(asset)) : getCompanyLogoId(company);
  if (id) return [getTradingViewLogoUrl(id)];
  const base = getCoinTicker(asset);
  return company === null && isCoinTicker(base) ? getCoinLogoUrls(base) : [];
}

/** The images that may show an asset, best first. */
export function urls(asset: LogoAsset | null | undefined): string[] {
  return asset ? candidates(asset).filter((address) => !isBrokenImage(address)) : [];
}

/** A coin without a picture is worth a search. */
export function canSearchCoinLogo(asset: LogoAsset): boolean {
  return (
    asset.kind !== 'manual' &&
    !asset.logo &&
    !isTvPriced(asset) &&
    getTokenizedStockTicker(asset.ticker) === null &&
    !FLAGS.has(nameOf(asset))
  );
}

/** A picture that tries its addresses in turn; the page's handler of failed pictures calls `logos.err`. */
export function picture([first, ...others]: readonly string[], base?: string): Markup {
  if (!first) return html``;
  return html`<img class="coin-logo" alt="" loading="lazy" decoding="async" referrerpolicy="no-referrer" src="${first}" data-alt="${others.join('|')}" ${base && html`data-lgbase="${base}"`} data-err="logo">`;
}
