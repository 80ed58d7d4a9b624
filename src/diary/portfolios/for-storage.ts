/** The functions through which the storage accesses the diary. */
import { QZ } from '../../foundation/qz';
import type { DiaryPort } from '../../foundation/storage/diary-port';
import { isRecord } from '../../foundation/type-guards';
import { getOpenDiary, setOpenDiary } from '../opening/open-diary';
import { omitMemberDataIfCombined } from '../registry/combined-portfolio-file';
import { writePortfolioId } from '../registry/portfolio-registry';
import { getDiaryFieldOwner, CURRENT_RATE_SETTINGS } from '../registry/data-ownership';
import { buildPortfolioIfCombined } from '../combined/build-portfolio';
import type { Diary } from '../types';
import { initPortfolios } from './init-portfolios';

export const diaryForStorage: DiaryPort = {
  get: getOpenDiary,
  recalculateDocument: (doc) => void setOpenDiary(buildPortfolioIfCombined(doc)),
  filed: omitMemberDataIfCombined,
  setPortfolioId: writePortfolioId,
  onPortfolioOpened: initPortfolios,
  ownerOf: getDiaryFieldOwner,
  getMarketData: ({ live, settings }) => ({
    live,
    rates: Object.fromEntries(CURRENT_RATE_SETTINGS.map((key) => [key, settings[key]])),
  }),
  mergeMarketData(doc, { live, rates }: Partial<Record<string, unknown>>, at) {
    if (isRecord(live) && Number(live['ts']) > (doc.live?.ts ?? 0)) doc.live = live as unknown as Diary['live'];
    if (isRecord(rates) && at > doc.updatedAt) Object.assign(doc.settings, rates);
  },
  onUserDataChanged: () => QZ.cloud?.changed(),
};
