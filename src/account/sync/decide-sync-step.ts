/** What a pass does, from the state, the account's revision, the fingerprints and the marks alone. */
import { hasAllUploads } from './version-vector';
import type { RevisionInfo, SyncState } from './sync-state';

export interface LocalDiaryState {
  hash: string;
  /** Only the app has changed it since the agreement. */
  asLeft(): boolean;
  /** No days and no operations. */
  empty(): boolean;
  /** Nothing but choices and settings. */
  bare(): boolean;
}

interface AccountCopy extends RevisionInfo {
  hash: string;
  /** The uploads that it grew out of. */
  marks: string[] | null;
  /** Both sides differ in nothing but what the app writes by itself. */
  alike(): boolean;
  bare(): boolean;
}

/** Older servers gave a number again after they were put back to an older day. */
function isAgreed({ rev = 0, at, hash }: SyncState, account: RevisionInfo): boolean {
  return Boolean(hash) && account.rev === rev && (at == null || account.at === null || account.at === at);
}

/** Merged or published by itself, an emptied diary would delete the history on every device. */
function isEmptied(state: SyncState, diary: LocalDiaryState): boolean {
  return Boolean(state.skipped) || (diary.empty() && state.hasHistory !== false);
}

/**
 * Whether the next sign-in merges both sides, by the state that the last session has left. Else the person is asked which of
 * them to keep. Whatever tells the person beforehand asks here.
 */
export function mergesAtSignIn({ rev, legacy, conflict, unrelated }: SyncState): boolean {
  return rev !== undefined && !legacy && !conflict && !unrelated;
}

/** Once the account has said where it stands. */
export function decideBeforeDownload(
  state: SyncState,
  account: RevisionInfo,
  diary: LocalDiaryState,
): 'rest' | 'upload' | 'publish' | 'download' | 'conflict' | 'ask again' {
  if (state.conflict?.rev === account.rev) return 'ask again';
  if (account.rev > 0) {
    if (!isAgreed(state, account)) return 'download';
    return diary.hash === state.hash ? 'rest' : 'upload';
  }
  if (!state.rev) return state.dirty || !diary.empty() ? 'upload' : 'rest';
  // The server was put back to a day before the first copy: what there was is on the devices alone.
  return state.conflict || state.unrelated || !state.hash || isEmptied(state, diary) ? 'conflict' : 'publish';
}

/**
 * Once the account's copy is here. 'adopt' keeps the diary where the account has none, and 'yield' the account's where
 * this one is as it was. 'publish' and 'join' follow a server that was put back to an older day: its copy is one that this
 * device has gone on from, or others have gone on from it without what was agreed here.
 */
export function decideWithCopy(
  state: SyncState,
  remote: AccountCopy,
  diary: LocalDiaryState,
): 'agree' | 'take' | 'merge' | 'publish' | 'join' | 'unite' | 'adopt' | 'yield' | 'conflict' {
  if (diary.hash === remote.hash) return 'agree';
  const { marks = [] } = state;
  const isClean = diary.hash === state.hash;
  const isNext = hasAllUploads(remote.marks, marks);
  if (state.legacy) return 'conflict';
  if (isClean && isNext) return 'take';
  if (state.conflict) return 'conflict';
  if (state.unrelated || !state.hash) {
    if (!state.unrelated && diary.bare()) return 'take';
    if (remote.bare()) return 'adopt';
    if (isNext && diary.asLeft()) return 'yield';
    return state.fromNothing || remote.alike() ? 'unite' : 'conflict';
  }
  if (!isClean && isEmptied(state, diary)) return 'conflict';
  if (isNext) return 'merge';
  return remote.rev < (state.rev ?? 0) && hasAllUploads(marks, remote.marks ?? []) ? 'publish' : 'join';
}
