/**
 * Checks whether files that the disk has refused can be dropped without losing data. They can if the older files on the
 * disk, with their change notes, contain the same: for example when a portfolio was opened and left again.
 */
import {
  DIARY_FILE,
  getPortfolioFileName,
  isChangeNote,
  isPortfolioFile,
  MARKET_FILE,
  getPortfolioIdOfFile,
  PORTFOLIO_LIST_FILE,
} from '../keys';
import { parseJson } from '../parse-json';
import { createPatch } from '../patch';
import { type DiaryPort, type DiaryDocument, idOf, type DataOwner } from '../diary-port';
import { ChangeNotes } from './change-notes';
import { filterPatchByOwner } from './filter-patch-by-owner';
import type { FilesPort } from './ports';

/**
 * A refused file of any other kind can't be compared here, so a single one makes the whole check
 * fail.
 */
const isOfDiary = (name: string): boolean =>
  name === DIARY_FILE || name === MARKET_FILE || isChangeNote(name) || isPortfolioFile(name);

export class RefusedWriteCheck {
  /**
   * `disk` supplies the older files that would remain after a drop, and `here` the current ones.
   */
  constructor(
    private readonly diary: DiaryPort,
    private readonly here: FilesPort,
    private readonly disk: FilesPort,
  ) {}

  isNothingLost(refusedNames: readonly string[]): boolean {
    const open = this.diary.get();
    const file = parseJson<DiaryDocument>(this.disk.read(DIARY_FILE));
    // Without an open diary, or with another portfolio in the disk's main file, there is nothing
    // to compare with, so the files must be kept.
    if (!open || !file || idOf(file) !== idOf(open) || !refusedNames.every(isOfDiary)) return false;
    const main = this.withNotes(file, this.disk);
    // A closed portfolio that is missing on both sides counts as the same, but one that is missing
    // on only one side doesn't.
    const isSame = (pf: string): boolean => {
      const [there, now] = [this.closed(pf, this.disk), this.closed(pf, this.here)];
      return there && now ? this.same('portfolio', there, now) : there === now;
    };
    const moved = refusedNames
      .filter((name) => isPortfolioFile(name) && name !== PORTFOLIO_LIST_FILE)
      .map(getPortfolioIdOfFile);
    // The open portfolio is compared from memory, so its own file is skipped in `moved`. Fields
    // owned by `now` aren't compared.
    return (
      this.same('portfolio', main, this.diary.filed(open)) &&
      this.same('app', main, open) &&
      moved.every((pf) => pf === idOf(open) || isSame(pf))
    );
  }

  /**
   * The notes come from the same `files` as the document, so an edit that the disk holds only as a
   * note still counts.
   */
  private withNotes(doc: DiaryDocument, files: FilesPort): DiaryDocument {
    return new ChangeNotes({ files, diary: () => this.diary, hasLocks: () => true }).withNotes(doc);
  }

  private closed(pf: string, files: FilesPort): DiaryDocument | null {
    const doc = parseJson<DiaryDocument>(files.read(getPortfolioFileName(pf)));
    return doc && this.withNotes(doc, files);
  }

  /**
   * Differences that belong to other owners are ignored.
   */
  private same(owner: DataOwner, one: DiaryDocument, other: DiaryDocument): boolean {
    return filterPatchByOwner(createPatch(one, other), this.diary, owner) === null;
  }
}
