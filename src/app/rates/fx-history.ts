/**
 * Gives closed days the rates that they lack, of a currency chosen later or of a day without a connection, and better ones
 * once it is known what the exchangers said nearer by. So it does for the days of operations before the first closed one.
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

/** Whoever tells nothing new of the same days is asked ever more seldom. */
const [TRY_AGAIN, LONGEST_REST] = [10 * MINUTE, 6 * HOUR];
/** Today's change waits a minute for them, and a bad line brings one answer in two. */
const SOON = 5 * SECOND;

/** By portfolio, currency and days. `failed`: so often in a row nobody has answered. */
const asked = new Map<string, { at: EpochMilliseconds; times: number; failed: number }>();
/** Those whose answer hasn't come yet: on a slow line a second question would only hold it up. */
const underway = new Set<string>();
QZ.on('net:online', () => {
  asked.clear();
  underway.clear();
});

/** Reports have their own total in rubles. */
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

/** Money that nothing is shown in matters from the day on which something quoted in it came. Nobody asks for rates of before. */
export function findFirstRateDay(doc: Diary, code: string): Day {
  if (listShownFiatCodes(doc.settings).includes(code)) return '';
  return getOrCompute(requireComputedDiary(), `${code} held since`, () => heldSince(doc, code));
}

function showFilled(): void {
  engine.rebuild();
  save();
  QZ.emit('days:corrected');
}

/** Days that have rates, and how they are changed. */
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

async function fill(doc: Diary, code: string, { all, change }: Days, force: boolean): Promise<number> {
  const isFar = createRateUpdateCheck(code);
  const days = all.filter((day) => lacks(day, code) || isFar(day));
  const mark = [doc.pfId, code, days.length, days[0]?.d, days.at(-1)?.d].join();
  const { at, times, failed } = asked.get(mark) ?? { at: 0, times: 0, failed: 0 };
  // Until then today's change is counted from a guess.
  const rest =
    failed > 0 ? getBackoffDelay(SOON, failed - 1, TRY_AGAIN) : getBackoffDelay(TRY_AGAIN, times, LONGEST_REST);
  const mayAsk = force || (isOlderThan(at, rest) && !underway.has(mark));
  if (days.length === 0 || isAwaitingExchangerQuotes(code) || !mayAsk) return 0;
  asked.set(mark, { at: Date.now(), times, failed: failed + 1 });
  const dates = days.map(({ d }) => d);
  underway.add(mark);
  const rates = await (code === 'BTC' ? fetchPastBitcoinRates : fetchPastRates)(code, dates).finally(() =>
    underway.delete(mark),
  );
  if (rates.size > 0) asked.set(mark, { at: Date.now(), times: times + 1, failed: 0 });
  if (engine.get() !== doc) {
    // It may be back in a moment, or is there anew since another device's changes have joined.
    asked.delete(mark);
    return 0;
  }
  const shares = groupAssetsByCurrency(doc);
  const filled = change((day) => withBetterRate(day, code, rates.get(day.d) ?? { rate: 0 }, shares));
  // Where a source is silent for good, the one that stands in for it tells nothing new.
  if (filled > 0 && rates.size === days.length) asked.delete(mark);
  // At once: another source may be silent for a minute, and until then the days would show other rates than they have.
  if (filled > 0) showFilled();
  return filled;
}

/** Answers how many rates were filled in. Never fails. */
export async function backfillFx(force = false): Promise<number> {
  const doc = engine.get();
  if (!doc) return 0;
  // Nothing was valued then, only paid: so it's about the money that this is shown in. A rate typed by hand says nothing of years ago.
  const told = listShownFiatCodes(doc.settings).filter((code) => engine.fiatCfg(code).src !== 'manual');
  const shown = [...told, ...(series.wantsBtc() ? ['BTC'] : [])];
  const asked = [
    ...engine.fiatCodes().map((code) => fill(doc, code, closedDays(doc, code), force)),
    ...shown.map((code) => fill(doc, code, earlierDays(code), force)),
  ];
  return sum(await Promise.all(asked));
}
