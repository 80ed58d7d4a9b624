/** Which indicators are enabled, hidden or favourites, for all charts. The server's owner can block some of them. */
import { save } from '../../app/save';
import { QZ } from '../../foundation/qz';
import { getOpenDiarySettings, flag } from '../model/chart-settings';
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
  save();
}

/** Returns the enabled indicators in the order in which they were enabled, which is also the order of their panes. */
export function studies(): string[] {
  return readStudyList('chartStudies');
}

/** Returns the indicators that are enabled but hidden. */
export function hiddenStudies(): string[] {
  return readStudyList('chartStudyHidden');
}

/** Stores which indicators are enabled. A disabled indicator is no longer marked as hidden. */
export function setStudies(ids: readonly string[]): void {
  const on = filterKnownStudies(ids);
  const hidden = hiddenStudies().filter((id) => on.includes(id));
  Object.assign(getOpenDiarySettings(), { chartStudies: on, chartStudyHidden: hidden });
  save();
}

export function setStudyEnabled(id: string, isEnabled: boolean): void {
  const others = studies().filter((other) => other !== id);
  setStudies(isEnabled ? [...others, id] : others);
}

export function setStudyHidden(id: string, isHidden: boolean): void {
  updateStudyList('chartStudyHidden', id, isHidden);
}

export function studyFavorites(): string[] {
  return readStudyList('chartStudyFav');
}

export function toggleStudyFavorite(id: string): void {
  updateStudyList('chartStudyFav', id, !studyFavorites().includes(id));
}

/** The indicators that the server's owner can block. Maps each indicator's id to its name in the server's settings. */
export const GATES: Readonly<Record<string, string>> = {
  bigtrades: 'ind-bigtrades',
  liqheat: 'ind-liqheat',
  liqmap: 'ind-liqmap',
};

/**
 * Returns whether this account may see an indicator; null if the server's owner can't block it. Admins also see blocked
 * indicators, which have `hidden` set.
 */
export function studyGate(id: string): { visible: boolean; hidden?: boolean } | null {
  const feature = findStudyDefinition(id) && GATES[id];
  return (feature && QZ.cond?.feature(feature)) || null;
}

/**
 * Whether this account may see an indicator. An indicator that the server's owner has blocked stays enabled, and is
 * visible again once it is allowed.
 */
export function studyAllowed(id: string): boolean {
  return studyGate(id)?.visible ?? true;
}

/** Whether an indicator is available for the instrument's data source. */
export function studyFits(id: string, instrumentKey: string): boolean {
  const only = findStudyDefinition(id)?.only;
  return !only || instrumentKey.startsWith(`${only}:`);
}

export function getVisibleStudies(instrumentKey: string): string[] {
  if (flag('hideStudies')) return [];
  const hidden = hiddenStudies();
  return studies().filter((id) => !hidden.includes(id) && studyAllowed(id) && studyFits(id, instrumentKey));
}
