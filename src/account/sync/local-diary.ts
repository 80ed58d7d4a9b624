/**
 * This device's diary as the account is to see it. A listed portfolio whose file can't be read wasn't deleted:
 * the account's own version stands in for it.
 */
import { type BackupObject, type BackupData, listPortfolioRecords, type Portfolio } from '../merge/backup-data';
import { fingerprint } from '../merge/fingerprint';
import { fingerprintUserData } from '../merge/user-data';
import type { DiaryPort } from './ports';

/** The diary at one moment: `hash` follows every change, `hand` only the person's entries. */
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
  /** The fingerprint of the copy that they were taken from. */
  standInsOf: string | null | undefined;

  constructor(private readonly diary: DiaryPort) {}

  unread(copy: BackupData = this.diary.view()): string[] {
    const held = new Set(listPortfolioRecords(copy).map(({ id }) => id));
    return this.diary.listed()?.filter((id) => !held.has(id)) ?? [];
  }

  fillUnreadablePortfolios(from: BackupData, hash: string | null | undefined): void {
    const unread = this.unread();
    this.standIns = listPortfolioRecords(from).filter(({ id }) => unread.includes(id)) as unknown as Portfolio[];
    this.standInsOf = unread.length > 0 ? hash : undefined;
    this.changed();
  }

  private completed<Whole extends BackupData>(copy: Whole): Whole {
    if (this.standIns.length === 0) return copy;
    const unread = this.unread(copy);
    const standing = this.standIns.filter(({ id }) => unread.includes(id));
    return { ...copy, portfolios: [...(copy.portfolios ?? []), ...standing] };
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

  /** As of the last change that was reported. */
  hash(): string {
    return this.known ?? this.freshHash();
  }

  freshHash(): string {
    return (this.known = fingerprint(this.view()));
  }

  prints(): DiaryFingerprints {
    const prints = fingerprintDiary(this.view());
    this.known = prints.hash;
    return prints;
  }

  /** Who has written since then. */
  writerSince(before: DiaryFingerprints): 'nobody' | 'app' | 'person' {
    if (this.freshHash() === before.hash) return 'nobody';
    return fingerprintUserData(this.view()) === before.hand ? 'app' : 'person';
  }
}
