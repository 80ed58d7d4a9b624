/**
 * What this device stores about its synchronisation with the account's copy of the diary. It is part of the account
 * record.
 */
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';

/** Describes a revision of the account's copy of the diary. Revision 0 means that there is no copy. */
export interface RevisionInfo {
  rev: number;
  at: number | null;
  size: number;
}

/** An upload that isn't known to have succeeded, so the account may have accepted it or not. */
export interface UnansweredUpload {
  /** The account's revision on which the upload was based. */
  over: number;
  hash: string;
  mark: string;
}

/**
 * Fingerprints of the diary: `hash` changes with every change that must be uploaded, `hand` only with the user's
 * entries.
 */
export interface DiaryFingerprints {
  hash: string;
  hand: string;
}

/**
 * An automatic replacement of the diary that has begun. If the app is closed before the end, this record shows at the
 * next start whether the device has the old or the new diary.
 */
export interface PendingReplace {
  /** The revision of the account that the new diary contains. */
  rev: number;
  /** The fingerprints of the diary that is being replaced. */
  over: DiaryFingerprints;
  /**
   * The sync state before the replacement. It is restored if the new diary wasn't stored, for example because the app
   * was closed too early.
   */
  before: Pick<SyncState, 'unrelated' | 'newer' | 'sent'>;
  /**
   * The fingerprints of the new diary, by which the next start recognises it. Null once it is certain that the device
   * has the new diary.
   */
  copy: DiaryFingerprints | null;
}

export interface SyncState extends Partial<RevisionInfo> {
  protocol?: number;
  /** The fingerprint of the last copy that both the account and this device had. Null or missing if there is none. */
  hash?: string | null;
  /** The fingerprint of the user's entries in the last synchronised copy of the diary. */
  hand?: string | null;
  /** The fingerprint of the alerts, favourites and demo account in the last synchronised copy of the diary. */
  beside?: string;
  /**
   * Whether the state comes from an older version of the app. The next difference between the diary and the account's
   * copy is then a conflict.
   */
  legacy?: boolean;
  /** When the last synchronisation succeeded, by this device's clock. */
  savedAt?: number;
  error?: string | null;
  errorCode?: string | null;
  /** The account's revision in a conflict that the user must resolve. */
  conflict?: RevisionInfo | null;
  /**
   * A newer revision of the account whose data this device doesn't have yet, because the diary couldn't be replaced at
   * that moment or the user must resolve a conflict first.
   */
  newer?: RevisionInfo | null;
  skipped?: 'empty' | null;
  /**
   * Whether the last synchronised copy of the diary has more than one entry, counting days and operations together. If
   * so, an emptied diary never replaces it automatically.
   */
  hasHistory?: boolean;
  /** The number of portfolios in the last synchronised copy of the diary. */
  portfolios?: number;
  dirty?: boolean;
  dirtyAt?: number;
  initialized?: boolean;
  /**
   * Whether the diary can't be merged automatically with the account's copy, because they have no known common history.
   * Missing entries then don't count as deleted. If both sides have different entries, the user must usually choose.
   */
  unrelated?: boolean;
  /**
   * Whether neither this device nor the account had a diary at the sign-in. All entries are new then, so missing ones
   * don't count as deleted.
   */
  fromNothing?: boolean;
  placing?: PendingReplace | null;
  sent?: UnansweredUpload[];
  /**
   * This device's id. Each upload is marked with the id of the device that made it and a time stamp (see
   * `version-vector.ts`).
   */
  tag?: string;
  /** The uploads that the diary includes: for each device, the mark of the last one (see `version-vector.ts`). */
  marks?: string[];
}

const PROTOCOL_VERSION = 2;

/**
 * Returns the sync state that is stored in an account record. Creates the state if it is missing, and marks it as
 * `legacy` if an older version of the app has stored it.
 */
export function ensureSyncState(record: { sync?: unknown }): SyncState {
  if (!isRecord(record.sync)) record.sync = {};
  const state = record.sync as SyncState;
  if (state.protocol !== PROTOCOL_VERSION && state.rev) Object.assign(state, { legacy: true, hash: null });
  state.protocol = PROTOCOL_VERSION;
  return state;
}

export function parseRevisionInfoWithDefaults(value: unknown): RevisionInfo {
  const { rev, at, size } = recordOrEmpty(value);
  return { rev: Number(rev) || 0, at: typeof at === 'number' ? at : null, size: Number(size) || 0 };
}
