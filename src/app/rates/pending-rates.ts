/**
 * Checks whether a currency's exchange rates are missing or out of date. Today's change in this currency needs the rate
 * at midnight and the current one.
 */
import { isImportedDay } from '../../diary/days/day-views';
import { getKnownExchangeRate } from '../../diary/days/merge-day-records';
import { getStoredExchangeRates, getLatestExchangeRate, QUOTE_MAX_AGE } from '../../diary/document/currencies';
import { engine } from '../../diary/engine';
import { isAwaitingMidnightRate } from '../../diary/rates/exchanger-history';
import type { Diary, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { addDays, getToday, getStartOfDay } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { shouldKeepWaitingForValue } from '../keep-waiting';
import { getExchangeRateError } from './fx-errors';
import { findFirstDayNeedingRate } from './fx-history';
import { createCheckForMoreReliableRate, hasNewerCentralBankRate } from './past-rates';
import { MARKET_RATE_SOURCE } from './rate-source';

/** How long to wait for a more exact rate. The known rate is about right, so a longer wait isn't worth it. */
const BETTER_RATE_TIMEOUT = MINUTE / 4;

/**
 * Whether the latest rate is from today, or at least not older than `QUOTE_MAX_AGE`. Also true if no rate was ever
 * received.
 */
function isRateFromToday({ settings }: Diary, currency: string): boolean {
  const { at } = getLatestExchangeRate(settings, currency);
  return !at || at >= getStartOfDay(getToday()) || !isOlderThan(at, QUOTE_MAX_AGE);
}

/**
 * Whether the latest rate is older than `QUOTE_MAX_AGE`, for example when the app is opened again after some hours.
 * Always false for a bank's rate, which is valid all day.
 */
function isRateHoursOld({ settings }: Diary, currency: string): boolean {
  const { source: by, at } = getLatestExchangeRate(settings, currency);
  const isSet = by === 'cbr' && getStoredExchangeRates(settings, currency).cb?.src !== MARKET_RATE_SOURCE;
  return Boolean(at) && !isSet && isOlderThan(at, QUOTE_MAX_AGE);
}

/**
 * Whether a currency's exchange rate has to be fetched again before amounts are converted with it. Also true if no rate
 * was ever received.
 */
export function isRateStale(currency: string): boolean {
  const doc = engine.get();
  return (
    doc !== null &&
    (!getLatestExchangeRate(doc.settings, currency).at ||
      !isRateFromToday(doc, currency) ||
      isRateHoursOld(doc, currency))
  );
}

/**
 * Whether the rate at the last midnight is known or isn't needed, for example because nothing in that currency was held
 * then.
 */
function isMidnightRateKnown(doc: Diary, currency: string): boolean {
  const quote = doc.settings.heard?.[addDays(getToday(), -1)]?.[currency];
  if (quote) return !isAwaitingMidnightRate(quote);
  const last = doc.days.at(-1);
  return (
    !last ||
    isImportedDay(last) ||
    getKnownExchangeRate(last, currency) !== null ||
    last.d < findFirstDayNeedingRate(doc, currency)
  );
}

/**
 * Whether a better rate for the last midnight is available than the stored one. Either the stored rate was estimated
 * from exchangers' quotes of another day and a closer quote is known now, or the bank has published its rate only after
 * midnight.
 */
function hasBetterMidnightRate({ days }: Diary, currency: string): boolean {
  const last = days.at(-1);
  if (!last) return false;
  return (
    ((last.fxAway?.[currency] ?? 0) >= 2 && createCheckForMoreReliableRate(currency)(last)) ||
    hasNewerCentralBankRate(currency, last)
  );
}

/** Whether today's change still lacks an exchange rate that may arrive in a moment. */
export function isRatePending(diary: Diary, currency: string): boolean {
  const hasFailedSince = (since: EpochMilliseconds): boolean =>
    [
      getExchangeRateError(currency, 'cb', since),
      engine.fiatCfg(currency).src === 'cbr' || getExchangeRateError(currency, 'best', since),
    ].every(Boolean);
  const isMissing = !isRateFromToday(diary, currency) || !isMidnightRateKnown(diary, currency);
  return [
    shouldKeepWaitingForValue(currency, isMissing, { hasFailedSince }),
    shouldKeepWaitingForValue(`${currency} now`, isRateHoursOld(diary, currency), {
      timeout: BETTER_RATE_TIMEOUT,
      hasFailedSince,
    }),
  ].includes(true);
}

/**
 * Whether a better exchange rate for the last midnight is expected in a moment. Until it arrives, the error of the
 * stored rate would appear as a gain or loss of today.
 */
export const isMidnightRateImprovementPending = (doc: Diary, currency: string): boolean =>
  shouldKeepWaitingForValue(`${currency} then`, hasBetterMidnightRate(doc, currency), { timeout: BETTER_RATE_TIMEOUT });
