/**
 * This device's diary as it is compared with the account and uploaded. If a portfolio's file can't be read, the
 * account's version of the portfolio is used, so that it doesn't count as deleted.
 */
import { type BackupObject, type BackupData, listPortfolioRecords, type Portfolio } from '../merge/backup-data';
import { hashBackup } from '../merge/fingerprint';
import { fingerprintUserEnteredData } from '../merge/user-data';
import type { DiaryPort } from './ports';
import type { DiaryFingerprints } from './sync-state';

export function fingerprintDiary(backup: BackupData): DiaryFingerprints {
  return { hash: hashBackup(backup), hand: fingerprintUserEnteredData(backup) };
}

export class LocalDiaryForSync {
  private cachedHash: string | null = null;
  private replacements: Portfolio[] = [];
  /**
   * The fingerprint of the synchronised copy for which `replacements` was filled. If the last synchronised copy has
   * another fingerprint, `replacements` is outdated. Null if the fingerprint wasn't known, undefined if no portfolio
   * had to be replaced.
   */
  replacementsHash: string | null | undefined;

  constructor(private readonly diary: DiaryPort) {}

  listUnreadableIds(copy: BackupData = this.diary.getLiveData()): string[] {
    const held = new Set(listPortfolioRecords(copy).map(({ id }) => id));
    return this.diary.listPortfolioIds()?.filter((id) => !held.has(id)) ?? [];
  }

  fillUnreadablePortfolios(source: BackupData, hash: string | null | undefined): void {
    const unreadableIds = this.listUnreadableIds();
    this.replacements = listPortfolioRecords(source).filter(({ id }) =>
      unreadableIds.includes(id),
    ) as unknown as Portfolio[];
    this.replacementsHash = unreadableIds.length > 0 ? hash : undefined;
    this.invalidateHash();
  }

  private addReplacements<Whole extends BackupData>(copy: Whole): Whole {
    if (this.replacements.length === 0) return copy;
    const unreadableIds = this.listUnreadableIds(copy);
    const missing = this.replacements.filter(({ id }) => unreadableIds.includes(id));
    return { ...copy, portfolios: [...(copy.portfolios ?? []), ...missing] };
  }

  getLiveData(): BackupData {
    return this.addReplacements(this.diary.getLiveData());
  }

  createBackup(): BackupObject {
    return this.addReplacements(this.diary.createBackup());
  }

  invalidateHash(): void {
    this.cachedHash = null;
  }

  /** Returns the diary's fingerprint. It is cached until `invalidateHash` is called after a change of the diary. */
  getHash(): string {
    return this.cachedHash ?? this.computeHash();
  }

  computeHash(): string {
    return (this.cachedHash = hashBackup(this.getLiveData()));
  }

  computeFingerprints(): DiaryFingerprints {
    const fingerprints = fingerprintDiary(this.getLiveData());
    this.cachedHash = fingerprints.hash;
    return fingerprints;
  }

  /**
   * Compares the diary with earlier fingerprints. Returns "person" if the user's entries have changed, "app" if only
   * other data have, and "nobody" if nothing has.
   */
  findWriterSince(before: DiaryFingerprints): 'nobody' | 'app' | 'person' {
    if (this.computeHash() === before.hash) return 'nobody';
    return fingerprintUserEnteredData(this.getLiveData()) === before.hand ? 'app' : 'person';
  }
}
