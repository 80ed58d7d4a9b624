/**
 * Tells whether a part of a diary's document belongs to the portfolio ("portfolio"), to the app ("app"), or is data
 * that changes all the time without the user ("now"). The app's data is stored in the file of the open portfolio and
 * copied when another one opens; in the file of a closed portfolio it may be outdated. Code that copies, compares or
 * merges documents uses this file.
 */
import { MIGRATION_FLAGS } from '../opening/migrate';
import type { DataOwner } from '../../foundation/storage/diary-port';
import type { CurrentRateSettings, Settings } from '../settings';
import type { Diary } from '../types';

const FIELD_OWNERS: Readonly<Record<Exclude<keyof Diary, 'settings'>, DataOwner>> = {
  alerts: 'app',
  alertLog: 'app',

  live: 'now',
  updatedAt: 'now',

  schema: 'portfolio',
  createdAt: 'portfolio',
  pfId: 'portfolio',
  assets: 'portfolio',
  categories: 'portfolio',
  subPlans: 'portfolio',
  catAlias: 'portfolio',
  formerCats: 'portfolio',
  ops: 'portfolio',
  stakes: 'portfolio',
  days: 'portfolio',
  baseline: 'portfolio',
  inflowEdits: 'portfolio',
  importInfo: 'portfolio',
  needsReimport: 'portfolio',
  lastBackup: 'portfolio',
  api: 'portfolio',
  apiWas: 'portfolio',
  sum: 'portfolio',
};

/**
 * The settings that belong to a portfolio, besides the flags of migrations. The other settings are the same for all
 * portfolios.
 */
export const PORTFOLIO_SETTINGS = [
  'portfolioName',
  'setup',
  'useCats',
  'kpiCat',
  'catsShown',
  'preloadSeen',
  'pfKind',
] as const satisfies readonly (keyof Settings)[];

/**
 * The settings that contain current exchange rates. They are the same for all portfolios, and the user never changes
 * them.
 */
export const CURRENT_RATE_SETTINGS = Object.keys({
  fxBest: true,
  fxBestErr: true,
  fxCbr: true,
  fxLive: true,
  fxErr: true,
} satisfies Record<keyof CurrentRateSettings, true>) as (keyof CurrentRateSettings)[];

const OWNER_BY_FIELD = new Map<string, DataOwner>(Object.entries(FIELD_OWNERS));
const OWNER_BY_SETTING = new Map<string, DataOwner>([
  ...[...PORTFOLIO_SETTINGS, ...MIGRATION_FLAGS].map((key) => [key, 'portfolio'] as const),
  ...CURRENT_RATE_SETTINGS.map((key) => [key, 'now'] as const),
]);

/**
 * Returns whether a field of a diary, or the given setting, belongs to the portfolio, to the app, or to the data that
 * changes without the user. Unknown fields, which another version may have added, belong to the portfolio, and unknown
 * settings to the app.
 */
export function getDiaryFieldOwner(field: string, setting?: string): DataOwner {
  return setting === undefined ? (OWNER_BY_FIELD.get(field) ?? 'portfolio') : (OWNER_BY_SETTING.get(setting) ?? 'app');
}

export const listFieldsOwnedBy = (owner: DataOwner): string[] =>
  [...OWNER_BY_FIELD.keys()].filter((field) => getDiaryFieldOwner(field) === owner);

const isPortfolioSetting = (setting: string): boolean => getDiaryFieldOwner('settings', setting) === 'portfolio';

export function pickPortfolioSettings(settings: object): Partial<Settings> {
  return Object.fromEntries(Object.entries(settings).filter(([key]) => isPortfolioSetting(key)));
}

/**
 * The parts of a document that are the same for all portfolios: settings, alerts and the alert history. Nested records
 * are those of the document itself, not copies.
 */
export function pickAppWideData(doc: object): { settings?: Partial<Settings> } & Record<string, unknown> {
  const settings: unknown = Reflect.get(doc, 'settings');
  const appSettings = Object.entries(settings ?? {}).filter(([key]) => !isPortfolioSetting(key));
  return {
    ...(settings != null && { settings: Object.fromEntries(appSettings) }),
    ...Object.fromEntries(listFieldsOwnedBy('app').map((field) => [field, Reflect.get(doc, field)])),
  };
}

/**
 * Copies what all portfolios share (settings, alerts and the alert history) from one portfolio's document into
 * another's. Nested records aren't copied, so both documents then contain the same ones.
 */
export function copyAppWideData(from: Diary, to: Diary): void {
  const { settings, ...rest } = pickAppWideData(from);
  Object.assign(to, rest, { settings: { ...to.settings, ...settings } });
}
