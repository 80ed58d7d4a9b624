/** Finished days close by themselves, from the exchanges' hours and the official rates. */
import type { Known } from '../../diary/days/known';
import { atRatesOfDay } from '../../diary/days/seen';
import { engine } from '../../diary/engine';
import { quotedIn, type Rates } from '../../diary/document/quote-money';
import type { Amounts, Day, Diary, LiveRecord } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { series } from '../../market/series';
import { keepHeard } from '../rates/heard-word';
import { save } from '../save';
import { state } from '../state';
import { closesOf, hourClose } from './day-closes';
import { ratesOfDays } from './day-rates';
import { showCorrected } from './day-repair';
import { archivedClose, quotedInDollars } from './share-closes';
import { dayNow, addDays } from '../../foundation/time/days';

/** The last live prices of each day that waits for its closing. A copy: today's record takes their place while this one waits. */
function lastPrices(live: LiveRecord | null): Map<Day, Readonly<Amounts>> {
  const days = new Map<Day, Readonly<Amounts>>(Object.entries(live?.ended ?? {}));
  return live ? days.set(live.d, { ...live.prices }) : days;
}

async function closeDays(doc: Diary, closed: Day[]): Promise<void> {
  const seen = lastPrices(doc.live);
  await series.ensureHourly().catch(() => {});
  if (engine.get() !== doc) return;

  const closes = (day: Day, rates: Rates): Map<string, Known> | null => {
    const prices = atRatesOfDay(seen.get(day) ?? {}, quotedIn(doc), rates);
    return closesOf(doc.assets, engine.qtyForDay(day), {
      close: (asset) => hourClose(engine.mk(asset), day),
      seen: (asset) => quotedInDollars(asset, day, rates) ?? prices[asset.id],
      untraded: (asset) => series.isUntraded(engine.mk(asset), day),
      known: (share) => Boolean(engine.lastPrice(share.id) || archivedClose(share, day)),
    });
  };
  const open = engine.missingDays();
  const now: Rates = { fx: engine.fxNow(), fxs: engine.ratesNow() };
  if (!open.some((day) => closes(day, now))) return;
  const ratesOn = await ratesOfDays(open);
  if (engine.get() !== doc) return;

  for (const day of open) {
    const rates = ratesOn(day);
    const known = closes(day, rates);
    if (!known) continue;
    const prices = Object.fromEntries([...known].map(([id, { p }]) => [id, p]));
    const awaits = [...known].flatMap(([id, { final }]) => (final ? [] : id));
    const btcPx = prices['BTC'] ?? hourClose(series.btcKey(), day)?.p ?? seen.get(day)?.['__BTC'] ?? null;
    if (engine.closeDay(day, prices, { ...rates, src: 'auto', btcPx, awaits })) closed.push(day);
  }
  // Today's candle began at an older close; the next live view begins it anew.
  if (closed.at(-1) === addDays(dayNow(), -1) && doc.live && doc.live.d === dayNow()) delete doc.live.ohlc;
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
  if (!doc || state.closing) return;
  keepHeard();
  // Days that another device has closed meanwhile.
  if (engine.offerSeen()) showCorrected();
  if (engine.missingDays().length === 0) return;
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
