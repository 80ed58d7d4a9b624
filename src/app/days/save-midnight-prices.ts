/**
 * Finds better closing prices for yesterday. A quote tells what a stock cost at midnight. If yesterday was closed with
 * an older price, for example without a connection, its closing price is corrected as soon as the quote arrives.
 * Otherwise today's change would count from the older price until the next repair.
 */
import { isBetterClosingPrice, type KnownClosingPrice, getKnownPrice } from '../../diary/days/merge-day-records';
import { getFiatAssetCurrency } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import { addDays, dayNow } from '../../foundation/time/days';
import { areAutomaticDiaryEditsAllowed } from '../automatic-edits';
import { saveDiaryWithCorrectedDays } from './day-repair';
import { listMissingPricesOfLastClosedDay } from './missing-closing-prices';
import { getStockCloseInDollars } from './stock-closes';

function findBetterCloses(): KnownClosingPrice[] {
  const day = engine.get()?.days.at(-1);
  if (!day || day.d !== addDays(dayNow(), -1)) return [];
  return listMissingPricesOfLastClosedDay().flatMap(({ id }) => {
    const [stock, known] = [engine.asset(id), getKnownPrice(day, id)];
    const midnightPrice =
      stock && engine.isTv(stock) && !getFiatAssetCurrency(stock) ? getStockCloseInDollars(stock, day.d, day) : null;
    return midnightPrice && !(known && !isBetterClosingPrice(midnightPrice, known))
      ? [{ ...midnightPrice, d: day.d, id }]
      : [];
  });
}

/** The relative difference below which two prices give the same figures on the screen. */
const SAME_PRICE_TOLERANCE = 1e-5;

/**
 * Whether better closes are known that can't be saved yet, because the account has to be checked first. Figures have to
 * wait for them, unless the difference is too small to be seen.
 */
export function hasUnsavedMidnightPrices(): boolean {
  const better = findBetterCloses();
  const counted = better.length > 0 ? (engine.lastClosed()?.a ?? {}) : {};
  return better.some(({ id, p }) => Math.abs(p / (counted[id]?.p ?? p) - 1) > SAME_PRICE_TOLERANCE);
}

export function saveMidnightPrices(): void {
  const better = areAutomaticDiaryEditsAllowed() ? findBetterCloses() : [];
  if (better.length > 0 && engine.improveCloses(better) > 0) saveDiaryWithCorrectedDays();
}
