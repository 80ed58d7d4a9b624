/**
 * Whose each part of a diary's document is. What is the app's lies in the file of whichever portfolio is open and goes along
 * when another one opens; in the file of a closed portfolio it is as old as that file. Whoever carries, compares or merges
 * documents asks here.
 */
import { DOCUMENT_FLAGS } from '../opening/migrate';
import type { Owner } from '../../foundation/storage/ports';
import type { RatesOfNow, Settings } from '../settings';
import type { Diary } from '../types';

const FIELDS: Readonly<Record<Exclude<keyof Diary, 'settings'>, Owner>> = {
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
export const RATES_OF_NOW = Object.keys({
  fxBest: true,
  fxBestErr: true,
  fxCbr: true,
  fxLive: true,
  fxErr: true,
} satisfies Record<keyof RatesOfNow, true>) as (keyof RatesOfNow)[];

const OF_FIELDS = new Map<string, Owner>(Object.entries(FIELDS));
const OF_SETTINGS = new Map<string, Owner>([
  ...[...OWN, ...DOCUMENT_FLAGS].map((key) => [key, 'portfolio'] as const),
  ...RATES_OF_NOW.map((key) => [key, 'now'] as const),
]);

/** What another version of the app has added counts as any other part of its kind. */
export function ownerOf(field: string, setting?: string): Owner {
  return setting === undefined ? (OF_FIELDS.get(field) ?? 'portfolio') : (OF_SETTINGS.get(setting) ?? 'app');
}

export const fieldsOf = (owner: Owner): string[] => [...OF_FIELDS.keys()].filter((field) => ownerOf(field) === owner);

const isOwn = (setting: string): boolean => ownerOf('settings', setting) === 'portfolio';

export function ownSettings(settings: object): Partial<Settings> {
  return Object.fromEntries(Object.entries(settings).filter(([key]) => isOwn(key)));
}

/** What of a document is the app's: its settings, alerts and their history, the same records. */
export function partOfApp(doc: object): { settings?: Partial<Settings> } & Record<string, unknown> {
  const settings: unknown = Reflect.get(doc, 'settings');
  const shared = Object.entries(settings ?? {}).filter(([key]) => !isOwn(key));
  return {
    ...(settings != null && { settings: Object.fromEntries(shared) }),
    ...Object.fromEntries(fieldsOf('app').map((field) => [field, Reflect.get(doc, field)])),
  };
}

/** The app's part goes along to the portfolio that opens. */
export function copyAppData(from: Diary, to: Diary): void {
  const { settings, ...rest } = partOfApp(from);
  Object.assign(to, rest, { settings: { ...to.settings, ...settings } });
}
