import { BITCOIN_ORANGE, catAlias, getPaletteColor, ensureCategory, fundName, PALETTE } from './categories';
import type { Amounts, Asset, Diary } from '../types';
import { uid } from '../../foundation/helpers';

/** Stablecoins that come into the cash fund when they are first used. */
export const BUILTIN = [
  { id: 'USDT', ticker: 'USDT', name: 'Tether', kind: 'cash', color: '#26A17B' },
  { id: 'USDC', ticker: 'USDC', name: 'USD Coin', kind: 'cash', color: '#2775CA' },
] as const;

const STABLE = new Set(['USDT', 'USDC', 'FDUSD', 'DAI', 'USDE', 'TUSD']);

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

/** What `addAsset` is told of an instrument: a ticker or an id at least. */
export type NewAsset = Partial<Omit<Asset, 'createdAt' | 'archived'>>;

export function isStable(asset: Pick<Asset, 'id' | 'ticker' | 'kind'> | null | undefined): boolean {
  return asset != null && (asset.kind === 'cash' || STABLE.has(asset.ticker || asset.id));
}

/** Priced by TradingView. */
export function isTv(asset: Pick<Asset, 'source' | 'tv'> | null): boolean {
  return asset?.source === 'tv' && Boolean(asset.tv);
}

/** What bitcoin itself costs, whoever holds it: its name among prices that go by asset. */
export const BITCOIN_PRICE_KEY = '__BTC';

/** A listed fund may have its ticker, and so its id. What somebody typed by hand is bitcoin: "BITSTAMP:BTCUSD", or the future "CME:BTC1!". */
export function isBitcoin(asset: Pick<Asset, 'id' | 'source' | 'tv'>): boolean {
  return asset.id === 'BTC' && (!isTv(asset) || /:(BTC|XBT)(\d|[A-Z]{3})/i.test(asset.tv ?? ''));
}

export function isStablecoin(asset: Asset | null | undefined): boolean {
  return asset != null && STABLECOIN_TICKERS.has((asset.ticker || asset.id).toUpperCase());
}

export function asset(doc: Diary, id: string | null | undefined): Asset | null {
  return doc.assets.find((one) => one.id === id) ?? null;
}

export function activeAssets(doc: Diary): Asset[] {
  return doc.assets.filter((one) => !one.archived);
}

/** An archived asset that is held again is active again. One that was archived with its units stays where it was put. */
export function unarchiveHeldAssets(doc: Diary, before: Readonly<Amounts>, now: Readonly<Amounts>): void {
  for (const one of doc.assets) if (one.archived && !before[one.id] && now[one.id]) one.archived = false;
}

/** "BTC" is bitcoin's, also when a listed fund with that ticker comes first: it has its exchange beside it. */
function wantedId({ id, ticker, source, tv }: NewAsset): string {
  const wanted = id || ticker || '';
  return wanted === 'BTC' && !isBitcoin({ id: wanted, source, tv }) ? `${wanted}-${tv?.split(':')[0]}` : wanted;
}

function freeId(doc: Diary, wanted: string): string {
  let id = wanted;
  while (asset(doc, id)) id = `${wanted}-${uid().slice(-3)}`;
  return id;
}

/** The first that no asset has. Orange is Bitcoin's, whoever else comes first. */
export function findUnusedAssetColor({ assets }: Pick<Diary, 'assets'>): string {
  const taken = new Set([BITCOIN_ORANGE, ...assets.map(({ color }) => color)]);
  return PALETTE.find((color) => !taken.has(color)) ?? getPaletteColor(assets.length);
}

/** The caller follows with an operation or a rebuild. */
export function addAsset(doc: Diary, def: NewAsset): Asset {
  const id = freeId(doc, wantedId(def));
  const made: Asset = {
    id,
    ticker: def.ticker || id,
    name: def.name || def.ticker || id,
    sym: def.sym ?? null,
    cat: def.cat ? catAlias(doc, def.cat) : 'Прочее',
    color: def.color || findUnusedAssetColor(doc),
    kind: def.kind ?? 'market',
    createdAt: Date.now(),
    archived: false,
  };
  if (def.source === 'tv') {
    Object.assign(made, { source: 'tv', tv: def.tv, cur: def.cur || 'USD', tvType: def.tvType ?? '', sym: null });
  } else if (def.source && def.source !== 'mexc') {
    made.source = def.source;
  }
  if (def.logo) made.logo = def.logo;
  if (def.ex) made.ex = def.ex;
  made.cat = ensureCategory(doc, made.cat).name;
  doc.assets.push(made);
  return made;
}

export function missingBuiltins(doc: Diary): (typeof BUILTIN)[number][] {
  const held = new Set(activeAssets(doc).flatMap((one) => [one.id, one.ticker]));
  return BUILTIN.filter((one) => !held.has(one.id));
}

/** The asset of a built-in stablecoin, brought back from the archive or made on the spot. */
export function ensureBuiltin(doc: Diary, id: string): Asset | null {
  const builtin = BUILTIN.find((one) => one.id === id);
  if (!builtin) return asset(doc, id);
  const known = doc.assets.find((one) => one.id === id || one.ticker === id);
  if (!known) return addAsset(doc, { ...builtin, cat: fundName(doc) });
  known.archived = false;
  return known;
}
