/** The favourites in the settings: a cleaned model of them, which only a change by the person writes back. */
import { attemptAll } from '../../app/attempt';
import { save } from '../../app/save';
import { engine } from '../../diary/engine';
import { i18n } from '../../foundation/i18n';
import type { QuoteItem } from '../../market/types';
import { clean, type Favourite, type Favourites, type FavouriteGroup, key, quote } from './model';

const SETTING = 'watchlist';

interface Known {
  model: Favourites;
  byKey: Map<string, Favourite>;
  /** The stored value that the model stands for, and what it said then. */
  from: unknown;
  said: string | undefined;
  /** The first group is named in the language of the moment until it is stored. */
  wording: string;
}

let known: Known | null = null;
const listeners = new Set<() => void>();

function stored(): unknown {
  return engine.get()?.settings[SETTING];
}

function knownAs(model: Favourites): Known {
  const items = model.groups.flatMap((group) => group.items);
  return {
    model,
    byKey: new Map(items.map((item) => [key(item.q), item])),
    from: stored(),
    said: JSON.stringify(stored()),
    wording: i18n.wording,
  };
}

function current(): Known {
  if (!known || known.from !== stored() || known.wording !== i18n.wording) known = knownAs(clean(stored()));
  return known;
}

export function state(): Favourites {
  return current().model;
}

/** Until the answered function is called. */
export function onChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function commit(): void {
  const model = state();
  const settings = engine.get()?.settings;
  if (settings) settings[SETTING] = model;
  known = knownAs(model);
  save();
  attemptAll('favourites', [...listeners]);
}

/** Another tab of the browser changes the stored record in place, where its identity tells nothing. */
export function reloadFavourites(): void {
  if (!known || known.said === JSON.stringify(stored())) return;
  known = null;
  attemptAll('favourites', [...listeners]);
}

export function findFavourite(given: unknown): Favourite | undefined {
  return current().byKey.get(key(given));
}

export function has(given: unknown): boolean {
  return findFavourite(given) !== undefined;
}

export function markOf(given: unknown): string | null {
  return findFavourite(given)?.mark ?? null;
}

export function instruments(): QuoteItem[] {
  return Array.from(current().byKey.values(), ({ q }) => q);
}

export function findGroup(id: string | null | undefined): FavouriteGroup | undefined {
  return state().groups.find((group) => group.id === id);
}

export function find(id: string): { group: FavouriteGroup; item: Favourite; index: number } | null {
  for (const group of state().groups) {
    const item = group.items.find((each) => each.id === id);
    if (item) return { group, item, index: group.items.indexOf(item) };
  }
  return null;
}

/** The favourite that an asset or a quote would be. */
export function fromSpec(request: { a?: string; q?: QuoteItem } | null | undefined): QuoteItem | null {
  if (request?.q) return quote(request.q);
  const asset = engine.asset(request?.a ?? '');
  if (!asset) return null;
  const named = { name: asset.ticker || asset.id, sub2: asset.name, cur: asset.cur };
  return engine.isTv(asset)
    ? quote({ ...named, src: 'tv', sym: asset.tv, type: asset.tvType })
    : quote({ ...named, src: asset.source, sym: asset.sym, type: 'crypto' });
}
