/**
 * Computes a fingerprint of a diary. It is equal for the same data, whichever portfolio is open and whatever the
 * current prices are.
 */
import {
  listFieldsOwnedBy,
  pickPortfolioSettings,
  pickAppWideData,
  CURRENT_RATE_SETTINGS,
} from '../../diary/registry/data-ownership';
import type { Settings } from '../../diary/settings';
import type { AccountConnection } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { hashCanonicalJson } from './canonical-json';
import {
  type BackupData,
  listPortfolioRecords,
  type PortfolioRecord,
  type UnknownRecord,
  omitKeys,
} from './backup-data';

/** Settings that don't count for the fingerprint: those of this device alone, and current exchange rates. */
const VOLATILE_SETTINGS: readonly (keyof Settings)[] = ['server', ...CURRENT_RATE_SETTINGS];
/** Fields of a portfolio's document that change with every price update, save or backup. */
export const VOLATILE_DOCUMENT_FIELDS = [...listFieldsOwnedBy('now'), 'lastBackup'];

/**
 * Fields that change with each reading of a linked account, even without new operations. They are uploaded together
 * with the next real change.
 */
const READING_FIELDS: readonly (keyof AccountConnection)[] = [
  'last',
  'lastOk',
  'n',
  'err',
  'errAt',
  'marks',
  'bal',
  'wb',
];

/**
 * Removes the fields that change with each reading of a linked account, but keeps the day of the latest reading. So the
 * fingerprint changes once a day, and the other devices learn that the account is still being read.
 */
function omitReadingFields(link: unknown): UnknownRecord {
  return { ...omitKeys(link, READING_FIELDS), read: Math.floor(Number(recordOrEmpty(link)['last']) / DAY) };
}

/**
 * Returns a portfolio's own data, without data shared by all portfolios and without values that change by themselves,
 * such as current prices. For a combined portfolio, the record of its last update is left out, because each device
 * updates it itself.
 */
export function omitAutomaticallyChangedData({ id, db }: PortfolioRecord): UnknownRecord {
  const { members, created } = recordOrEmpty(db['sum']);
  return {
    ...omitKeys(db, [...VOLATILE_DOCUMENT_FIELDS, ...listFieldsOwnedBy('app')]),
    settings: pickPortfolioSettings(recordOrEmpty(db['settings'])),
    assets: arrayOrEmpty(db['assets']).map((asset) => omitKeys(asset, ['apiPx'])),
    api: db['api'] ? omitReadingFields(db['api']) : undefined,
    sum: db['sum'] ? { members, created } : undefined,
    pfId: id,
  };
}

export function sortPortfoliosById(backup: BackupData): PortfolioRecord[] {
  return listPortfolioRecords(backup).toSorted((a, b) => Number(a.id > b.id) - Number(a.id < b.id));
}

/**
 * Returns a hash of a backup's data, by which copies of the diary are compared. `extractData` selects which data of
 * each portfolio is included.
 */
export function hashBackup(backup: BackupData, extractData = omitAutomaticallyChangedData): string {
  const { settings, ...lists } = pickAppWideData(recordOrEmpty(backup.db));
  return hashCanonicalJson([
    sortPortfoliosById(backup).map(extractData),
    omitKeys(settings, VOLATILE_SETTINGS),
    ...Object.values(lists).map((list) => list ?? []),
  ]);
}
