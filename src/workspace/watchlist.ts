/**
 * The module `QZ.watchlist`: favourites, which are instruments that the user watches, whether or not the portfolio
 * holds them. The implementation is in `favourites/`.
 */
import { on } from '../foundation/bus';
import { QZ } from '../foundation/qz';
import {
  createFavouriteGroup,
  renameFavouriteGroup,
  removeFavouriteGroup,
  moveFavouriteGroup,
  toggleFavouriteGroup,
  addFavourite,
  setFavouriteColour,
  removeFavourite,
  removeFavouriteInstrument,
  moveFavourite,
} from './favourites/changes';
import {
  getFavouriteKey,
  getFavouriteColourCode,
  FAVOURITE_COLOURS,
  MAX_FAVOURITE_GROUPS,
  MAX_FAVOURITES,
  parseFavouriteInstrument,
} from './favourites/favourites-model';
import { FavouritesPanel, type FavouritesPanelHooks } from './favourites/favourites-panel';
import {
  findFavouriteById,
  toFavouriteInstrument,
  isFavourite,
  listFavouriteInstruments,
  getFavouriteColourName,
  reloadFavourites,
  getFavourites,
} from './favourites/favourites-store';

function mount(host: HTMLElement, hooks?: FavouritesPanelHooks): FavouritesPanel {
  return new FavouritesPanel(host, hooks);
}

/** The public functions and constants of the favourites, including all functions of `favourites/changes.ts`. */
export const watchlistModule = {
  MARKS: FAVOURITE_COLOURS,
  MAX_GROUPS: MAX_FAVOURITE_GROUPS,
  MAX_ITEMS: MAX_FAVOURITES,
  markColor: getFavouriteColourCode,
  quote: parseFavouriteInstrument,
  fromSpec: toFavouriteInstrument,
  key: getFavouriteKey,
  state: getFavourites,
  find: findFavouriteById,
  instruments: listFavouriteInstruments,
  has: isFavourite,
  markOf: getFavouriteColourName,
  createGroup: createFavouriteGroup,
  renameGroup: renameFavouriteGroup,
  removeGroup: removeFavouriteGroup,
  moveGroup: moveFavouriteGroup,
  collapse: toggleFavouriteGroup,
  add: addFavourite,
  setMark: setFavouriteColour,
  remove: removeFavourite,
  removeQuote: removeFavouriteInstrument,
  move: moveFavourite,
  mount,
};
QZ.watchlist = watchlistModule;

on('diary:followed', reloadFavourites);
on('data:changed', reloadFavourites);
