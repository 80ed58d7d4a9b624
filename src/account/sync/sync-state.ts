/** What a device remembers of the account's copy. It is saved with the account record. */
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';
import type { DiaryFingerprints } from './local-diary';

/** Names one revision of the account's copy; revision 0 is none. */
export interface RevisionInfo {
  rev: number;
  at: number | null;
  size: number;
}

/** An upload whose answer hasn't come: the account may hold it or not. */
export interface UnansweredUpload {
  /** The revision that it was to follow. */
  over: number;
  hash: string;
  mark: string;
}

/** A copy on its way into the diary's place. After a kill the device holds one or the other. */
export interface PendingReplace {
  /** The account's revision that the copy holds all of. */
  rev: number;
  /** The diary before, and what was true of it. */
  over: DiaryFingerprints;
  before: Pick<SyncState, 'unrelated' | 'newer' | 'sent'>;
  /** The copy; null once the diary was found to be that copy, whatever is written into it since. */
  copy: DiaryFingerprints | null;
}

export interface SyncState extends Partial<RevisionInfo> {
  protocol?: number;
  /** The fingerprint of the agreed copy. */
  hash?: string | null;
  /** The same of what persons put into it. */
  hand?: string | null;
  /** The same of what it holds beside a diary: alerts, favourites and a demo account. */
  beside?: string;
  /** From an older protocol: the next difference is the person's to decide. */
  legacy?: boolean;
  /** When the last agreement was, by this device's clock. */
  savedAt?: number;
  error?: string | null;
  errorCode?: string | null;
  /** The account's copy, when only the person can decide. */
  conflict?: RevisionInfo | null;
  /** The account's copy, while it waits to be put in place. */
  newer?: RevisionInfo | null;
  skipped?: 'empty' | null;
  /** The agreed copy holds more days and operations than one. */
  hasHistory?: boolean;
  /** How many portfolios it holds. */
  portfolios?: number;
  dirty?: boolean;
  dirtyAt?: number;
  initialized?: boolean;
  /** The diary didn't grow out of the agreed copy: what it lacks wasn't deleted, so nothing moves until the person chooses. */
  unrelated?: boolean;
  /** At the sign-in neither side held any diary: whatever one of them lacks has come since, and was never deleted. */
  fromNothing?: boolean;
  placing?: PendingReplace | null;
  sent?: UnansweredUpload[];
  /** This device's name in the marks of uploads, and the marks of all that the diary grew out of (`lineage.ts`). */
  tag?: string;
  marks?: string[];
}

const PROTOCOL = 2;

/** The state inside an account record, brought up to date in place. */
export function stateOf(record: { sync?: unknown }): SyncState {
  if (!isRecord(record.sync)) record.sync = {};
  const state = record.sync as SyncState;
  if (state.protocol !== PROTOCOL && state.rev) Object.assign(state, { legacy: true, hash: null });
  state.protocol = PROTOCOL;
  return state;
}

export function parseRevisionInfo(given: unknown): RevisionInfo {
  const { rev, at, size } = recordOrEmpty(given);
  return { rev: Number(rev) || 0, at: typeof at === 'number' ? at : null, size: Number(size) || 0 };
}
