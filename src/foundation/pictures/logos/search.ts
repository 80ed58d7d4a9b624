import { cacheLogoId, getCachedLogoId } from './cache';
import { QZ } from '../../qz';

/** What the logos need of an answer of TradingView's symbol search. */
export interface SymbolSearchResult {
  tv: string;
  symbol: string;
  logo: string | null;
  type: string;
  typespecs: string;
}

const AT_ONCE = 2;
const waiting: (() => Promise<void>)[] = [];
const busy = new Set<string>();
let running = 0;

function pump(): void {
  while (running < AT_ONCE) {
    const job = waiting.shift();
    if (!job) return;
    running++;
    void job().finally(() => {
      running--;
      pump();
    });
  }
}

async function search(key: string, text: string, matches: (found: SymbolSearchResult) => boolean): Promise<void> {
  try {
    const list = (await QZ.tv?.search(text)) ?? [];
    const logo = list.find((found) => found.logo && matches(found))?.logo ?? '';
    cacheLogoId(key, logo);
    if (!logo) return;
    QZ.emit('logos:quotes');
    if (key.startsWith('c:')) QZ.emit('logos');
  } catch {
    // Nothing is kept: the next need searches again.
  } finally {
    busy.delete(key);
  }
}

/** The logo id known for a key; empty while it is being searched, and then an event has the screens drawn again. */
export function tvLogo(key: string, text: string, matches: (found: SymbolSearchResult) => boolean): string {
  const known = getCachedLogoId(key);
  if (known !== undefined) return known;
  if (!busy.has(key) && QZ.tv) {
    busy.add(key);
    waiting.push(() => search(key, text, matches));
    pump();
  }
  return '';
}

export function isCoinTicker(base: string): boolean {
  return /^[A-Z0-9]{2,12}$/.test(base);
}

/** TradingView's logo id of a coin. */
export function cryptoResolve(base: string): string {
  if (!isCoinTicker(base)) return '';
  const pair = `${base}USDT`;
  return tvLogo(
    `c:${base}`,
    pair,
    (found) =>
      found.symbol.toUpperCase() === pair &&
      (found.logo ?? '').startsWith('crypto/') &&
      QZ.tv?.isCrypto(found) === true,
  );
}
