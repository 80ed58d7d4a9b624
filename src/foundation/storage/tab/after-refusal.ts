/**
 * The disk has refused files, and holds older ones with all notes beside them. Nothing is lost when a start from there
 * would bring the same: a portfolio was opened and left again, or a copy was taken back.
 */
import { DIARY, fileOf, isNote, isPortfolios, MARKET, ownerOf, PORTFOLIOS } from '../keys';
import { parsed } from '../parsed';
import { changesBetween } from '../patch';
import { type DiaryPort, type Doc, idOf } from '../ports';
import { Notes } from './notes';
import type { FilesPort } from './ports';

type Part = Record<string, unknown>;

const same = (a: unknown, b: unknown): boolean => changesBetween(a, b) === null;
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
    const file = parsed<Doc>(this.disk.read(DIARY));
    if (!open || !file || idOf(file) !== idOf(open) || !refused.every(isOfDiary)) return false;
    const main = this.withNotes(file, this.disk);
    const isSame = (pf: string): boolean => {
      const [there, now] = [this.closed(pf, this.disk), this.closed(pf, this.here)];
      return there && now ? same(this.own(there), this.own(now)) : there === now;
    };
    const moved = refused.filter((name) => isPortfolios(name) && name !== PORTFOLIOS).map(ownerOf);
    return (
      same(this.own(main), this.own(this.diary.filed(open))) &&
      same(this.shared(main), this.shared(open)) &&
      moved.every((pf) => pf === idOf(open) || isSame(pf))
    );
  }

  private withNotes(doc: Doc, files: FilesPort): Doc {
    return new Notes({ files, diary: () => this.diary, hasLocks: () => true }).withNotes(doc);
  }

  private closed(pf: string, files: FilesPort): Doc | null {
    const doc = parsed<Doc>(files.read(fileOf(pf)));
    return doc && this.withNotes(doc, files);
  }

  private settings({ settings }: Doc, own: boolean): Part {
    return Object.fromEntries(Object.entries(settings).filter(([key]) => this.diary.ownSettings.includes(key) === own));
  }

  /** What belongs to the app, whichever portfolio is open. */
  private shared(doc: Doc): Part {
    return { alerts: doc.alerts, alertLog: doc.alertLog, settings: this.settings(doc, false) };
  }

  private own(doc: Doc): Part {
    const { updatedAt: _, live: __, alerts: ___, alertLog: ____, ...own } = doc;
    return { ...own, settings: this.settings(doc, true) };
  }
}
