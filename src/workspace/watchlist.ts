/**
 * The module `QZ.watchlist`: favourites, which are instruments that the user watches, whether or not the portfolio
 * holds them. The implementation is in `favourites/`.
 */
import { on } from '../foundation/bus';
import { QZ } from '../foundation/qz';
import * as changes from './favourites/changes';
import { key, markColor, MARKS, MAX_GROUPS, MAX_ITEMS, quote } from './favourites/favourites-model';
import { FavouritesPanel, type FavouritesPanelHooks } from './favourites/favourites-panel';
import { find, fromSpec, has, instruments, markOf, reloadFavourites, state } from './favourites/favourites-store';

function mount(host: HTMLElement, hooks?: FavouritesPanelHooks): FavouritesPanel {
  return new FavouritesPanel(host, hooks);
}

/** The public functions and constants of the favourites, including all functions of `favourites/changes.ts`. */
export const watchlistModule = {
  MARKS,
  MAX_GROUPS,
  MAX_ITEMS,
  markColor,
  quote,
  fromSpec,
  key,
  state,
  find,
  instruments,
  has,
  markOf,
  ...changes,
  mount,
};
QZ.watchlist = watchlistModule;

on('diary:followed', reloadFavourites);
on('data:changed', reloadFavourites);
