/**
 * Reads and saves the favourites, which are stored in the diary's settings. They are written back only after a change
 * by the user.
 */
import { runAllOrLogErrors } from '../../app/run-or-log-error';
import { saveDiaryLater } from '../../app/save';
import { engine } from '../../diary/engine';
import { i18n } from '../../foundation/i18n';
import type { QuoteItem } from '../../market/types';
import {
  parseFavourites,
  type Favourite,
  type Favourites,
  type FavouriteGroup,
  getFavouriteKey,
  parseFavouriteInstrument,
} from './favourites-model';

const SETTING = 'watchlist';

interface CachedFavourites {
  model: Favourites;
  byKey: Map<string, Favourite>;
  /** The value in the diary's settings from which the favourites were read. */
  storedValue: unknown;
  /**
   * The JSON text of `storedValue` when the favourites were last read or saved. A comparison with the current text
   * shows whether the object has been changed since.
   */
  storedText: string | undefined;
  /**
   * The language and translations with which the favourites were read. The name of the default group depends on them
   * until the group is stored.
   */
  language: string;
}

let cached: CachedFavourites | null = null;
const listeners = new Set<() => void>();

function readStoredFavourites(): unknown {
  return engine.get()?.settings[SETTING];
}

function createCacheEntry(model: Favourites): CachedFavourites {
  const items = model.groups.flatMap((group) => group.items);
  return {
    model,
    byKey: new Map(items.map((item) => [getFavouriteKey(item.q), item])),
    storedValue: readStoredFavourites(),
    storedText: JSON.stringify(readStoredFavourites()),
    language: i18n.wording,
  };
}

function getCached(): CachedFavourites {
  if (!cached || cached.storedValue !== readStoredFavourites() || cached.language !== i18n.wording)
    cached = createCacheEntry(parseFavourites(readStoredFavourites()));
  return cached;
}

/**
 * Returns the favourites of the open diary. Callers may change the object, but must call `saveFavourites` afterwards.
 */
export function getFavourites(): Favourites {
  return getCached().model;
}

/** Calls `listener` after each change, until the returned function is called. */
export function onFavouritesChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function saveFavourites(): void {
  const model = getFavourites();
  const settings = engine.get()?.settings;
  if (settings) settings[SETTING] = model;
  cached = createCacheEntry(model);
  saveDiaryLater();
  runAllOrLogErrors('favourites', [...listeners]);
}

/**
 * Reads the favourites again if they were changed elsewhere, for example in another browser tab. Such a change can
 * leave the stored object the same and change only its content, so the JSON text is compared.
 */
export function reloadFavourites(): void {
  if (!cached || cached.storedText === JSON.stringify(readStoredFavourites())) return;
  cached = null;
  runAllOrLogErrors('favourites', [...listeners]);
}

export function findFavourite(instrument: unknown): Favourite | undefined {
  return getCached().byKey.get(getFavouriteKey(instrument));
}

/** Whether an instrument is a favourite. A coin's pair against USDT counts as the same favourite on every exchange. */
export function isFavourite(instrument: unknown): boolean {
  return findFavourite(instrument) !== undefined;
}

/** The name of an instrument's colour mark; null if it has none. */
export function getFavouriteColourName(instrument: unknown): string | null {
  return findFavourite(instrument)?.mark ?? null;
}

/** Returns the instruments of all groups in the order in which they are listed. */
export function listFavouriteInstruments(): QuoteItem[] {
  return Array.from(getCached().byKey.values(), ({ q }) => q);
}

export function findFavouriteGroup(id: string | null | undefined): FavouriteGroup | undefined {
  return getFavourites().groups.find((group) => group.id === id);
}

/** Finds a favourite by its own id, which isn't the key of its instrument. `index` is its position in the group. */
export function findFavouriteById(id: string): { group: FavouriteGroup; item: Favourite; index: number } | null {
  for (const group of getFavourites().groups) {
    const item = group.items.find((favourite) => favourite.id === id);
    if (item) return { group, item, index: group.items.indexOf(item) };
  }
  return null;
}

/**
 * Returns the instrument to store when an asset or a quote is added to the favourites. `a` is the asset's id. Returns
 * null if there is no market price.
 */
export function toFavouriteInstrument(request: { a?: string; q?: QuoteItem } | null | undefined): QuoteItem | null {
  if (request?.q) return parseFavouriteInstrument(request.q);
  const asset = engine.asset(request?.a ?? '');
  if (!asset) return null;
  const named = { name: asset.ticker || asset.id, sub2: asset.name, cur: asset.cur };
  return engine.isTv(asset)
    ? parseFavouriteInstrument({ ...named, src: 'tv', sym: asset.tv, type: asset.tvType })
    : parseFavouriteInstrument({ ...named, src: asset.source, sym: asset.sym, type: 'crypto' });
}
