/**
 * The module `markets`: figures of the whole market that pages, tiles and alerts need. The implementation is in
 * `datasets/`.
 */
import { QZ } from '../foundation/qz';
import { mkDiffRows, mkHalving } from './datasets/difficulty';
import { etfCum, etfStats } from './datasets/etf-flows';
import { fng, fngColor, fngKept, fngName } from './datasets/fear-and-greed';
import { fetchList, fetchOne, kept } from './datasets/dataset-cache';
import { countdown, fM, formatLargeCoinQuantity, fT, fUsd } from './datasets/texts';
import { selectAndRankTopCoins, parseCg, parseCmc, top, findTopCoins } from './datasets/top-coins';

export const markets = {
  fetchOne,
  fetchList,
  kept,
  fM,
  fT,
  fUsd,
  etfStats,
  fng,
  fngKept,
  fngName,
  fngColor,
  top,
  topParse: {
    parseCmc,
    parseCg,
    clean: selectAndRankTopCoins,
    load: top,
    find: findTopCoins,
    qty: formatLargeCoinQuantity,
    countdown,
    etfCum,
  },
};
Object.assign(QZ, { markets, mkDiffRows, mkHalving });
