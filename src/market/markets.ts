/**
 * The module `markets`: figures of the whole market that pages, tiles and alerts need. The implementation is in
 * `documents/`.
 */
import { QZ } from '../foundation/qz';
import { mkDiffRows, mkHalving } from './documents/difficulty';
import { etfCum, etfStats } from './documents/etf-flows';
import { fng, fngColor, fngKept, fngName } from './documents/fear-and-greed';
import { fetchList, fetchOne, kept } from './documents/document-cache';
import { countdown, fM, fQty, fT, fUsd } from './documents/texts';
import { cleanTop, parseCg, parseCmc, top, topFind } from './documents/top-coins';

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
  topParse: { parseCmc, parseCg, clean: cleanTop, load: top, find: topFind, qty: fQty, countdown, etfCum },
};
Object.assign(QZ, { markets, mkDiffRows, mkHalving });
