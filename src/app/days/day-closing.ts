/** Finished days close by themselves, from the exchanges' hours and the official rates. */
import { onExchange } from '../../diary/days/exchange-holdings';
import { ROUBLE_RATE } from '../../diary/days/live';
import { engine } from '../../diary/engine';
import type { Amounts, Day, Diary, LiveRecord } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { series } from '../../market/series';
import { sharesIn } from '../rates/shares-in';
import { save } from '../save';
import { state } from '../state';
import { closesOf } from './day-closes';
import { ratesOfDays } from './day-rates';
import { repairDays } from './day-repair';
import { archivedClose } from './share-closes';
import { dayNow, addDays } from '../../foundation/time/days';

/** The last live prices of each day that waits for its closing. A copy: today's record takes their place while this one waits. */
function lastPrices(live: LiveRecord | null): Map<Day, Readonly<Amounts>> {
  const days = new Map<Day, Readonly<Amounts>>(Object.entries(live?.ended ?? {}));
  return live ? days.set(live.d, { ...live.prices }) : days;
}

function hourClose(key: string | null, day: Day): number | null {
  return key ? series.dayClose(key, day) : null;
}

/** A rouble share was seen at the dollar of that moment, and its day may take another one: in roubles it costs the same. */
function atRateOfDay(doc: Diary, closes: Amounts, seenAt: number | undefined, fx: number | null): void {
  if (!seenAt || !fx) return;
  for (const { id } of sharesIn(doc, 'RUB')) if (closes[id]) closes[id] *= seenAt / fx;
}

/** Held that day, and a better close may come: a coin's hours were not all there, or nobody saw a share's price. */
function awaited({ assets }: Diary, day: Day, closes: Readonly<Amounts>): string[] {
  const held = engine.qtyForDay(day) ?? {};
  const unsure = assets.filter((asset) => {
    if (!held[asset.id]) return false;
    if (engine.isTv(asset)) return !closes[asset.id];
    const key = onExchange(asset) ? engine.mk(asset) : null;
    return key && !series.hasDay(key, day);
  });
  return unsure.map(({ id }) => id);
}

async function closeDays(doc: Diary, closed: Day[]): Promise<void> {
  const seen = lastPrices(doc.live);
  const yesterday = addDays(dayNow(), -1);
  const offered = doc.live?.offered?.[yesterday];
  await series.ensureHourly().catch(() => {});
  if (engine.get() !== doc) return;
  repairDays();

  const closes = (day: Day): Amounts | null =>
    closesOf(doc.assets, engine.qtyForDay(day), {
      close: (asset) => hourClose(engine.mk(asset), day),
      live: seen.get(day),
      known: (share) => Boolean(engine.lastPrice(share.id) || archivedClose(share, day)),
    });
  const open = engine.missingDays();
  if (!open.some(closes)) return;
  const ratesOn = await ratesOfDays(open, new Map(offered && [[yesterday, offered]]));
  if (engine.get() !== doc) return;

  for (const day of open) {
    const prices = closes(day);
    if (!prices) continue;
    const rates = ratesOn(day);
    atRateOfDay(doc, prices, seen.get(day)?.[ROUBLE_RATE], rates.fx);
    const btcPx = prices['BTC'] ?? hourClose(series.btcKey(), day) ?? seen.get(day)?.['__BTC'] ?? null;
    if (engine.closeDay(day, prices, { ...rates, src: 'auto', btcPx, awaits: awaited(doc, day, prices) }))
      closed.push(day);
  }
  // Today's candle began at an older close; the next live view begins it anew.
  if (closed.at(-1) === yesterday && doc.live && doc.live.d > yesterday) delete doc.live.ohlc;
}

/** Whose days couldn't be closed, and after which one: today's figures wait for them no longer. */
let givenUp = '';

const lastDayOf = (doc: Diary): string => `${doc.pfId}/${engine.lastClosed()?.d}`;

/** Days before today are still open and will soon be closed: until then the income since the last close is no day's. */
export function isCatchingUp(): boolean {
  const doc = engine.get();
  const last = engine.lastClosed();
  if (!doc || (last ? last.d >= addDays(dayNow(), -1) : engine.missingDays().length === 0)) return false;
  return givenUp !== lastDayOf(doc);
}

/** One closing at a time. It belongs to the diary that it began with: when another one is open after a wait, it stops. */
export async function closeMissing(): Promise<void> {
  const doc = engine.get();
  if (!doc || state.closing || engine.missingDays().length === 0) return;
  const closed: Day[] = [];
  state.closing = true;
  try {
    await closeDays(doc, closed);
  } finally {
    state.closing = false;
    if (engine.get() === doc) givenUp = lastDayOf(doc);
    if (closed.length > 0) {
      save();
      QZ.emit('days:closed', closed);
    }
  }
}
