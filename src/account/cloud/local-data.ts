/** Whether a device that signs in holds anything that the account's copy must not simply replace. */
import { DEFAULT_QUOTES } from '../../app/quotes/quote-list';
import { newDb } from '../../diary/document/document';
import { migrate } from '../../diary/opening/migrate';
import type { Settings } from '../../diary/settings';
import { T } from '../../foundation/i18n';
import { listOr, recordOr } from '../../foundation/untrusted';
import { same } from '../merge/canonical';
import { type Copy, isEmpty } from '../merge/copy';
import { VOLATILE } from '../merge/fingerprint';

/**
 * Parts of the diary that count if they differ from those of a new, migrated one. A null or
 * missing part doesn't count.
 */
const RECORDS = ['assets', 'categories', 'plan', 'subPlans', 'baseline', 'stakes', 'alerts', 'catAlias'];
/**
 * Settings that count as soon as they hold one entry.
 */
const ARRANGED: readonly (keyof Settings)[] = [
  'chartPaneLayout',
  'chartStudyParams',
  'chartKit',
  'chartStudies',
  'chartStudyHidden',
  'chartStudyFav',
  'opActionGroups',
  'opOrder',
];

const isFilled = (value: unknown): boolean => typeof value === 'object' && Object.keys(value ?? {}).length > 0;

function differsFromFresh({ db }: Copy): boolean {
  const fresh = newDb();
  // The keys are listed before migrate runs, so a setting that only the migration adds isn't
  // compared.
  const options = (Object.keys(fresh.settings) as (keyof Settings)[]).filter(
    (key) => key !== 'setup' && !VOLATILE.includes(key),
  );
  migrate(fresh);
  const [now, usual] = [recordOr(db), recordOr(fresh)];
  // Undefined counts as unchanged, and so does the default quote list, whatever the new diary
  // holds.
  const isChosen = (key: keyof Settings): boolean => {
    const value = db.settings[key];
    return (
      value !== undefined && !same(value, fresh.settings[key]) && !(key === 'quotes' && same(value, DEFAULT_QUOTES))
    );
  };
  return RECORDS.some((key) => now[key] != null && !same(now[key], usual[key])) || options.some(isChosen);
}

/**
 * A second group counts even if it is empty. The first needs items or a name of its own: 'Мои'
 * counts, but the default name, in Russian or translated, doesn't.
 */
function hasFavourites({ watchlist }: Settings): boolean {
  return listOr(recordOr(watchlist)['groups']).some((group, place) => {
    const { items, name } = recordOr(group);
    return place > 0 || isFilled(items) || (Boolean(name) && name !== 'Избранное' && name !== T('Избранное'));
  });
}

/**
 * One finding is enough. Drawings count per chart, so { A: [] } gives false and { A: [{ id: '1' }]
 * } true. A demo account counts only once it has fills.
 */
export function hasLocalData(copy: Copy): boolean {
  const { settings } = copy.db;
  return (
    !isEmpty(copy) ||
    isFilled(copy.portfolios) ||
    differsFromFresh(copy) ||
    hasFavourites(settings) ||
    Object.values(recordOr(settings.chartDraw)).some(isFilled) ||
    ARRANGED.some((key) => isFilled(settings[key])) ||
    isFilled(recordOr(settings.paper)['fills'])
  );
}
