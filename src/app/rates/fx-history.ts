/**
 * Fills in exchange rates that closed days lack, for example because a currency was selected later or there was no
 * connection. Estimated and preliminary rates are replaced when more reliable ones are available. Days with operations
 * before the first closed day are treated the same way.
 */
import { isImportedDay } from '../../diary/days/day-views';
import { getKnownExchangeRate, withMoreReliableExchangeRate } from '../../diary/days/merge-day-records';
import { updateDayRecords } from '../../diary/document/update-day-records';
import { listShownFiatCodes } from '../../diary/document/currencies';
import { AFTER_ALL_DAYS } from '../../diary/document/diary-index';
import { getOrCompute } from '../../diary/document/get-or-compute';
import { createAssetsByCurrencyLookup } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { Day, DayRecord, Diary, LedgerEntry, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR, MINUTE, SECOND } from '../../foundation/time/durations';
import { getBackoffDelay } from '../../foundation/time/waiting';
import { emit, on } from '../../foundation/bus';
import { series } from '../../market/series';
import { saveDiaryLater } from '../save';
import { fetchPastBitcoinPerDollar } from './past-bitcoin-rates';
import { updateRatesBeforeFirstClosedDay, listDaysBeforeFirstCloseNeedingRate } from './rates-before-first-close';
import { createCheckForMoreReliableRate, isAwaitingExchangerQuotes, fetchPastExchangeRates } from './past-rates';
import { sum } from '../../foundation/lists';

/**
 * The delay before the rates of the same days are requested again. The delay grows as long as the responses contain
 * nothing new.
 */
const [FIRST_REPEAT_DELAY, LONGEST_REPEAT_DELAY] = [10 * MINUTE, 6 * HOUR];
/**
 * How soon a request is repeated after its first failure. The delay then grows. It is short at first, because the
 * display of today's change waits for these rates for up to a minute.
 */
const FIRST_RETRY_DELAY = 5 * SECOND;

/**
 * The last request for each combination of portfolio, currency and days. `times` counts the responses, `failed` the
 * failures in a row.
 */
const lastRequests = new Map<string, { at: EpochMilliseconds; times: number; failed: number }>();
/** Requests without a response yet. On a slow connection a second one would only delay them. */
const pendingRequests = new Set<string>();
on('net:online', () => {
  lastRequests.clear();
  pendingRequests.clear();
});

/**
 * Whether a day lacks the exchange rate. Imported days need none for rubles, because they have their own total in
 * rubles.
 */
function isRateMissing(day: DayRecord, code: string): boolean {
  return !getKnownExchangeRate(day, code) && !(code === 'RUB' && isImportedDay(day));
}

function findFirstHeldDay(doc: Diary, code: string): Day {
  const { initialState: base, steps } = requireComputedDiary().ledger;
  const quoted = new Set(createAssetsByCurrencyLookup(doc)(code));
  if ([...quoted].some((id) => base.q[id])) return '';
  const isAbout = ({ moves }: LedgerEntry): boolean => moves.some(({ id }) => quoted.has(id));
  return steps.find(({ entries }) => entries.some(isAbout))?.d ?? AFTER_ALL_DAYS;
}

/**
 * The first day for which a currency's exchange rate is needed: the day on which an asset quoted in this currency was
 * first held. An empty text means that every day needs the rate, for example because amounts are shown in this
 * currency. If the rate is never needed, the result is later than all days.
 */
export function findFirstDayNeedingRate(diary: Diary, currency: string): Day {
  if (listShownFiatCodes(diary.settings).includes(currency)) return '';
  return getOrCompute(requireComputedDiary(), `${currency} held since`, () => findFirstHeldDay(diary, currency));
}

function applyFilledRates(): void {
  engine.rebuild();
  saveDiaryLater();
  emit('days:corrected');
}

/**
 * Days whose exchange rates may have to be filled in. These are either closed days or the days before the first closed
 * one. `change` calls `better` for each day, stores the returned days, and returns how many of them have changed.
 */
interface RateDays {
  days: readonly DayRecord[];
  change(better: (day: DayRecord) => DayRecord): number;
}

function getClosedDays(doc: Diary, code: string): RateDays {
  const since = findFirstDayNeedingRate(doc, code);
  return { days: doc.days.filter(({ d }) => d >= since), change: (better) => updateDayRecords(doc.days, better) };
}

const getNeverClosedDays = (code: string): RateDays => ({
  days: listDaysBeforeFirstCloseNeedingRate(code),
  change: (better) => updateRatesBeforeFirstClosedDay(code, better),
});

async function fillRates(
  doc: Diary,
  currency: string,
  { days: all, change }: RateDays,
  force: boolean,
): Promise<number> {
  const canImprove = createCheckForMoreReliableRate(currency);
  const days = all.filter((day) => isRateMissing(day, currency) || canImprove(day));
  const requestKey = [doc.pfId, currency, days.length, days[0]?.d, days.at(-1)?.d].join();
  const { at, times, failed } = lastRequests.get(requestKey) ?? { at: 0, times: 0, failed: 0 };
  // After a failure the next request is sent sooner, because today's change may be hidden or based on an estimate until
  // the rate is known.
  const retryDelay =
    failed > 0
      ? getBackoffDelay(FIRST_RETRY_DELAY, failed - 1, FIRST_REPEAT_DELAY)
      : getBackoffDelay(FIRST_REPEAT_DELAY, times, LONGEST_REPEAT_DELAY);
  const canRequest = force || (isOlderThan(at, retryDelay) && !pendingRequests.has(requestKey));
  if (days.length === 0 || isAwaitingExchangerQuotes(currency) || !canRequest) return 0;
  lastRequests.set(requestKey, { at: Date.now(), times, failed: failed + 1 });
  const dates = days.map(({ d }) => d);
  pendingRequests.add(requestKey);
  const rates = await (currency === 'BTC' ? fetchPastBitcoinPerDollar : fetchPastExchangeRates)(
    currency,
    dates,
  ).finally(() => pendingRequests.delete(requestKey));
  if (rates.size > 0) lastRequests.set(requestKey, { at: Date.now(), times: times + 1, failed: 0 });
  if (engine.get() !== doc) {
    // The result wasn't stored, so the next request may follow at once. The same diary may soon be open again, or a
    // copy with another device's changes may have replaced it.
    lastRequests.delete(requestKey);
    return 0;
  }
  const getAssetsInCurrency = createAssetsByCurrencyLookup(doc);
  const filled = change((day) =>
    withMoreReliableExchangeRate(day, currency, rates.get(day.d) ?? { rate: 0 }, getAssetsInCurrency),
  );
  // If every day got a rate, the next request may follow at once. If some days got none, a source has failed, and
  // another request to its substitute would bring nothing new.
  if (filled > 0 && rates.size === days.length) lastRequests.delete(requestKey);
  // The diary is recalculated after each currency and not once at the end, because the source of another currency may
  // take a minute to answer.
  if (filled > 0) applyFilledRates();
  return filled;
}

/** Fills in missing exchange rates and improves estimated ones. Returns how many have changed. Never fails. */
export async function backfillExchangeRates(isForced = false): Promise<number> {
  const doc = engine.get();
  if (!doc) return 0;
  // For days before the first closed day, only the paid amounts are shown, so only rates of the display currencies are
  // needed. A rate that the user has entered by hand isn't used for these days, because they may be years ago.
  const currencies = listShownFiatCodes(doc.settings).filter((code) => engine.fiatCfg(code).src !== 'manual');
  const shown = [...currencies, ...(series.wantsBtc() ? ['BTC'] : [])];
  const requests = [
    ...engine.fiatCodes().map((code) => fillRates(doc, code, getClosedDays(doc, code), isForced)),
    ...shown.map((code) => fillRates(doc, code, getNeverClosedDays(code), isForced)),
  ];
  return sum(await Promise.all(requests));
}
