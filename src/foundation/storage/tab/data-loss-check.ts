/**
 * Checks whether files that couldn't be written to the disk can be discarded without losing data. They can if the older
 * files on the disk, together with their change notes, contain the same data. This is the case, for example, after the
 * user has opened a portfolio and returned to the previous one.
 */
import {
  DIARY_FILE,
  getClosedPortfolioFileName,
  isDiaryChangeNote,
  isClosedPortfolioOrListFile,
  MARKET_FILE,
  getPortfolioIdOfFile,
  PORTFOLIO_LIST_FILE,
} from '../keys';
import { parseJson } from '../parse-json';
import { createPatch } from '../patch';
import { type DiaryPort, type DiaryDocument, getPortfolioId, type DataOwner } from '../diary-port';
import { WriteAheadLog } from './write-ahead-log';
import { filterPatchByOwner } from './filter-patch-by-owner';
import type { DiaryFilesPort } from './ports';

const isDiaryRecord = (name: string): boolean =>
  name === DIARY_FILE || name === MARKET_FILE || isDiaryChangeNote(name) || isClosedPortfolioOrListFile(name);

export class FailedWriteDataLossCheck {
  constructor(
    private readonly diary: DiaryPort,
    private readonly memory: DiaryFilesPort,
    private readonly disk: DiaryFilesPort,
  ) {}

  isNothingLost(refusedNames: readonly string[]): boolean {
    const open = this.diary.get();
    const file = parseJson<DiaryDocument>(this.disk.read(DIARY_FILE));
    if (!open || !file || getPortfolioId(file) !== getPortfolioId(open) || !refusedNames.every(isDiaryRecord))
      return false;
    const main = this.applyNotes(file, this.disk);
    const isSame = (portfolioId: string): boolean => {
      const [there, now] = [
        this.readClosedPortfolio(portfolioId, this.disk),
        this.readClosedPortfolio(portfolioId, this.memory),
      ];
      return there && now ? this.hasSameData('portfolio', there, now) : there === now;
    };
    const moved = refusedNames
      .filter((name) => isClosedPortfolioOrListFile(name) && name !== PORTFOLIO_LIST_FILE)
      .map(getPortfolioIdOfFile);
    return (
      this.hasSameData('portfolio', main, this.diary.filed(open)) &&
      this.hasSameData('app', main, open) &&
      moved.every((portfolioId) => portfolioId === getPortfolioId(open) || isSame(portfolioId))
    );
  }

  private applyNotes(doc: DiaryDocument, files: DiaryFilesPort): DiaryDocument {
    return new WriteAheadLog({ files, diary: () => this.diary, hasLocks: () => true }).applyNotesToFile(doc);
  }

  private readClosedPortfolio(portfolioId: string, files: DiaryFilesPort): DiaryDocument | null {
    const doc = parseJson<DiaryDocument>(files.read(getClosedPortfolioFileName(portfolioId)));
    return doc && this.applyNotes(doc, files);
  }

  private hasSameData(owner: DataOwner, one: DiaryDocument, other: DiaryDocument): boolean {
    return filterPatchByOwner(createPatch(one, other), this.diary, owner) === null;
  }
}
