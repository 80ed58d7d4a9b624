/**
 * The module `markets`: figures of the whole market that pages, tiles and alerts need. The implementation is in
 * `datasets/`.
 */
import { QZ } from '../foundation/qz';
import { calculateDifficultyChanges, calculateNextHalving } from './datasets/difficulty';
import { getCumulativeFundFlows, sumFundFlows } from './datasets/etf-flows';
import {
  loadFearAndGreedIndex,
  getFearAndGreedColor,
  getCachedFearAndGreedIndex,
  getFearAndGreedName,
} from './datasets/fear-and-greed';
import { fetchDatasetList, fetchDataset, getCachedDataset } from './datasets/dataset-cache';
import {
  formatCountdown,
  formatMillions,
  formatLargeCoinQuantity,
  formatTrillions,
  formatLargeDollars,
} from './datasets/texts';
import {
  selectAndRankTopCoins,
  parseCoinGeckoResponse,
  parseCoinMarketCapResponse,
  loadTopCoins,
  findTopCoins,
} from './datasets/top-coins';

export const markets = {
  fetchOne: fetchDataset,
  fetchList: fetchDatasetList,
  kept: getCachedDataset,
  fM: formatMillions,
  fT: formatTrillions,
  fUsd: formatLargeDollars,
  etfStats: sumFundFlows,
  fng: loadFearAndGreedIndex,
  fngKept: getCachedFearAndGreedIndex,
  fngName: getFearAndGreedName,
  fngColor: getFearAndGreedColor,
  top: loadTopCoins,
  topParse: {
    parseCmc: parseCoinMarketCapResponse,
    parseCg: parseCoinGeckoResponse,
    clean: selectAndRankTopCoins,
    load: loadTopCoins,
    find: findTopCoins,
    qty: formatLargeCoinQuantity,
    countdown: formatCountdown,
    etfCum: getCumulativeFundFlows,
  },
};
Object.assign(QZ, { markets, mkDiffRows: calculateDifficultyChanges, mkHalving: calculateNextHalving });
