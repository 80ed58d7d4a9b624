/** Finds and adds the assets of a diary, restores archived ones, and recognises stablecoins and bitcoin. */
import {
  BITCOIN_ORANGE,
  getCurrentCategoryName,
  getPaletteColor,
  ensureCategory,
  getCashFundName,
  CATEGORY_COLORS,
} from './categories';
import type { Amounts, Asset, Diary } from '../types';
import { createUniqueId } from '../../foundation/helpers';

/**
 * Stablecoins that the user can choose without adding an asset first. Their assets are created in the cash fund when
 * they are first used.
 */
export const BUILT_IN_STABLECOINS = [
  { id: 'USDT', ticker: 'USDT', name: 'Tether', kind: 'cash', color: '#26A17B' },
  { id: 'USDC', ticker: 'USDC', name: 'USD Coin', kind: 'cash', color: '#2775CA' },
] as const;

const DOLLAR_TICKERS = new Set(['USDT', 'USDC', 'FDUSD', 'DAI', 'USDE', 'TUSD']);

export const STABLECOINS = [
  'USDT',
  'USDC',
  'FDUSD',
  'DAI',
  'USDE',
  'TUSD',
  'PYUSD',
  'USDD',
  'USDP',
  'BUSD',
  'USD1',
  'RLUSD',
  'USDS',
  'GUSD',
  'LUSD',
  'FRAX',
  'USDG',
  'EURC',
  'EURT',
  'EURI',
] as const;
const STABLECOIN_TICKERS = new Set<string>(STABLECOINS);

/** The fields that `addAsset` accepts. A ticker or an id is required. */
export type NewAsset = Partial<Omit<Asset, 'createdAt' | 'archived'>>;

/** Whether an asset counts as dollars: cash or one of the main dollar stablecoins. */
export function isDollarEquivalent(asset: Pick<Asset, 'id' | 'ticker' | 'kind'> | null | undefined): boolean {
  return asset != null && (asset.kind === 'cash' || DOLLAR_TICKERS.has(asset.ticker || asset.id));
}

export function isPricedByTradingView(asset: Pick<Asset, 'source' | 'tv'> | null): boolean {
  return asset?.source === 'tv' && Boolean(asset.tv);
}

/** The key of bitcoin's own price in records of prices by asset id. The price is known even if no bitcoin is held. */
export const BITCOIN_PRICE_KEY = '__BTC';

/**
 * Whether an asset is bitcoin itself. Only an asset with the id "BTC" can be. If TradingView provides its price, its
 * symbol must be one for the price of bitcoin, such as "BITSTAMP:BTCUSD" or the future "CME:BTC1!". A listed fund with
 * the ticker "BTC" therefore isn't bitcoin. Nor is an asset that the user has changed into another coin, because it
 * keeps its id.
 */
export function isBitcoin(asset: Pick<Asset, 'id' | 'source' | 'tv'> & Partial<Pick<Asset, 'sym'>>): boolean {
  if (asset.id !== 'BTC') return false;
  if (isPricedByTradingView(asset)) return /:(BTC|XBT)(\d|[A-Z]{3})/i.test(asset.tv ?? '');
  return !asset.sym || /^BTC/i.test(asset.sym);
}

/** Whether an asset has the ticker of a known stablecoin, in dollars or in another currency. */
export function isStablecoin(asset: Asset | null | undefined): boolean {
  return asset != null && STABLECOIN_TICKERS.has((asset.ticker || asset.id).toUpperCase());
}

export function findAssetInDiary(doc: Diary, id: string | null | undefined): Asset | null {
  return doc.assets.find((one) => one.id === id) ?? null;
}

export function listUnarchivedAssets(doc: Diary): Asset[] {
  return doc.assets.filter((one) => !one.archived);
}

/** Archived assets that are held again become active. An asset that was archived while it was held stays archived. */
export function unarchiveNewlyHeldAssets(
  doc: Diary,
  unitsBefore: Readonly<Amounts>,
  unitsNow: Readonly<Amounts>,
): void {
  for (const one of doc.assets) if (one.archived && !unitsBefore[one.id] && unitsNow[one.id]) one.archived = false;
}

/**
 * Returns the id that a new asset should get. The id "BTC" is reserved for bitcoin, so a listed fund with this ticker
 * gets the name of its exchange in its id.
 */
function chooseAssetId({ id, ticker, source, tv }: NewAsset): string {
  const wanted = id || ticker || '';
  return wanted === 'BTC' && !isBitcoin({ id: wanted, source, tv }) ? `${wanted}-${tv?.split(':')[0]}` : wanted;
}

function findFreeId(doc: Diary, wantedId: string): string {
  let id = wantedId;
  while (findAssetInDiary(doc, id)) id = `${wantedId}-${createUniqueId().slice(-3)}`;
  return id;
}

/**
 * Returns the first color of the palette that no asset has, except bitcoin's orange. When all are taken, colors are
 * repeated.
 */
export function findUnusedAssetColor({ assets }: Pick<Diary, 'assets'>): string {
  const taken = new Set([BITCOIN_ORANGE, ...assets.map(({ color }) => color)]);
  return CATEGORY_COLORS.find((color) => !taken.has(color)) ?? getPaletteColor(assets.length);
}

/** Adds an asset to the diary. The caller must then add an operation or rebuild the diary. */
export function addAsset(doc: Diary, fields: NewAsset): Asset {
  const id = findFreeId(doc, chooseAssetId(fields));
  const made: Asset = {
    id,
    ticker: fields.ticker || id,
    name: fields.name || fields.ticker || id,
    sym: fields.sym ?? null,
    cat: fields.cat ? getCurrentCategoryName(doc, fields.cat) : 'Прочее',
    color: fields.color || findUnusedAssetColor(doc),
    kind: fields.kind ?? 'market',
    createdAt: Date.now(),
    archived: false,
  };
  if (fields.source === 'tv') {
    Object.assign(made, {
      source: 'tv',
      tv: fields.tv,
      cur: fields.cur || 'USD',
      tvType: fields.tvType ?? '',
      sym: null,
    });
  } else if (fields.source && fields.source !== 'mexc') {
    made.source = fields.source;
  }
  if (fields.logo) made.logo = fields.logo;
  if (fields.ex) made.ex = fields.ex;
  made.cat = ensureCategory(doc, made.cat).name;
  doc.assets.push(made);
  return made;
}

/** The built-in stablecoins that aren't among the active assets. */
export function listMissingBuiltInStablecoins(doc: Diary): (typeof BUILT_IN_STABLECOINS)[number][] {
  const held = new Set(listUnarchivedAssets(doc).flatMap((one) => [one.id, one.ticker]));
  return BUILT_IN_STABLECOINS.filter((one) => !held.has(one.id));
}

/**
 * Returns the asset of a built-in stablecoin, which is created or restored from the archive if necessary. For any other
 * id, returns the existing asset or null.
 */
export function ensureBuiltInStablecoin(doc: Diary, id: string): Asset | null {
  const builtin = BUILT_IN_STABLECOINS.find((one) => one.id === id);
  if (!builtin) return findAssetInDiary(doc, id);
  const known = doc.assets.find((one) => one.id === id || one.ticker === id);
  if (!known) return addAsset(doc, { ...builtin, cat: getCashFundName(doc) });
  known.archived = false;
  return known;
}
