/** Creates an asset from the instrument that the user has selected, and fetches its price. */
import { app } from '../../app/app';
import { ensureExchangeRate } from '../../app/rates/fx-rates';
import { getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { currency } from '../../market/currency';
import { ex, type MarketPair } from '../../market/ex';
import { tv, type TradingViewSearchResult } from '../../market/shares/tv';
import { guessCategory, type InstrumentKind, CURRENCY_CATEGORY } from '../category/guess-category';
import { KNOWN_COINS } from './known-coins';
import type { InstrumentMatch } from './instrument-search';
import { DOLLAR_CODE } from './currency-search';

/** An asset in the asset form before it is saved. Some of its fields may still be missing. */
export type PendingAsset = Partial<Asset> & {
  /** The id of a built-in stablecoin, or the dollar's code; undefined for all other assets. */
  builtin?: string;
};

/** Fills in the missing fields, so that functions that need an asset can be used before it is saved. */
export function fillInMissingAssetFields(pending: PendingAsset): Asset {
  const ticker = pending.ticker?.trim() ?? '';
  return {
    id: ticker,
    cat: '',
    color: '',
    kind: 'market',
    createdAt: 0,
    archived: false,
    ...pending,
    ticker,
    name: pending.name?.trim() || ticker,
    sym: pending.sym?.trim() || null,
    tv: pending.tv?.trim(),
  };
}

function getPairKind({ base, sym, stock }: MarketPair): InstrumentKind {
  if (base.toUpperCase() === 'BTC') return 'btc';
  if (/^(XAUT|PAXG)/i.test(base) || sym.includes('GOLD')) return 'gold';
  if (engine.isStable(fillInMissingAssetFields({ ticker: base }))) return 'stable';
  return stock ? 'stock' : 'crypto';
}

function getListedKind({ type, tv: ticker }: TradingViewSearchResult): InstrumentKind {
  if (['stock', 'dr', 'fund'].includes(type)) return 'stock';
  if (type === 'bond') return 'bond';
  return /gold|xau/i.test(ticker) ? 'gold' : 'stock';
}

function createAssetFromPair(pair: MarketPair): PendingAsset {
  const base = pair.stock ? pair.base.slice(0, -2) : pair.base;
  const ticker = pair.stock ? `${base}on` : base;
  const known = KNOWN_COINS.get(ticker);
  return {
    source: 'aggregate',
    sym: pair.sym,
    tv: undefined,
    cur: undefined,
    tvType: undefined,
    ticker,
    name: known?.name ?? base,
    ...(known && { color: known.color }),
    cat: guessCategory(getPairKind(pair)),
  };
}

/** Creates an asset from a search result. Its category is only a suggestion, for a user who hasn't selected one. */
export function createPendingAsset(match: InstrumentMatch): PendingAsset {
  // The undefined fields remove the values of the previously selected instrument, such as its logo.
  const defaults: PendingAsset = { kind: 'market', builtin: undefined, logo: undefined, logoTried: undefined };
  switch (match.kind) {
    case 'builtin': {
      const coin = engine.BUILTIN.find(({ id }) => id === match.id) ?? engine.BUILTIN[0];
      const { ticker, name, color } = coin;
      return {
        ...defaults,
        kind: 'cash',
        builtin: match.id,
        ticker,
        name,
        color,
        sym: null,
        tv: undefined,
        cat: guessCategory('stable'),
      };
    }
    case 'pair':
      return { ...defaults, ...createAssetFromPair(match.pair) };
    case 'listed': {
      const { tv: ticker, symbol, name, cur, type, logo } = match.found;
      return {
        ...defaults,
        source: 'tv',
        sym: null,
        tv: ticker,
        ticker: symbol,
        name,
        cur: cur || 'USD',
        tvType: type,
        logo: logo ?? undefined,
        cat: guessCategory(getListedKind(match.found)),
      };
    }
    case 'money': {
      const { code, name } = match;
      const money: PendingAsset = {
        ...defaults,
        sym: null,
        ticker: code,
        name,
        logo: currency.info(code).flag ?? undefined,
        cat: app.categoriesOn() ? CURRENCY_CATEGORY : undefined,
      };
      return code === DOLLAR_CODE
        ? { ...money, kind: 'cash', builtin: code, source: undefined, tv: undefined, cur: undefined, tvType: undefined }
        : { ...money, source: 'tv', tv: tv.fxTicker(code), cur: 'USD', tvType: 'forex' };
    }
  }
}

async function fetchPairPrice({ sym }: PendingAsset): Promise<{ price: number | null }> {
  const key = ex.key('aggregate', sym ?? '');
  const { p, open, ch24 } = await ex.ticker24(key);
  if (!(p > 0)) return { price: null };
  app.quotes[key] = { ...app.quotes[key], p, open, ch24, ts: Date.now() };
  return { price: p };
}

async function fetchListedPrice({
  tv: ticker = '',
  cur = '',
}: PendingAsset): Promise<{ price: number | null; cur?: string }> {
  const currencyCode = getNonDollarFiatCurrency({ source: 'tv', tv: ticker });
  // The diary may not have used this currency yet, so its exchange rate may have to be fetched first.
  await ensureExchangeRate(currencyCode ?? tv.inWhole(1, cur).cur);
  if (currencyCode) return { price: tv.toUsd({ p: 1, cur: currencyCode }) };
  const { [ticker]: quote } = await tv.quotes([ticker]);
  if (!quote) return { price: null };
  app.tvq[ticker] = quote;
  return { price: tv.toUsd(quote), cur: quote.cur || undefined };
}

/**
 * Fetches the dollar price of a selected instrument. `price` is null if no data source answers. The quote is also
 * stored in the app's state, so that a new asset has a price at once.
 */
export async function fetchAssetPriceInDollars(asset: PendingAsset): Promise<{ price: number | null; cur?: string }> {
  try {
    return await (asset.source === 'tv' ? fetchListedPrice : fetchPairPrice)(asset);
  } catch {
    return { price: null };
  }
}
