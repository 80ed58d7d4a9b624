/**
 * This device's diary as it is compared with the account and uploaded. If a portfolio's file can't be read, the
 * account's version of the portfolio is used, so that it doesn't count as deleted.
 */
import { type BackupObject, type BackupData, listPortfolioRecords, type Portfolio } from '../merge/backup-data';
import { fingerprint } from '../merge/fingerprint';
import { fingerprintUserData } from '../merge/user-data';
import type { DiaryPort } from './ports';

/** Fingerprints of the diary: `hash` changes with every change, `hand` only with the user's entries. */
export interface DiaryFingerprints {
  hash: string;
  hand: string;
}

export function fingerprintDiary(copy: BackupData): DiaryFingerprints {
  return { hash: fingerprint(copy), hand: fingerprintUserData(copy) };
}

export class LocalDiary {
  private known: string | null = null;
  private standIns: Portfolio[] = [];
  /** The fingerprint of the copy from which the replacements were taken. */
  standInsOf: string | null | undefined;

  constructor(private readonly diary: DiaryPort) {}

  unread(copy: BackupData = this.diary.view()): string[] {
    const held = new Set(listPortfolioRecords(copy).map(({ id }) => id));
    return this.diary.listed()?.filter((id) => !held.has(id)) ?? [];
  }

  fillUnreadablePortfolios(source: BackupData, hash: string | null | undefined): void {
    const unreadableIds = this.unread();
    this.standIns = listPortfolioRecords(source).filter(({ id }) =>
      unreadableIds.includes(id),
    ) as unknown as Portfolio[];
    this.standInsOf = unreadableIds.length > 0 ? hash : undefined;
    this.changed();
  }

  private completed<Whole extends BackupData>(copy: Whole): Whole {
    if (this.standIns.length === 0) return copy;
    const unreadableIds = this.unread(copy);
    const missing = this.standIns.filter(({ id }) => unreadableIds.includes(id));
    return { ...copy, portfolios: [...(copy.portfolios ?? []), ...missing] };
  }

  view(): BackupData {
    return this.completed(this.diary.view());
  }

  copy(): BackupObject {
    return this.completed(this.diary.copy());
  }

  changed(): void {
    this.known = null;
  }

  /** The fingerprint as of the last reported change. */
  hash(): string {
    return this.known ?? this.freshHash();
  }

  freshHash(): string {
    return (this.known = fingerprint(this.view()));
  }

  prints(): DiaryFingerprints {
    const fingerprints = fingerprintDiary(this.view());
    this.known = fingerprints.hash;
    return fingerprints;
  }

  /** Returns who has changed the diary since the fingerprints were made. "person" is the user. */
  writerSince(before: DiaryFingerprints): 'nobody' | 'app' | 'person' {
    if (this.freshHash() === before.hash) return 'nobody';
    return fingerprintUserData(this.view()) === before.hand ? 'app' : 'person';
  }
}
