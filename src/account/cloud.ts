/** The account's encrypted copy of the diary. The rules are in `merge/` and `sync/`; `cloud/` joins them to the app. */
import { runWhenLeader } from '../diary/portfolios/switch-portfolio';
import { QZ } from '../foundation/qz';
import { resetFormerSyncState, forgetFormerAccount, portfolioCreated } from './client/account-record';
import { cloudForms } from './cloud-sheets/forms';
import { backupObject, getLiveBackupData } from './cloud/backup-object';
import { look, start, stop, sync } from './cloud/live-sync';
import { removeLeftoverData, captureLeftoverData } from './cloud/leftover-data';
import { markConflictOffered, enabled, syncPorts } from './cloud/sync-ports';
import { watchBackups } from './cloud/backup-event-stream';
import { type BackupData, counts, isEmpty } from './merge/backup-data';
import { fingerprint } from './merge/fingerprint';
import { merge } from './merge/merge';
import { server } from './server';
import { recoveryList, recoveryObject } from './sync/recovery';
import type { RevisionInfo } from './sync/sync-state';
import { SETTLE, type SignInResult } from './sync/synchroniser';
import { download, type UploadResult, type UploadOptions } from './sync/transfer';

/** The live channel runs afterwards, however the first copy fares. */
async function afterSignIn(backup?: Partial<RevisionInfo> | null): Promise<SignInResult> {
  await new Promise<void>(runWhenLeader);
  const result = await sync.afterSignIn(backup).finally(start);
  if (result === 'ask') markConflictOffered();
  return result;
}

function upload(options?: UploadOptions): Promise<UploadResult | undefined> {
  start();
  return sync.upload(options);
}

/** The diary that begins now has nothing to do with what was agreed on before, in this session or the last one. */
function begunAnew(): void {
  forgetFormerAccount();
  sync.begunAnew();
}

export const cloud = {
  SETTLE,
  backupObject,
  counts,
  isEmpty: (copy: BackupData = getLiveBackupData()): boolean => isEmpty(copy),
  fingerprint,
  merge,
  enabled,
  status: sync.status.bind(sync),
  changed: sync.changed.bind(sync),
  settle: sync.settle.bind(sync),
  begunAnew,
  portfolioCreated,
  endAgreement: resetFormerSyncState,
  leftBehind: captureLeftoverData,
  dropLeftBehind: removeLeftoverData,
  flush: sync.flush.bind(sync),
  restore: sync.restore.bind(sync),
  keepLocal: sync.keepLocal.bind(sync),
  check: look,
  hasLooked: (): boolean => sync.firstLook.isOver(),
  upload,
  download: (rev?: number) => download(syncPorts, rev),
  base: (rev?: number): Promise<BackupData | null> => sync.session.base.read(rev),
  recoveryList: () => recoveryList(syncPorts),
  recoveryObject: (id: string) => recoveryObject(syncPorts, id),
  afterSignIn,
  start,
  stop,
};

QZ.cloud = cloud;
Object.assign(server, { watchBackups });
QZ.forms = Object.assign(QZ.forms ?? {}, cloudForms);
