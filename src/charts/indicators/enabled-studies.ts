/** Which indicators are switched on, hidden and favourite. One choice holds for every chart. */
import { save } from '../../app/save';
import { QZ } from '../../foundation/qz';
import { getChartSettings, flag } from '../model/settings';
import { study } from './catalogue';

type ListKey = 'chartStudies' | 'chartStudyHidden' | 'chartStudyFav';

function known(ids: unknown): string[] {
  return Array.isArray(ids) ? [...new Set<string>(ids.filter((id) => study(id)))] : [];
}

function read(key: ListKey): string[] {
  return known(getChartSettings()[key]);
}

/** Takes the indicator out of the list, or puts it at its end. */
function enlist(key: ListKey, id: string, listed: boolean): void {
  if (!study(id)) return;
  const others = read(key).filter((other) => other !== id);
  getChartSettings()[key] = listed ? [...others, id] : others;
  save();
}

/** In the order in which they were switched on, which is that of their panes. */
export function studies(): string[] {
  return read('chartStudies');
}

export function hiddenStudies(): string[] {
  return read('chartStudyHidden');
}

/** One that is switched off forgets that it was hidden. */
export function setStudies(ids: readonly string[]): void {
  const on = known(ids);
  const hidden = hiddenStudies().filter((id) => on.includes(id));
  Object.assign(getChartSettings(), { chartStudies: on, chartStudyHidden: hidden });
  save();
}

export function setStudyEnabled(id: string, on: boolean): void {
  const others = studies().filter((other) => other !== id);
  setStudies(on ? [...others, id] : others);
}

export function setStudyHidden(id: string, hidden: boolean): void {
  enlist('chartStudyHidden', id, hidden);
}

export function studyFavorites(): string[] {
  return read('chartStudyFav');
}

export function toggleStudyFavorite(id: string): void {
  enlist('chartStudyFav', id, !studyFavorites().includes(id));
}

/** The indicators that the owner of the server may close, with the names of their features. */
export const GATES: Readonly<Record<string, string>> = {
  bigtrades: 'ind-bigtrades',
  liqheat: 'ind-liqheat',
  liqmap: 'ind-liqmap',
};

export function studyGate(id: string): { visible: boolean; hidden?: boolean } | null {
  const feature = study(id) && GATES[id];
  return (feature && QZ.cond?.feature(feature)) || null;
}

/** A closed indicator stays switched on, and comes back when it is opened. */
export function studyAllowed(id: string): boolean {
  return studyGate(id)?.visible ?? true;
}

export function studyFits(id: string, key: string): boolean {
  const only = study(id)?.only;
  return !only || key.startsWith(`${only}:`);
}

/** What a chart of this instrument draws. */
export function getDrawnStudies(key: string): string[] {
  if (flag('hideStudies')) return [];
  const hidden = hiddenStudies();
  return studies().filter((id) => !hidden.includes(id) && studyAllowed(id) && studyFits(id, key));
}
