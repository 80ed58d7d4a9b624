/**
 * The disk has refused files, and holds older ones with all notes beside them. Nothing is lost when a start from there
 * would bring the same: a portfolio was opened and left again, or a copy was taken back.
 */
import { DIARY, fileOf, isNote, isPortfolios, MARKET, ownerOf, PORTFOLIOS } from '../keys';
import { parseJson } from '../parse-json';
import { changesBetween } from '../patch';
import { type DiaryPort, type Doc, idOf, type Owner } from '../ports';
import { ChangeNotes } from './change-notes';
import { changesOwnedBy } from './changes-owned-by';
import type { FilesPort } from './ports';

const isOfDiary = (name: string): boolean => name === DIARY || name === MARKET || isNote(name) || isPortfolios(name);

export class AfterRefusal {
  constructor(
    private readonly diary: DiaryPort,
    private readonly here: FilesPort,
    private readonly disk: FilesPort,
  ) {}

  /** `refused`: the names of the files. */
  nothingIsLost(refused: readonly string[]): boolean {
    const open = this.diary.get();
    const file = parseJson<Doc>(this.disk.read(DIARY));
    if (!open || !file || idOf(file) !== idOf(open) || !refused.every(isOfDiary)) return false;
    const main = this.withNotes(file, this.disk);
    const isSame = (pf: string): boolean => {
      const [there, now] = [this.closed(pf, this.disk), this.closed(pf, this.here)];
      return there && now ? this.same('portfolio', there, now) : there === now;
    };
    const moved = refused.filter((name) => isPortfolios(name) && name !== PORTFOLIOS).map(ownerOf);
    return (
      this.same('portfolio', main, this.diary.filed(open)) &&
      this.same('app', main, open) &&
      moved.every((pf) => pf === idOf(open) || isSame(pf))
    );
  }

  private withNotes(doc: Doc, files: FilesPort): Doc {
    return new ChangeNotes({ files, diary: () => this.diary, hasLocks: () => true }).withNotes(doc);
  }

  private closed(pf: string, files: FilesPort): Doc | null {
    const doc = parseJson<Doc>(files.read(fileOf(pf)));
    return doc && this.withNotes(doc, files);
  }

  private same(owner: Owner, one: Doc, other: Doc): boolean {
    return changesOwnedBy(changesBetween(one, other), this.diary, owner) === null;
  }
}
