/**
 * Fills in exchange rates that closed days lack, because a currency was selected later or there was no connection.
 * Estimated rates are improved when exchangers' quotes closer to their day have become known. Days with operations
 * before the first closed day are treated the same way.
 */
import { isReportedDay } from '../../diary/days/day-views';
import { getKnownRate, withBetterRate } from '../../diary/days/merge-day-records';
import { updateDayRecords } from '../../diary/document/update-day-records';
import { listShownFiatCodes } from '../../diary/document/currencies';
import { AFTER_ALL_DAYS } from '../../diary/document/diary-index';
import { getOrCompute } from '../../diary/document/get-or-compute';
import { groupAssetsByCurrency } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { Day, DayRecord, Diary, LedgerEntry, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR, MINUTE, SECOND } from '../../foundation/time/durations';
import { getBackoffDelay } from '../../foundation/time/waiting';
import { QZ } from '../../foundation/qz';
import { series } from '../../market/series';
import { save } from '../save';
import { fetchPastBitcoinRates } from './past-bitcoin-rates';
import { updateRatesBeforeFirstClose, listDaysBeforeFirstClose } from './rates-before-first-close';
import { createRateUpdateCheck, isAwaitingExchangerQuotes, fetchPastRates } from './past-rates';
import { sum } from '../../foundation/lists';

/** The delay before the same days are requested again. It grows while there is nothing new. */
const [TRY_AGAIN, LONGEST_REST] = [10 * MINUTE, 6 * HOUR];
/** The delay after a failed request. It is short because today's change waits a minute for these rates. */
const SOON = 5 * SECOND;

/** The last request by portfolio, currency and days. `times` counts the responses, `failed` the failures in a row. */
const asked = new Map<string, { at: EpochMilliseconds; times: number; failed: number }>();
/** Requests without a response yet. On a slow connection a second one would only delay them. */
const underway = new Set<string>();
QZ.on('net:online', () => {
  asked.clear();
  underway.clear();
});

/** Imported days have their own total in rubles. */
function lacks(day: DayRecord, code: string): boolean {
  return !getKnownRate(day, code) && !(code === 'RUB' && isReportedDay(day));
}

function heldSince(doc: Diary, code: string): Day {
  const { base, steps } = requireComputedDiary().walk;
  const quoted = new Set(groupAssetsByCurrency(doc)(code));
  if ([...quoted].some((id) => base.q[id])) return '';
  const isAbout = ({ moves }: LedgerEntry): boolean => moves.some(({ id }) => quoted.has(id));
  return steps.find(({ entries }) => entries.some(isAbout))?.d ?? AFTER_ALL_DAYS;
}

/**
 * The first day for which a currency's exchange rate is needed. If no amounts are shown in the currency, that is the
 * day on which an asset quoted in it was first held.
 */
export function findFirstRateDay(doc: Diary, currency: string): Day {
  if (listShownFiatCodes(doc.settings).includes(currency)) return '';
  return getOrCompute(requireComputedDiary(), `${currency} held since`, () => heldSince(doc, currency));
}

function showFilled(): void {
  engine.rebuild();
  save();
  QZ.emit('days:corrected');
}

/** A set of days with exchange rates, and how to change them. */
interface Days {
  all: readonly DayRecord[];
  change(better: (day: DayRecord) => DayRecord): number;
}

function closedDays(doc: Diary, code: string): Days {
  const since = findFirstRateDay(doc, code);
  return { all: doc.days.filter(({ d }) => d >= since), change: (better) => updateDayRecords(doc.days, better) };
}

const earlierDays = (code: string): Days => ({
  all: listDaysBeforeFirstClose(code),
  change: (better) => updateRatesBeforeFirstClose(code, better),
});

async function fill(doc: Diary, currency: string, { all, change }: Days, force: boolean): Promise<number> {
  const canImprove = createRateUpdateCheck(currency);
  const days = all.filter((day) => lacks(day, currency) || canImprove(day));
  const requestKey = [doc.pfId, currency, days.length, days[0]?.d, days.at(-1)?.d].join();
  const { at, times, failed } = asked.get(requestKey) ?? { at: 0, times: 0, failed: 0 };
  // Until the rate is known, today's change is based on an estimate, so failed requests are repeated sooner.
  const retryDelay =
    failed > 0 ? getBackoffDelay(SOON, failed - 1, TRY_AGAIN) : getBackoffDelay(TRY_AGAIN, times, LONGEST_REST);
  const canRequest = force || (isOlderThan(at, retryDelay) && !underway.has(requestKey));
  if (days.length === 0 || isAwaitingExchangerQuotes(currency) || !canRequest) return 0;
  asked.set(requestKey, { at: Date.now(), times, failed: failed + 1 });
  const dates = days.map(({ d }) => d);
  underway.add(requestKey);
  const rates = await (currency === 'BTC' ? fetchPastBitcoinRates : fetchPastRates)(currency, dates).finally(() =>
    underway.delete(requestKey),
  );
  if (rates.size > 0) asked.set(requestKey, { at: Date.now(), times: times + 1, failed: 0 });
  if (engine.get() !== doc) {
    // The same diary may soon be open again, or be replaced by a copy that contains another device's changes.
    asked.delete(requestKey);
    return 0;
  }
  const shares = groupAssetsByCurrency(doc);
  const filled = change((day) => withBetterRate(day, currency, rates.get(day.d) ?? { rate: 0 }, shares));
  // The same days may be requested again at once, unless a source is missing: its substitute would report nothing new.
  if (filled > 0 && rates.size === days.length) asked.delete(requestKey);
  // The days are recalculated for each currency at once, because another source may take a minute to answer.
  if (filled > 0) showFilled();
  return filled;
}

/** Fills in missing exchange rates. Returns how many were new. Never fails. */
export async function backfillFx(isForced = false): Promise<number> {
  const doc = engine.get();
  if (!doc) return 0;
  // Before the first closed day only amounts paid are shown, so only the display currencies matter. A rate that the
  // user has entered by hand doesn't apply to past years.
  const currencies = listShownFiatCodes(doc.settings).filter((code) => engine.fiatCfg(code).src !== 'manual');
  const shown = [...currencies, ...(series.wantsBtc() ? ['BTC'] : [])];
  const requests = [
    ...engine.fiatCodes().map((code) => fill(doc, code, closedDays(doc, code), isForced)),
    ...shown.map((code) => fill(doc, code, earlierDays(code), isForced)),
  ];
  return sum(await Promise.all(requests));
}
