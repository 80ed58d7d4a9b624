/** Whether two diaries carry the same data, whichever portfolio is open and whatever the market does at the moment. */
import {
  listFieldsOwnedBy,
  pickPortfolioSettings,
  pickAppData,
  CURRENT_RATE_SETTINGS,
} from '../../diary/registry/data-ownership';
import type { Settings } from '../../diary/settings';
import type { AccountLink } from '../../diary/types';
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

/** This device's own, or the rates of the moment. */
const VOLATILE: readonly (keyof Settings)[] = ['server', ...CURRENT_RATE_SETTINGS];
/** They change with every tick or save. */
export const VOLATILE_DOCUMENT_FIELDS = [...listFieldsOwnedBy('now'), 'lastBackup'];

/** What each reading of an account notes anew, though nothing has happened there. It goes up with the next change. */
const OF_READING: readonly (keyof AccountLink)[] = ['last', 'lastOk', 'n', 'err', 'errAt', 'marks', 'bal', 'wb'];

/** The others hear once a day that it's still being read. */
function withoutReading(link: unknown): UnknownRecord {
  return { ...omitKeys(link, OF_READING), read: Math.floor(Number(recordOrEmpty(link)['last']) / DAY) };
}

/** What belongs to this portfolio alone. Of a sum, how its last adding-up went is each device's own. */
export function extractComparableData({ id, db }: PortfolioRecord): UnknownRecord {
  const { members, created } = recordOrEmpty(db['sum']);
  return {
    ...omitKeys(db, [...VOLATILE_DOCUMENT_FIELDS, ...listFieldsOwnedBy('app')]),
    settings: pickPortfolioSettings(recordOrEmpty(db['settings'])),
    assets: arrayOrEmpty(db['assets']).map((asset) => omitKeys(asset, ['apiPx'])),
    api: db['api'] ? withoutReading(db['api']) : undefined,
    sum: db['sum'] ? { members, created } : undefined,
    pfId: id,
  };
}

export function byId(copy: BackupData): PortfolioRecord[] {
  return listPortfolioRecords(copy).toSorted((a, b) => Number(a.id > b.id) - Number(a.id < b.id));
}

/** `dataOf`: what counts of a portfolio. */
export function fingerprint(copy: BackupData, dataOf = extractComparableData): string {
  const { settings, ...lists } = pickAppData(recordOrEmpty(copy.db));
  return hashCanonicalJson([
    byId(copy).map(dataOf),
    omitKeys(settings, VOLATILE),
    ...Object.values(lists).map((list) => list ?? []),
  ]);
}
