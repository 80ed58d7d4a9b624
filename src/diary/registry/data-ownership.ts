/**
 * Whose each part of a diary's document is. What is the app's lies in the file of whichever portfolio is open and goes along
 * when another one opens; in the file of a closed portfolio it is as old as that file. Whoever carries, compares or merges
 * documents asks here.
 */
import { MIGRATION_FLAGS } from '../opening/migrate';
import type { DataOwner } from '../../foundation/storage/diary-port';
import type { CurrentRateSettings, Settings } from '../settings';
import type { Diary } from '../types';

const FIELDS: Readonly<Record<Exclude<keyof Diary, 'settings'>, DataOwner>> = {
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

/** The settings that stay with a portfolio. Every other one belongs to the app. */
export const OWN = [
  'portfolioName',
  'setup',
  'useCats',
  'kpiCat',
  'catsShown',
  'preloadSeen',
  'pfKind',
] as const satisfies readonly (keyof Settings)[];

/** The app's, but no change of them is the person's. */
export const CURRENT_RATE_SETTINGS = Object.keys({
  fxBest: true,
  fxBestErr: true,
  fxCbr: true,
  fxLive: true,
  fxErr: true,
} satisfies Record<keyof CurrentRateSettings, true>) as (keyof CurrentRateSettings)[];

const OF_FIELDS = new Map<string, DataOwner>(Object.entries(FIELDS));
const OF_SETTINGS = new Map<string, DataOwner>([
  ...[...OWN, ...MIGRATION_FLAGS].map((key) => [key, 'portfolio'] as const),
  ...CURRENT_RATE_SETTINGS.map((key) => [key, 'now'] as const),
]);

/** What another version of the app has added counts as any other part of its kind. */
export function getFieldOwner(field: string, setting?: string): DataOwner {
  return setting === undefined ? (OF_FIELDS.get(field) ?? 'portfolio') : (OF_SETTINGS.get(setting) ?? 'app');
}

export const listFieldsOwnedBy = (owner: DataOwner): string[] =>
  [...OF_FIELDS.keys()].filter((field) => getFieldOwner(field) === owner);

const isOwn = (setting: string): boolean => getFieldOwner('settings', setting) === 'portfolio';

export function pickPortfolioSettings(settings: object): Partial<Settings> {
  return Object.fromEntries(Object.entries(settings).filter(([key]) => isOwn(key)));
}

/** What of a document is the app's: its settings, alerts and their history, the same records. */
export function pickAppData(doc: object): { settings?: Partial<Settings> } & Record<string, unknown> {
  const settings: unknown = Reflect.get(doc, 'settings');
  const shared = Object.entries(settings ?? {}).filter(([key]) => !isOwn(key));
  return {
    ...(settings != null && { settings: Object.fromEntries(shared) }),
    ...Object.fromEntries(listFieldsOwnedBy('app').map((field) => [field, Reflect.get(doc, field)])),
  };
}

/** The app's part goes along to the portfolio that opens. */
export function copyAppData(from: Diary, to: Diary): void {
  const { settings, ...rest } = pickAppData(from);
  Object.assign(to, rest, { settings: { ...to.settings, ...settings } });
}
