/** The account's encrypted copy of the diary. The rules are in `merge/` and `sync/`; `cloud/` joins them to the app. */
import { runWhenLeader } from '../diary/portfolios/switch';
import { QZ } from '../foundation/qz';
import { endAgreement, forgetFormer, portfolioCreated } from './client/record';
import { cloudForms } from './cloud-sheets/forms';
import { backupObject, diaryNow } from './cloud/backup-object';
import { look, start, stop, sync } from './cloud/channel';
import { dropLeftBehind, leftBehind } from './cloud/left-behind';
import { choiceOffered, enabled, ports } from './cloud/ports';
import { watchBackups } from './cloud/stream';
import { type Copy, counts, isEmpty } from './merge/copy';
import { fingerprint } from './merge/fingerprint';
import { merge } from './merge/merge';
import { server } from './server';
import { recoveryList, recoveryObject } from './sync/recovery';
import type { Meta } from './sync/state';
import { SETTLE, type SignInResult } from './sync/synchroniser';
import { download, type Uploaded, type UploadOptions } from './sync/transfer';

/** The live channel runs afterwards, however the first copy fares. */
async function afterSignIn(backup?: Partial<Meta> | null): Promise<SignInResult> {
  await new Promise<void>(runWhenLeader);
  const result = await sync.afterSignIn(backup).finally(start);
  if (result === 'ask') choiceOffered();
  return result;
}

function upload(options?: UploadOptions): Promise<Uploaded | undefined> {
  start();
  return sync.upload(options);
}

/** The diary that begins now has nothing to do with what was agreed on before, in this session or the last one. */
function begunAnew(): void {
  forgetFormer();
  sync.begunAnew();
}

export const cloud = {
  SETTLE,
  backupObject,
  counts,
  isEmpty: (copy: Copy = diaryNow()): boolean => isEmpty(copy),
  fingerprint,
  merge,
  enabled,
  status: sync.status.bind(sync),
  changed: sync.changed.bind(sync),
  settle: sync.settle.bind(sync),
  begunAnew,
  portfolioCreated,
  endAgreement,
  leftBehind,
  dropLeftBehind,
  flush: sync.flush.bind(sync),
  restore: sync.restore.bind(sync),
  keepLocal: sync.keepLocal.bind(sync),
  check: look,
  hasLooked: (): boolean => sync.firstLook.isOver(),
  upload,
  download: (rev?: number) => download(ports, rev),
  base: (rev?: number): Promise<Copy | null> => sync.session.base.read(rev),
  recoveryList: () => recoveryList(ports),
  recoveryObject: (id: string) => recoveryObject(ports, id),
  afterSignIn,
  start,
  stop,
};

QZ.cloud = cloud;
Object.assign(server, { watchBackups });
QZ.forms = Object.assign(QZ.forms ?? {}, cloudForms);
