/** Updates the interest rates of stakes that follow a staking product of an exchange. */
import { saveDiaryLater } from '../../app/save';
import { sumpf } from '../../app/sumpf';
import { engine } from '../../diary/engine';
import { calculateStakePlan, getStartOfLockUpPeriod } from '../../diary/staking/plan';
import type { Day, EpochMilliseconds, Stake } from '../../diary/types';
import { isSameCoin } from '../../market/exchanges/renamed-coins';
import { earn, type EarnProduct } from '../../market/rates/earn';
import { listCurrentStakes } from './stake-holdings';
import { getStakeRatesWithNewRate } from './stake-record';
import { getStartOfDay, getToday } from '../../foundation/time/days';

const RATE_TOLERANCE = 1e-6;

/**
 * The stakes whose rates are updated. A combined portfolio has none, because its stakes are read again from its members
 * whenever it opens.
 */
function listStakesWithExchangeRate(): Stake[] {
  return sumpf.isSum() ? [] : listCurrentStakes().filter(({ src }) => src?.ex === 'mexc');
}

/**
 * Returns the exchange's product from which the stake takes its rate, or a product of the same kind if the exchange has
 * replaced it.
 */
function findCurrentProduct(src: NonNullable<Stake['src']>, products: readonly EarnProduct[]): EarnProduct | undefined {
  const isSameKind = ({ cur: currency, flex, days, newUser }: EarnProduct): boolean =>
    isSameCoin(currency, src.cur) && flex === src.flex && (flex || days === src.days) && !newUser;
  return products.find(({ id }) => id === src.id) ?? products.find(isSameKind);
}

/** Sets the stake's rate to the current rate of its product in `products`. Returns whether the rate has changed. */
export function updateStakeRate(
  stake: Stake,
  products: readonly EarnProduct[],
  today: Day,
  now: EpochMilliseconds,
): boolean {
  const product = stake.src && findCurrentProduct(stake.src, products);
  if (!stake.src || !product || !(product.apr > 0)) return false;
  const termStart = stake.src.flex ? null : getStartOfLockUpPeriod(stake, today);
  if (termStart) {
    // Until a fixed term ends, the exchange pays the rate of its first day, whatever it offers for new stakes.
    if (stake.src.at >= getStartOfDay(termStart)) return false;
    stake.src.at = now;
  }
  if (Math.abs(product.apr - stake.apr) < RATE_TOLERANCE) return false;
  const hasStarted = stake.start <= today;
  // A renewal may be noticed days later. The next reward then still has the new rate, and earlier ones don't change.
  const lastPayout = termStart ? calculateStakePlan(stake, today).pays.findLast(({ d }) => d >= termStart) : null;
  const firstDay = hasStarted ? (lastPayout?.d ?? termStart ?? today) : stake.start;
  const rates = getStakeRatesWithNewRate(stake, firstDay, product.apr);
  if (rates.length > 1) stake.rates = rates;
  else delete stake.rates;
  if (hasStarted) (stake.log ??= []).push({ t: now, d: today, ch: [['apr', stake.apr, product.apr]], auto: true });
  stake.apr = product.apr;
  stake.src.id = product.id;
  return true;
}

/**
 * Updates the rates of all current stakes that follow an exchange's product. Returns how many have changed; the caller
 * must save the diary.
 */
export async function refreshStakeRates(isForced = false): Promise<number> {
  if (listStakesWithExchangeRate().length === 0) return 0;
  const products = await earn.mexc(isForced);
  // The stakes are read again, because one may have been edited, or another portfolio opened, during the request.
  const [stakes, now] = [listStakesWithExchangeRate(), Date.now()];
  const changed = stakes.filter((stake) => updateStakeRate(stake, products, getToday(), now));
  for (const stake of changed) engine.saveStake(stake);
  // A renewed term keeps its rate also if the rate is the same as before, so this is saved, too.
  if (stakes.some(({ src }) => src?.at === now)) saveDiaryLater();
  return changed.length;
}
