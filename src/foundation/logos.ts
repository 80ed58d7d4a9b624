/**
 * Renders the logos of assets and quoted instruments, replaces images that fail to load, and searches for missing
 * logos.
 */
import { getCompanyLogoId, isStockToken, getStockOfToken } from './pictures/stock-tokens';
import { isOlderThan } from './time/age';
import { WEEK } from './time/durations';
import { T } from './i18n';
import {
  removeGoldPrefixFromTicker,
  getCoinTicker,
  getCoinLogoUrls,
  canSearchCoinLogo,
  isValidLogoId,
  type LogoAsset,
  renderLogoImage,
  TRADINGVIEW_LOGOS_URL,
  getTradingViewLogoUrl,
  listUsableLogoUrls,
} from './pictures/logos/images';
import { isBrokenImage, markImageAsBroken } from './pictures/logos/cache';
import { findCoinLogoId, getLogoIdOrStartSearch } from './pictures/logos/search';
import { html, type Markup } from './text/markup';
import { emit } from './bus';
import { QZ } from './qz';
import { store } from './store';

export type { LogoAsset };

/** An instrument in the list of quotes, the favourites or the search results. */
export interface QuotedInstrument {
  /**
   * The source of the quotes: "tv" for TradingView, "cbr" for the official ruble rate, "aggregate" for the average of
   * several exchanges, or the id of an exchange.
   */
  src?: string;
  sym?: string;
  name?: string;
  logo?: string | null;
  /** Whether the name is a Russian phrase that has to be translated. */
  tr?: boolean;
}

const searchedAssetIds = new Set<string>();

/** Renders the logo that covers the letters on an asset's badge. The markup is empty as long as no logo is known. */
function renderAssetLogo(asset: LogoAsset): Markup {
  const images = listUsableLogoUrls(asset);
  const base = canSearchCoinLogo(asset) ? getCoinTicker(asset) : undefined;
  if (images.length === 0 && base) findCoinLogoId(base);
  return renderLogoImage(images, base);
}

function img(value: string | null | undefined, crypto = false): Markup {
  if (!isValidLogoId(value)) return html``;
  const base = crypto ? value.toUpperCase() : undefined;
  const images = (base ? getCoinLogoUrls(base) : [getTradingViewLogoUrl(value)]).filter(
    (address) => !isBrokenImage(address),
  );
  if (images.length === 0 && base) findCoinLogoId(base);
  return renderLogoImage(images, base);
}

function getTickerOfSymbol(sym: string): string {
  return sym.slice(sym.lastIndexOf(':') + 1);
}

function renderTradingViewLogo(sym: string): Markup {
  const text = getTickerOfSymbol(sym);
  return img(
    getLogoIdOrStartSearch(sym, text, (found) => found.tv === sym) ||
      getLogoIdOrStartSearch(`*${sym}`, text, (found) => found.symbol === text),
  );
}

/** The logo of a quoted instrument; empty as long as no logo is known. */
function quote(item: QuotedInstrument | null | undefined): Markup {
  if (!item?.sym) return html``;
  if (item.logo) return img(item.logo);
  if (item.src === 'tv') return renderTradingViewLogo(item.sym);
  const base = removeGoldPrefixFromTicker(item.sym.toUpperCase().replace(/[-_]?(?:USDT|USDC|USD)$/, ''));
  const company = getStockOfToken(item.name) ?? getStockOfToken(base);
  if (company) return img(getCompanyLogoId(company));
  const token = isStockToken(item.name) ? item.name : /^[A-Z]{2,6}ON$/.test(base) && base.length > 4 ? base : null;
  if (token) {
    const ticker = token.slice(0, -2).toUpperCase();
    return img(
      getCompanyLogoId(ticker) ??
        getLogoIdOrStartSearch(
          `stock:${ticker}`,
          ticker,
          (found) => found.symbol === ticker && !QZ.tv?.isCrypto(found),
        ),
    );
  }
  return /^[A-Z0-9]{2,10}$/.test(base) ? img(base, true) : html``;
}

/** The round badge of an instrument: its first letters, covered by its logo. */
function badge(item: QuotedInstrument, cls = 'sm'): Markup {
  const name = item.name ? (item.tr ? T(item.name) : item.name) : item.sym || '?';
  const letters = name
    .replace(/[^A-Za-z0-9А-Яа-яЁё]/g, '')
    .slice(0, 2)
    .toUpperCase();
  return html`<span class="coin ${cls}" aria-hidden="true" style="--c:#24365C;--c2:#24365C"><span style="font-size:.62rem">${letters}</span>${quote(item)}</span>`;
}

/** Handles an image that failed to load: tries its next address, or removes the image so that the letters show. */
function err(image: HTMLImageElement): void {
  markImageAsBroken(image.src);
  const [next, ...others] = (image.dataset['alt'] ?? '').split('|').filter(Boolean);
  const base = image.dataset['lgbase'];
  if (next) {
    image.classList.add('failed');
    image.dataset['alt'] = others.join('|');
    image.src = next;
    return;
  }
  if (base) findCoinLogoId(base);
  image.remove();
}

function needsLogoSearch(asset: LogoAsset): boolean {
  if (asset.logo || asset.kind === 'manual' || !isOlderThan(asset.logoTried, WEEK)) return false;
  if (asset.source === 'tv' || asset.tv) return true;
  return isStockToken(asset.ticker) && !getCompanyLogoId(asset.ticker?.slice(0, -2) ?? '');
}

/**
 * Searches TradingView for the logo of an asset that has none, and stores the logo's id in the diary. Only two kinds of
 * assets are searched for, each asset at most once a week: those quoted on TradingView, and tokenized shares of
 * companies whose logo isn't known.
 */
async function resolve(asset: LogoAsset | null | undefined): Promise<void> {
  const id = asset?.id ?? '';
  if (!asset || !QZ.tv || searchedAssetIds.has(id) || !needsLogoSearch(asset)) return;
  const text = asset.tv ? getTickerOfSymbol(asset.tv) : (asset.ticker ?? '').slice(0, -2).toUpperCase();
  searchedAssetIds.add(id);
  try {
    const found = (await QZ.tv.search(text)).filter(({ logo }) => logo);
    const hit = found.find(({ tv }) => tv === asset.tv) ?? found.find(({ symbol }) => symbol === text);
    asset.logoTried = Date.now();
    if (hit?.logo) {
      asset.logo = hit.logo;
      emit('logos');
    }
    store.save();
  } catch {
    asset.logoTried = Date.now();
  } finally {
    searchedAssetIds.delete(id);
  }
}

export const logos = {
  urls: listUsableLogoUrls,
  html: renderAssetLogo,
  /**
   * Renders a logo. The first argument is TradingView's id of the logo or, if the second argument is true, a coin's
   * ticker.
   */
  img,
  quote,
  badge,
  err,
  resolve,
  isStockToken,
  stockOf: getStockOfToken,
  markBad: markImageAsBroken,
  cryptoResolve: findCoinLogoId,
  TV: TRADINGVIEW_LOGOS_URL,
};

QZ.logos = logos;

if (typeof document !== 'undefined') {
  // The letters stay visible until the logo has loaded; only then does the logo get a background. The "load" event
  // doesn't bubble, so it is caught in the capturing phase.
  document.addEventListener(
    'load',
    ({ target }) => {
      if (!(target instanceof Element && target.matches('.coin-logo'))) return;
      target.classList.remove('failed');
      target.classList.add('loaded');
    },
    true,
  );
}
