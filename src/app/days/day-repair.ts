/** Closed days get better: when hours, candles or rates have come, the closes that they lack are looked for. */
import { isExchangePriced } from '../../diary/days/exchange-holdings';
import type { MissingClose } from '../../diary/days/close-day';
import type { KnownClose } from '../../diary/days/merge-day-records';
import { BITCOIN_PRICE_KEY } from '../../diary/document/assets';
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import { series } from '../../market/series';
import { save } from '../save';
import { getHourlyClose } from './closing-prices';
import { fetchSplitCorrectedCloses, fetchShareCloses } from './share-closes';

/** A source that was silent for a rate or an old close may answer by then. */
const LOOK_AGAIN = 10 * MINUTE;

/** Grows with what may tell a close. */
let news = 0;
for (const event of ['series:hourly', 'candles', 'quotes'] as const) QZ.on(event, () => void news++);

/** What there was when the closes were last looked for. */
let looked: { at: EpochMilliseconds; rev: number; news: number } | null = null;

function isNothingNew(): boolean {
  return looked?.rev === engine.rev() && looked.news === news && !isOlderThan(looked.at, LOOK_AGAIN);
}

let filling = false;

export function saveCorrectedDays(): void {
  save();
  QZ.emit('days:corrected');
}

/** An operation may have been dated back, so the hours of its coin are asked for. */
async function coinCloses(missing: readonly MissingClose[]): Promise<() => KnownClose[]> {
  const coins = missing.filter(({ id }) => isExchangePriced(engine.asset(id)));
  if (coins.length > 0) await series.ensureHourly().catch(() => {});
  return () =>
    coins.flatMap(({ d, id }) => {
      const asset = engine.asset(id);
      const known = asset && getHourlyClose(engine.mk(asset), d);
      return known ? [{ d, id, ...known }] : [];
    });
}

/** For who holds none. Nobody is asked here: whoever counts in it has its hours brought up to date each minute. */
const ofBitcoin = async (missing: readonly MissingClose[]) => (): KnownClose[] =>
  missing.flatMap(({ d, id }) => {
    const known = id === BITCOIN_PRICE_KEY ? getHourlyClose(series.btcKey(), d) : null;
    return known ? [{ d, id, ...known }] : [];
  });

const ofShares = (missing: readonly MissingClose[]): Promise<() => KnownClose[]> =>
  fetchShareCloses(missing.filter(({ id }) => engine.isTv(engine.asset(id))));

async function ofSplitShares(): Promise<() => KnownClose[]> {
  const found = await fetchSplitCorrectedCloses();
  return () => {
    const closes = found();
    const wrong = new Set(closes.map(({ d, id }) => `${d} ${id}`));
    if (wrong.size > 0) engine.doubtCloses((id, day) => wrong.has(`${day} ${id}`));
    return closes;
  };
}

/** Answers how many days know better now. */
export async function fillDayPrices(): Promise<number> {
  const doc = engine.get();
  if (!doc || filling || isNothingNew()) return 0;
  filling = true;
  const before = news;
  let improved = 0;
  try {
    engine.doubtOldDays();
    for (const find of [coinCloses, ofBitcoin, ofShares, ofSplitShares]) {
      const closes = await find(engine.missingCloses());
      if (engine.get() !== doc) return improved;
      const better = engine.improveCloses(closes());
      if (better > 0) saveCorrectedDays();
      improved += better;
    }
    looked = { at: Date.now(), rev: engine.rev(), news: before };
  } finally {
    filling = false;
  }
  return improved;
}
