/**
 * Corrects yesterday's closing prices of stocks. The app may have closed yesterday without a price or with an older
 * one, for example because the device was offline. The first quote of today then shows what the stock cost at midnight.
 * The correction doesn't wait for the regular search for missing prices, because today's change counts from the closing
 * price.
 */
import { isMoreReliableClosingPrice, type KnownClosingPrice, getKnownPrice } from '../../diary/days/merge-day-records';
import { isPricedByStockExchange } from '../../diary/document/price-sources';
import { engine } from '../../diary/engine';
import { addDays, getToday } from '../../foundation/time/days';
import { areAutomaticDiaryEditsAllowed } from '../automatic-edits';
import { saveDiaryAndAnnounceCorrectedDays } from './day-repair';
import { listMissingPricesOfLastClosedDay } from './missing-closing-prices';
import { getStockClosingPriceInDollars } from './stock-closes';

function findMoreReliableClosingPrices(): KnownClosingPrice[] {
  const day = engine.get()?.days.at(-1);
  if (!day || day.d !== addDays(getToday(), -1)) return [];
  return listMissingPricesOfLastClosedDay().flatMap(({ id }) => {
    const [stock, known] = [engine.asset(id), getKnownPrice(day, id)];
    const midnightPrice = isPricedByStockExchange(stock) ? getStockClosingPriceInDollars(stock, day.d, day) : null;
    return midnightPrice && !(known && !isMoreReliableClosingPrice(midnightPrice, known))
      ? [{ ...midnightPrice, d: day.d, id }]
      : [];
  });
}

/** The relative difference below which two prices give the same figures on the screen. */
const SAME_PRICE_TOLERANCE = 1e-5;

/**
 * Whether this device has more reliable closing prices for yesterday that aren't saved yet. They are saved after the
 * app has checked what other devices have changed. Differences that are too small to be seen don't count.
 */
export function hasUnsavedClosingPriceCorrections(): boolean {
  const better = findMoreReliableClosingPrices();
  const counted = better.length > 0 ? (engine.lastClosed()?.a ?? {}) : {};
  return better.some(({ id, p }) => Math.abs(p / (counted[id]?.p ?? p) - 1) > SAME_PRICE_TOLERANCE);
}

/**
 * Replaces yesterday's closing prices of stocks where a more reliable price is known. Does nothing while the app still
 * has to check what other devices have changed.
 */
export function correctYesterdaysStockClosingPrices(): void {
  const better = areAutomaticDiaryEditsAllowed() ? findMoreReliableClosingPrices() : [];
  if (better.length > 0 && engine.improveCloses(better) > 0) saveDiaryAndAnnounceCorrectedDays();
}
