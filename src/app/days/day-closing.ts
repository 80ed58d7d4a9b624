/** Finished days close by themselves, from the exchanges' hours and the official rates. */
import { type Known, nearer } from '../../diary/days/known';
import { atRatesOfDay, seenPrice } from '../../diary/days/seen';
import { BITCOIN } from '../../diary/document/assets';
import { engine } from '../../diary/engine';
import { heldMoney, quotedIn, type Rates } from '../../diary/document/quote-money';
import { openBook } from '../../diary/opening/open';
import type { Amounts, Day, Diary, LiveRecord, Ms } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { series } from '../../market/series';
import { keepHeard } from '../rates/heard-word';
import { save } from '../save';
import { state } from '../state';
import { closesOf, hourClose } from './day-closes';
import { ratesOfDays } from './day-rates';
import { showCorrected } from './day-repair';
import { midnightPrice } from './midnight-prices';
import { learnMidnights } from './over-midnight';
import { closeInDollars } from './share-closes';
import { dayNow, addDays } from '../../foundation/time/days';

/** The last live prices of each day that waits for its closing. A copy: today's record takes their place while this one waits. */
function lastPrices(live: LiveRecord | null): Map<Day, Readonly<Amounts>> {
  const days = new Map<Day, Readonly<Amounts>>(Object.entries(live?.ended ?? {}));
  return live ? days.set(live.d, { ...live.prices }) : days;
}

/** Where an exchange trades at midnight, its price of that moment has to be asked for. */
async function learnShares(doc: Diary, days: readonly Day[]): Promise<void> {
  const shares = doc.assets.filter((asset) => engine.isTv(asset) && !heldMoney(asset));
  const held = days.flatMap((day) => {
    const units = shares.length > 0 ? engine.qtyForDay(day) : null;
    return shares.flatMap((share) => (units?.[share.id] ? [{ share, day }] : []));
  });
  await learnMidnights(held);
}

async function closeDays(doc: Diary, closed: Day[]): Promise<void> {
  const [seen, heardAt] = [lastPrices(doc.live), { ...doc.live?.heardAt }];
  await Promise.all([series.ensureHourly().catch(() => {}), learnShares(doc, engine.missingDays())]);
  if (engine.get() !== doc) return;

  const closes = (day: Day, rates: Rates): Map<string, Known> | null => {
    const prices = atRatesOfDay(seen.get(day) ?? {}, quotedIn(doc), rates);
    const merelySeen = (id: string): Known | null => {
      const p = prices[id];
      if (p) return seenPrice(openBook(), { heardAt }, day, id, p);
      // While nobody tells that day's rate, in the dollars of the last look: once it has come, the look is offered again.
      const then = seen.get(day)?.[id];
      return then ? seenPrice(openBook(), {}, day, id, then) : null;
    };
    return closesOf(doc.assets, engine.qtyForDay(day), {
      close: (asset) => hourClose(engine.mk(asset), day),
      seen: (asset) => nearer(closeInDollars(asset, day, rates), merelySeen(asset.id)),
      untraded: (asset) => series.isUntraded(engine.mk(asset), day),
      known: (share) => Boolean(engine.lastPrice(share.id) || midnightPrice(share, day)),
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
    const look = seen.get(day)?.[BITCOIN];
    const lastLook = look ? seenPrice(openBook(), { heardAt }, day, BITCOIN, look) : null;
    const btcPx = nearer(hourClose(series.btcKey(), day), lastLook);
    if (engine.closeDay(day, Object.fromEntries(known), { ...rates, src: 'auto', btcPx })) closed.push(day);
  }
  // Today's candle began at an older close; the next live view begins it anew.
  if (closed.at(-1) === addDays(dayNow(), -1) && doc.live && doc.live.d === dayNow()) delete doc.live.ohlc;
}

/** When a try has closed nothing, though days were open. */
let triedInVainAt: Ms = 0;

export const hasClosedInVain = (since: Ms): boolean => triedInVainAt >= since;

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
    if (closed.length === 0 && engine.get() === doc) triedInVainAt = Date.now();
    if (closed.length > 0) {
      save();
      QZ.emit('days:closed', closed);
    }
  }
}
