/** Whether exchange rates of the dollar are still missing. Today's change needs those of midnight and of now. */
import { isReportedDay } from '../../diary/days/day-views';
import { getKnownRate } from '../../diary/days/merge-day-records';
import { fxLive, getLatestRate, QUOTE_MAX_AGE } from '../../diary/document/currencies';
import { engine } from '../../diary/engine';
import { isAwaitingMidnightRate } from '../../diary/rates/exchanger-history';
import type { Diary, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { addDays, dayNow, dayStartMs } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { shouldKeepWaiting } from '../keep-waiting';
import { fxError } from './fx-errors';
import { findFirstRateDay } from './fx-history';
import { createRateUpdateCheck, hasNewerBankRate } from './past-rates';
import { MARKET_RATE_SOURCE } from './rate-source';

/** How long to wait for a better rate. The known one is about right meanwhile. */
const FOR_A_NEWER = MINUTE / 4;

/**
 * Whether the rate dates from today or shortly before midnight. A rate that was never received doesn't count as
 * missing.
 */
function isToldToday({ settings }: Diary, code: string): boolean {
  const { at } = getLatestRate(settings, code);
  return !at || at >= dayStartMs(dayNow()) || !isOlderThan(at, QUOTE_MAX_AGE);
}

/**
 * Whether the rate is some hours old, as after a start in the afternoon. A rate that a bank has set doesn't become
 * outdated.
 */
function isOutdated({ settings }: Diary, code: string): boolean {
  const { by, at } = getLatestRate(settings, code);
  const isSet = by === 'cbr' && fxLive(settings, code).cb?.src !== MARKET_RATE_SOURCE;
  return Boolean(at) && !isSet && isOlderThan(at, QUOTE_MAX_AGE);
}

/** Whether the rate has to be fetched again before it is used for a payment. */
export function isRateStale(code: string): boolean {
  const doc = engine.get();
  return doc !== null && (!getLatestRate(doc.settings, code).at || !isToldToday(doc, code) || isOutdated(doc, code));
}

/** Whether the rate at the last midnight is known, or isn't needed because nothing in that currency was held then. */
function isKnownAtMidnight(doc: Diary, code: string): boolean {
  const word = doc.settings.heard?.[addDays(dayNow(), -1)]?.[code];
  if (word) return !isAwaitingMidnightRate(word);
  const last = doc.days.at(-1);
  return !last || isReportedDay(last) || getKnownRate(last, code) !== null || last.d < findFirstRateDay(doc, code);
}

/**
 * Whether a better rate for the last midnight is available. It was estimated from exchangers' quotes of other days, and
 * there are closer ones now; or the bank has published its rate only now.
 */
function isReckonedAnew({ days }: Diary, code: string): boolean {
  const last = days.at(-1);
  if (!last) return false;
  return ((last.fxAway?.[code] ?? 0) >= 2 && createRateUpdateCheck(code)(last)) || hasNewerBankRate(code, last);
}

/** Whether a rate for today's change is missing that may arrive in a moment. */
export function isRateAwaited(doc: Diary, code: string): boolean {
  const refused = (since: EpochMilliseconds): boolean =>
    [fxError(code, 'cb', since), engine.fiatCfg(code).src === 'cbr' || fxError(code, 'best', since)].every(Boolean);
  const isMissing = !isToldToday(doc, code) || !isKnownAtMidnight(doc, code);
  return [
    shouldKeepWaiting(code, isMissing, { refused }),
    shouldKeepWaiting(`${code} now`, isOutdated(doc, code), { most: FOR_A_NEWER, refused }),
  ].includes(true);
}

/**
 * Whether a better rate for the last midnight will follow in a moment. Until then it doesn't fit the new current rate,
 * and their difference would appear as a change.
 */
export const isMidnightRateUpdateDue = (doc: Diary, code: string): boolean =>
  shouldKeepWaiting(`${code} then`, isReckonedAnew(doc, code), { most: FOR_A_NEWER });
