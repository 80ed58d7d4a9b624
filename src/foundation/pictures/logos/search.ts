/** Searches TradingView for logos. A queue limits how many searches run at the same time. */
import { cacheLogoId, getCachedLogoId } from './cache';
import { emit } from '../../bus';
import { QZ } from '../../qz';

/** The fields of a result of TradingView's symbol search that are needed to find a logo. */
export interface SymbolSearchResult {
  tv: string;
  symbol: string;
  logo: string | null;
  type: string;
  typespecs: string;
}

const MAX_CONCURRENT_SEARCHES = 2;
const queue: (() => Promise<void>)[] = [];
const pendingKeys = new Set<string>();
let running = 0;

function startNextSearches(): void {
  while (running < MAX_CONCURRENT_SEARCHES) {
    const job = queue.shift();
    if (!job) return;
    running++;
    void job().finally(() => {
      running--;
      startNextSearches();
    });
  }
}

async function searchLogo(
  searchKey: string,
  searchText: string,
  isMatch: (found: SymbolSearchResult) => boolean,
): Promise<void> {
  try {
    const list = (await QZ.tv?.search(searchText)) ?? [];
    const logo = list.find((found) => found.logo && isMatch(found))?.logo ?? '';
    cacheLogoId(searchKey, logo);
    if (!logo) return;
    emit('logos:quotes');
    if (searchKey.startsWith('c:')) emit('logos');
  } catch {
    // The failure isn't cached, so the next request for this logo searches again.
  } finally {
    pendingKeys.delete(searchKey);
  }
}

/**
 * The logo id for a search key; empty while the search is under way or when it found none. When it finds a logo, an
 * event makes the screens render again.
 */
export function getLogoIdOrStartSearch(
  searchKey: string,
  searchText: string,
  isMatch: (found: SymbolSearchResult) => boolean,
): string {
  const known = getCachedLogoId(searchKey);
  if (known !== undefined) return known;
  if (!pendingKeys.has(searchKey) && QZ.tv) {
    pendingKeys.add(searchKey);
    queue.push(() => searchLogo(searchKey, searchText, isMatch));
    startNextSearches();
  }
  return '';
}

export function isValidCoinTicker(ticker: string): boolean {
  return /^[A-Z0-9]{2,12}$/.test(ticker);
}

/**
 * Returns the id of a coin's logo on TradingView, or an empty text if the id isn't known. If the logo hasn't been
 * searched for yet, a search starts in the background.
 */
export function findCoinLogoId(ticker: string): string {
  if (!isValidCoinTicker(ticker)) return '';
  const pair = `${ticker}USDT`;
  return getLogoIdOrStartSearch(
    `c:${ticker}`,
    pair,
    (found) =>
      found.symbol.toUpperCase() === pair &&
      (found.logo ?? '').startsWith('crypto/') &&
      QZ.tv?.isCrypto(found) === true,
  );
}
