/** Merges the changes of this device and of the account since the last copy that both had. */
import { DEFAULT_PORTFOLIO_ID } from '../../diary/registry/portfolio-registry';
import { pickPortfolioSettings, pickAppWideData } from '../../diary/registry/data-ownership';
import { arrayOrEmpty, isRecord, recordOrEmpty } from '../../foundation/type-guards';
import {
  type BackupObject,
  type BackupData,
  listPortfolioRecords,
  type PortfolioRecord,
  type UnknownRecord,
  omitKeys,
} from './backup-data';
import { mergeDiaryDocuments } from './merge-documents';
import { type ListMergeRule, mergeLists } from './merge-rules';
import { isPortfolioUnchangedByUser, getDemoAccountLastUseTime } from './user-data';

type OptionalBackup = Partial<BackupData> | null | undefined;

/**
 * Returns the assets of a combined portfolio's members, also of those that only one of its `versions` has. Where several
 * members use the same id, the combined portfolio uses it for the asset of the first one, which is therefore the last
 * in this list.
 */
function listMemberAssets(versions: readonly PortfolioRecord[], portfolios: readonly PortfolioRecord[]): unknown[] {
  return versions
    .flatMap(({ db }) => arrayOrEmpty(recordOrEmpty(db['sum'])['members']))
    .toReversed()
    .flatMap((member) => portfolios.filter(({ id }) => id === member))
    .flatMap((portfolio) => arrayOrEmpty(portfolio.db['assets']));
}

const createPortfolioRule = (portfolios: readonly PortfolioRecord[]): ListMergeRule<PortfolioRecord> => ({
  keyOf: ({ id }) => id,
  both: (base, local, remote): PortfolioRecord => ({
    id: local.id,
    name: local.name ?? remote.name,
    db: mergeDiaryDocuments(base?.db, local.db, remote.db, listMemberAssets([local, remote], portfolios)),
  }),
  untouched: isPortfolioUnchangedByUser,
});

/** The app's settings and the alerts, which are stored in the document of the open portfolio. */
const pickSharedData = (backup: OptionalBackup): UnknownRecord => pickAppWideData(recordOrEmpty(backup?.db));

function applySharedData(db: UnknownRecord, shared: UnknownRecord): UnknownRecord {
  const settings = { ...pickPortfolioSettings(recordOrEmpty(db['settings'])), ...recordOrEmpty(shared['settings']) };
  return { ...db, ...shared, ...(shared['settings'] !== undefined && { settings }) };
}

/**
 * Merges two versions of the diary by what each has changed since `base`, the last copy that both had. The result
 * shares records with the given versions.
 */
export function mergeBackups(base: OptionalBackup, local: OptionalBackup, remote: OptionalBackup): BackupObject {
  const [localPortfolios, remotePortfolios] = [listPortfolioRecords(local), listPortfolioRecords(remote)];
  // Each side may have deleted the portfolios that the other side kept. One is restored, because a diary without
  // portfolios can't be opened.
  const [open = localPortfolios[0], ...others] = mergeLists(
    listPortfolioRecords(base),
    localPortfolios,
    remotePortfolios,
    createPortfolioRule([...localPortfolios, ...remotePortfolios]),
  );
  const db = applySharedData(
    open?.db ?? {},
    mergeDiaryDocuments(pickSharedData(base), pickSharedData(local), pickSharedData(remote)),
  );
  if (open && open.id !== (db['pfId'] ?? DEFAULT_PORTFOLIO_ID)) db['pfId'] = open.id;
  return {
    ...omitKeys(local, ['portfolios']),
    exportedAt: new Date().toISOString(),
    db,
    ...(others.length > 0 && { portfolios: others }),
  } as unknown as BackupObject;
}

/**
 * Adds the alerts, favourites and exchanger quotes of `source` to a backup, but not the diary of `source`. The demo
 * account is added only if the backup's own was never used.
 */
export function mergeNonDiaryDataIntoBackup(backup: BackupData, source: BackupData): BackupData {
  const [sharedData, { settings, ...lists }] = [pickSharedData(backup), pickSharedData(source)];
  const { watchlist, paper, heard } = recordOrEmpty(settings);
  const isTraded = getDemoAccountLastUseTime(recordOrEmpty(sharedData['settings'])['paper']) > 0;
  const additions = {
    ...lists,
    settings: { watchlist, ...(isRecord(heard) && { heard }), ...(!isTraded && { paper }) },
  };
  return {
    ...backup,
    db: applySharedData(backup.db as unknown as UnknownRecord, mergeDiaryDocuments(null, sharedData, additions)),
  } as unknown as BackupData;
}

/** Returns what a user can create without a diary: alerts, favourites and a demo account. */
export function extractNonDiaryData(backup: OptionalBackup): UnknownRecord {
  const { settings, ...lists } = pickSharedData(backup);
  const { watchlist, paper } = recordOrEmpty(settings);
  return { ...lists, settings: { watchlist, paper } };
}

/** Returns the alerts, favourites and demo account of `now`, reduced to what was added or changed since `before`. */
export function extractNonDiaryDataChangedSince(before: UnknownRecord, now: OptionalBackup): UnknownRecord {
  return mergeDiaryDocuments(before, extractNonDiaryData(now), { alerts: [], alertLog: [], settings: {} });
}

/**
 * Copies the app's settings and the alerts from the open portfolio to all others. Otherwise a deleted setting could
 * return from another portfolio's older copy.
 */
export function copySharedDataToAllPortfolios(backup: BackupData): BackupData {
  const shared = pickSharedData(backup);
  const [, ...others] = listPortfolioRecords(backup);
  return {
    ...backup,
    portfolios: others.map((one) => ({ ...one, db: applySharedData(one.db, shared) })),
  } as unknown as BackupData;
}
