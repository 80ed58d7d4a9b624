/** What a pass does, from the state, the account's revision and the fingerprints alone. */
import type { Meta, SyncState } from './state';

export interface Diary {
  hash: string;
  /** No days and no operations. */
  empty(): boolean;
}

/** Revisions only grow: the server was put back to an older day, and what was agreed since is on this device alone. */
function wentBack({ rev = 0, at }: SyncState, account: Meta): boolean {
  return account.rev < rev || (account.rev === rev && at != null && account.at !== null && account.at !== at);
}

/** Once the account has said where it stands. */
export function firstStep(
  state: SyncState,
  account: Meta,
  diary: Diary,
): 'rest' | 'upload' | 'download' | 'conflict' | 'ask again' {
  const waiting = state.conflict ?? (state.unrelated ? state.newer : null);
  if (waiting) return waiting.rev === account.rev ? 'ask again' : 'conflict';
  if (wentBack(state, account)) return 'conflict';
  if (account.rev === 0) return state.dirty || !diary.empty() ? 'upload' : 'rest';
  if (account.rev !== state.rev || !state.hash) return 'download';
  return diary.hash === state.hash ? 'rest' : 'upload';
}

/** Once the account's newer copy is here. */
export function withCopy(
  state: SyncState,
  remote: Meta & { hash: string },
  diary: Diary,
): 'agree' | 'take' | 'merge' | 'conflict' {
  if (diary.hash === remote.hash) return 'agree';
  if (state.legacy || wentBack(state, remote)) return 'conflict';
  if (diary.hash === state.hash) return 'take';
  if (state.unrelated) return 'conflict';
  if (!state.hash) return diary.empty() ? 'take' : 'conflict';
  // Merged, an emptied diary would delete the history on every device.
  return state.skipped || (diary.empty() && state.hasHistory !== false) ? 'conflict' : 'merge';
}
