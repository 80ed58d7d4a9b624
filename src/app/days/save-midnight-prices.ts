/**
 * A quote tells at once what a share cost at midnight. Where yesterday was closed by less, as on a device that woke without a line, its
 * closes get better with the quote itself: else today's change would count from the last look until the next turn.
 */
import { isBetterPrice, type KnownClose, getKnownPrice } from '../../diary/days/merge-day-records';
import { getHeldFiatCode } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import { addDays, dayNow } from '../../foundation/time/days';
import { isAutomaticWorkAllowed } from '../automatic-work';
import { saveCorrectedDays } from './day-repair';
import { listMissingLastCloses } from './missing-last-closes';
import { getShareCloseInDollars } from './share-closes';

function betterCloses(): KnownClose[] {
  const day = engine.get()?.days.at(-1);
  if (!day || day.d !== addDays(dayNow(), -1)) return [];
  return listMissingLastCloses().flatMap(({ id }) => {
    const [share, known] = [engine.asset(id), getKnownPrice(day, id)];
    const told =
      share && engine.isTv(share) && !getHeldFiatCode(share) ? getShareCloseInDollars(share, day.d, day) : null;
    return told && !(known && !isBetterPrice(told, known)) ? [{ ...told, d: day.d, id }] : [];
  });
}

/** So near are a price and a surer one that no figure shows which of them it goes by. */
const SAME = 1e-5;

/** Until the account was asked nothing is written, and the figures have to wait: unless they go by that very price already. */
export function hasUnsavedMidnightPrices(): boolean {
  const better = betterCloses();
  const counted = better.length > 0 ? (engine.lastClosed()?.a ?? {}) : {};
  return better.some(({ id, p }) => Math.abs(p / (counted[id]?.p ?? p) - 1) > SAME);
}

export function saveMidnightPrices(): void {
  const better = isAutomaticWorkAllowed() ? betterCloses() : [];
  if (better.length > 0 && engine.improveCloses(better) > 0) saveCorrectedDays();
}
