/** Which indicators are enabled, hidden or favourites, for all charts. The server's owner can block some of them. */
import { saveDiaryLater } from '../../app/save';
import { QZ } from '../../foundation/qz';
import { getOpenDiarySettings, isDrawingToolbarOptionOn } from '../model/chart-settings';
import { findStudyDefinition } from './catalogue';

type ListKey = 'chartStudies' | 'chartStudyHidden' | 'chartStudyFav';

function filterKnownStudies(ids: unknown): string[] {
  return Array.isArray(ids) ? [...new Set<string>(ids.filter((id) => findStudyDefinition(id)))] : [];
}

function readStudyList(key: ListKey): string[] {
  return filterKnownStudies(getOpenDiarySettings()[key]);
}

/** Adds an indicator to the end of a stored list, or removes it. */
function updateStudyList(key: ListKey, id: string, isListed: boolean): void {
  if (!findStudyDefinition(id)) return;
  const others = readStudyList(key).filter((other) => other !== id);
  getOpenDiarySettings()[key] = isListed ? [...others, id] : others;
  saveDiaryLater();
}

/** Returns the enabled indicators in the order in which they were enabled, which is also the order of their panes. */
export function listEnabledStudies(): string[] {
  return readStudyList('chartStudies');
}

/** Returns the indicators that are enabled but hidden. */
export function listHiddenStudies(): string[] {
  return readStudyList('chartStudyHidden');
}

/** Stores which indicators are enabled. A disabled indicator is no longer marked as hidden. */
export function storeEnabledStudies(ids: readonly string[]): void {
  const on = filterKnownStudies(ids);
  const hidden = listHiddenStudies().filter((id) => on.includes(id));
  Object.assign(getOpenDiarySettings(), { chartStudies: on, chartStudyHidden: hidden });
  saveDiaryLater();
}

export function setStudyEnabled(id: string, isEnabled: boolean): void {
  const others = listEnabledStudies().filter((other) => other !== id);
  storeEnabledStudies(isEnabled ? [...others, id] : others);
}

export function setStudyHidden(id: string, isHidden: boolean): void {
  updateStudyList('chartStudyHidden', id, isHidden);
}

export function listFavoriteStudies(): string[] {
  return readStudyList('chartStudyFav');
}

export function toggleStudyFavorite(id: string): void {
  updateStudyList('chartStudyFav', id, !listFavoriteStudies().includes(id));
}

/** The indicators that the server's owner can block. Maps each indicator's id to its name in the server's settings. */
export const BLOCKABLE_STUDIES: Readonly<Record<string, string>> = {
  bigtrades: 'ind-bigtrades',
  liqheat: 'ind-liqheat',
  liqmap: 'ind-liqmap',
};

/**
 * Returns whether this account may see an indicator; null if the server's owner can't block it. Admins also see blocked
 * indicators, which have `hidden` set.
 */
export function getStudyAccess(id: string): { visible: boolean; hidden?: boolean } | null {
  const feature = findStudyDefinition(id) && BLOCKABLE_STUDIES[id];
  return (feature && QZ.cond?.feature(feature)) || null;
}

/**
 * Whether this account may see an indicator. An indicator that the server's owner has blocked stays enabled, and is
 * visible again once it is allowed.
 */
export function isStudyAllowed(id: string): boolean {
  return getStudyAccess(id)?.visible ?? true;
}

/** Whether an indicator is available for the instrument's data source. */
export function isStudyAvailableFor(id: string, instrumentKey: string): boolean {
  const only = findStudyDefinition(id)?.only;
  return !only || instrumentKey.startsWith(`${only}:`);
}

export function getVisibleStudies(instrumentKey: string): string[] {
  if (isDrawingToolbarOptionOn('hideStudies')) return [];
  const hidden = listHiddenStudies();
  return listEnabledStudies().filter(
    (id) => !hidden.includes(id) && isStudyAllowed(id) && isStudyAvailableFor(id, instrumentKey),
  );
}
