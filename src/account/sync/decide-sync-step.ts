/**
 * Decides what a sync pass does, for example upload, merge or ask the user. The functions here change nothing and make
 * no requests.
 */
import { hasAllUploads } from './version-vector';
import type { RevisionInfo, SyncState } from './sync-state';

export interface LocalDiaryState {
  hash: string;
  /** Whether the user's entries are still those of the last synchronised copy. False if there is no such copy. */
  isUnchangedByUser(): boolean;
  /** Whether the diary has no days and no operations. It may still have assets or drawings. */
  empty(): boolean;
  /**
   * Whether the diary has no content at all: no days, operations, assets, stakes or drawings, and no second portfolio
   * (see `hasDiaryContent`).
   */
  bare(): boolean;
}

interface AccountCopy extends RevisionInfo {
  hash: string;
  /**
   * For each device whose data this copy includes, a mark of its last included upload (see `version-vector.ts`). Null
   * if an older version of the app made the copy.
   */
  marks: string[] | null;
  /**
   * Whether the user's entries are the same in the diary and in the account's copy. Data that the app adds by itself
   * may differ.
   */
  alike(): boolean;
  bare(): boolean;
}

/**
 * Returns whether the account still has the revision that this device synchronised last. The time is compared too,
 * because older servers used revision numbers again after a backup was restored.
 */
function isAgreedRevision({ rev = 0, at, hash }: SyncState, account: RevisionInfo): boolean {
  return Boolean(hash) && account.rev === rev && (at == null || account.at === null || account.at === at);
}

/**
 * Whether the user has emptied a diary that had more than one entry, even if new entries were added since. The user
 * must then decide, because an automatic upload or merge would delete the earlier entries on every device.
 */
function isEmptied(state: SyncState, localDiary: LocalDiaryState): boolean {
  return Boolean(state.skipped) || (localDiary.empty() && state.hasHistory !== false);
}

/**
 * Returns whether the next sign-in will probably merge this device's diary with the account's copy. If not, and both
 * have data that differ, the user will have to choose one of them. The notice for signed-out users tells this in
 * advance.
 */
export function shouldMergeAtSignIn({ rev, legacy, conflict, unrelated }: SyncState): boolean {
  return rev !== undefined && !legacy && !conflict && !unrelated;
}

/**
 * Decides what a sync pass does next by the number of the account's latest revision, before the account's copy is
 * downloaded.
 * "rest": the diary and the account's copy are the same, or neither has any entries.
 * "upload": only this device has changed, or the account has no copy yet.
 * "publish": the server has lost the copies, so this device uploads its own.
 * "download": the account's copy is needed for the decision.
 * "conflict": the user must choose.
 * "ask again": the user hasn't resolved the conflict yet.
 */
export function decideSyncStepBeforeDownload(
  state: SyncState,
  account: RevisionInfo,
  localDiary: LocalDiaryState,
): 'rest' | 'upload' | 'publish' | 'download' | 'conflict' | 'ask again' {
  if (state.conflict?.rev === account.rev) return 'ask again';
  if (account.rev > 0) {
    if (!isAgreedRevision(state, account)) return 'download';
    return localDiary.hash === state.hash ? 'rest' : 'upload';
  }
  if (!state.rev) return state.dirty || !localDiary.empty() ? 'upload' : 'rest';
  // The server was restored from a backup that is older than the first copy. Only the devices have the data now.
  return state.conflict || state.unrelated || !state.hash || isEmptied(state, localDiary) ? 'conflict' : 'publish';
}

/**
 * Decides what a sync pass does with the account's copy after downloading it.
 * "agree": the diary and the copy are the same.
 * "take": the copy replaces the diary.
 * "merge": the changes of both are merged.
 * "publish": the server was restored from an older backup, and this device has all of its data and more.
 * "join": the copy doesn't include all earlier uploads, so it is merged without treating missing entries as deleted.
 * "unite": the diary and the copy are merged although they have no common history.
 * "adopt": the copy has no diary, so this device's stays.
 * "yield": the user has changed nothing here, so the copy replaces the diary.
 * "conflict": the user must choose.
 */
export function decideSyncStepAfterDownload(
  state: SyncState,
  remote: AccountCopy,
  localDiary: LocalDiaryState,
): 'agree' | 'take' | 'merge' | 'publish' | 'join' | 'unite' | 'adopt' | 'yield' | 'conflict' {
  if (localDiary.hash === remote.hash) return 'agree';
  const { marks = [] } = state;
  const isUnchangedHere = localDiary.hash === state.hash;
  const includesOwnUploads = hasAllUploads(remote.marks, marks);
  if (state.legacy) return 'conflict';
  if (isUnchangedHere && includesOwnUploads) return 'take';
  if (state.conflict) return 'conflict';
  if (state.unrelated || !state.hash) {
    if (!state.unrelated && localDiary.bare()) return 'take';
    if (remote.bare()) return 'adopt';
    if (includesOwnUploads && localDiary.isUnchangedByUser()) return 'yield';
    return state.fromNothing || remote.alike() ? 'unite' : 'conflict';
  }
  if (!isUnchangedHere && isEmptied(state, localDiary)) return 'conflict';
  if (includesOwnUploads) return 'merge';
  return remote.rev < (state.rev ?? 0) && hasAllUploads(marks, remote.marks ?? []) ? 'publish' : 'join';
}
