/** What a dollar costs, while it hasn't come yet: today's change needs it twice, for midnight and for now. */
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

/** Without a better one what is known is still about right. */
const FOR_A_NEWER = MINUTE / 4;

/** Told since midnight, or a moment before. What nobody has ever told isn't missed. */
function isToldToday({ settings }: Diary, code: string): boolean {
  const { at } = getLatestRate(settings, code);
  return !at || at >= dayStartMs(dayNow()) || !isOlderThan(at, QUOTE_MAX_AGE);
}

/** From hours ago, as after a start in the afternoon. What a bank has set holds on. */
function isOutdated({ settings }: Diary, code: string): boolean {
  const { by, at } = getLatestRate(settings, code);
  const isSet = by === 'cbr' && fxLive(settings, code).cb?.src !== MARKET_RATE_SOURCE;
  return Boolean(at) && !isSet && isOlderThan(at, QUOTE_MAX_AGE);
}

/** What a dollar costs there may have been told long ago, or never: whoever pays now asks anew. */
export function isRateStale(code: string): boolean {
  const doc = engine.get();
  return doc !== null && (!getLatestRate(doc.settings, code).at || !isToldToday(doc, code) || isOutdated(doc, code));
}

/** What came in that money since the last close has no use for a rate of before. */
function isKnownAtMidnight(doc: Diary, code: string): boolean {
  const word = doc.settings.heard?.[addDays(dayNow(), -1)]?.[code];
  if (word) return !isAwaitingMidnightRate(word);
  const last = doc.days.at(-1);
  return !last || isReportedDay(last) || getKnownRate(last, code) !== null || last.d < findFirstRateDay(doc, code);
}

/**
 * Midnight was reckoned from what the exchangers said weeks ago, and since then they have told better where they stand; or its bank
 * has spoken only now.
 */
function isReckonedAnew({ days }: Diary, code: string): boolean {
  const last = days.at(-1);
  if (!last) return false;
  return ((last.fxAway?.[code] ?? 0) >= 2 && createRateUpdateCheck(code)(last)) || hasNewerBankRate(code, last);
}

/** Today's change would count what a dollar cost on another day, and in a moment more is known. */
export function isRateAwaited(doc: Diary, code: string): boolean {
  const refused = (since: EpochMilliseconds): boolean =>
    [fxError(code, 'cb', since), engine.fiatCfg(code).src === 'cbr' || fxError(code, 'best', since)].every(Boolean);
  const isMissing = !isToldToday(doc, code) || !isKnownAtMidnight(doc, code);
  return [
    shouldKeepWaiting(code, isMissing, { refused }),
    shouldKeepWaiting(`${code} now`, isOutdated(doc, code), { most: FOR_A_NEWER, refused }),
  ].includes(true);
}

/** The rate of now has got better, and that of midnight follows in a moment: beside each other they would tell a change that never was. */
export const isMidnightRateUpdateDue = (doc: Diary, code: string): boolean =>
  shouldKeepWaiting(`${code} then`, isReckonedAnew(doc, code), { most: FOR_A_NEWER });
