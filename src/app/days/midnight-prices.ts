/**
 * What a share cost at the person's own midnight: one answer for closed days, today's change, rows and alerts, the same from the
 * first second on. Mostly its exchange was closed then, and the session before tells it; where it traded, a quarter of an hour does.
 */
import type { Known } from '../../diary/days/known';
import type { Asset, Day, Ms } from '../../diary/types';
import { native } from '../../foundation/native';
import { longAgo } from '../../foundation/time/age';
import { addDays, dayEndMs, dayNow } from '../../foundation/time/days';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { pool } from '../../market/asking/pool';
import { partialAs } from '../../market/bars/rows';
import { candles } from '../../market/candles';
import { type Session, sessionBefore } from '../../market/shares/opening-hours';
import { yahoo } from '../../market/shares/yahoo';
import type { Candles } from '../../market/types';
import { state } from '../state';
import { lastMidnight } from './day-change';
import { unitsOn } from './split-units';

/** Longer than an exchange's holidays. */
const CLOSURE = 10 * DAY;
const QUARTER = 15 * MINUTE;
/** Sources keep the quarters of an hour for so long; of earlier days the device's own hours tell, about as well. */
const KEPT_IN_QUARTERS = 55 * DAY;
/** Some tell a price so late. */
const TOLD_LATE = HOUR / 2;
const ASK_AGAIN = 10 * MINUTE;
const AT_ONCE = 3;

/** Metals and oil trade all night long, and no browser has their candles: those of what follows them tell how far they moved. */
const ALONG: Readonly<Record<string, string | undefined>> = {
  'TVC:GOLD': 'GC=F',
  'OANDA:XAUUSD': 'GC=F',
  'TVC:SILVER': 'SI=F',
  'OANDA:XAGUSD': 'SI=F',
  'TVC:UKOIL': 'BZ=F',
  'TVC:USOIL': 'CL=F',
};

export function keyOf(share: Asset): string {
  return `${TRADINGVIEW}:${share.tv}`;
}

/** It traded at the midnight that ended the day: neither the close before nor the one afterwards is what it was worth then. */
function isOverMidnight(share: Asset, day: Day): boolean {
  if (ALONG[share.tv ?? '']) return true;
  const session = sessionBefore(share.tv ?? '', dayEndMs(day));
  return session !== null && session.end > dayEndMs(day);
}

/** By ticker and midnight: what the quarters of an hour have told, in the units of the day on which they did. */
const quarters = new Map<string, Known & { on: Day }>();
const askedAt = new Map<string, Ms>();
const nameOf = (share: Asset, day: Day): string => `${share.tv} ${dayEndMs(day)}`;

/** Its companion tells only how far it moved, so there has to be a price of now. */
const lacksPrice = ({ tv }: Asset): boolean => Boolean(ALONG[tv ?? '']) && longAgo(state.tvq[tv ?? '']?.ts, HOUR);

/** The price of now goes back the way that its companion has come. */
async function rowsAlong(ticker: string, companion: string, from: Ms, to: Ms): Promise<Candles> {
  const now = state.tvq[ticker];
  const rows = await yahoo.history(companion, '15m', from, Date.now() + 1);
  const last = rows.at(-1)?.[4];
  if (!now?.p || !last) return [];
  const times = now.p / last;
  const candles = rows
    .filter(([t]) => t < to)
    .map(([t, o, h, l, c]) => ({ t, o: o * times, h: h * times, l: l * times, c: c * times, v: null }));
  return partialAs<Candles>(candles, rows);
}

/** A share may have been split since: everything here is in today's units. */
function byQuarters(share: Asset, day: Day): Known | null {
  const known = quarters.get(nameOf(share, day));
  return known ? { p: known.p / unitsOn(candles.splits(keyOf(share)), known.on), final: known.final } : null;
}

async function askQuarters(share: Asset, days: readonly Day[]): Promise<void> {
  const [first, last] = [days[0], days.at(-1)];
  if (!first || !last) return;
  for (const day of days) askedAt.set(nameOf(share, day), Date.now());
  const to = Math.min(Date.now() + 1, dayEndMs(last) + HOUR);
  const from = dayEndMs(first) - CLOSURE / 2;
  const ticker = share.tv ?? '';
  const companion = native.has('tvHistory') ? undefined : ALONG[ticker];
  const rows = await (companion
    ? rowsAlong(ticker, companion, from, to)
    : candles.direct(candles.instrument(TRADINGVIEW, ticker), '15m', from, to));
  for (const day of days) {
    const end = dayEndMs(day);
    const row = rows.findLast(({ t }) => t + QUARTER <= end);
    const final = !rows.partial && (rows.some(({ t }) => t >= end) || longAgo(end, HOUR));
    if (row) quarters.set(nameOf(share, day), { p: row.c, final, on: dayNow() });
  }
}

/** To be waited for before those midnights are asked about. Never fails. */
export async function learnMidnights(wanted: readonly { share: Asset; day: Day }[]): Promise<void> {
  const open = new Map<string, { share: Asset; days: Day[] }>();
  for (const { share, day } of wanted) {
    const name = nameOf(share, day);
    if (quarters.get(name)?.final || !longAgo(askedAt.get(name), ASK_AGAIN) || lacksPrice(share)) continue;
    if (longAgo(dayEndMs(day), KEPT_IN_QUARTERS) || !isOverMidnight(share, day)) continue;
    const { days } = open.get(keyOf(share)) ?? { days: [] };
    open.set(keyOf(share), { share, days: [...days, day].toSorted() });
  }
  await pool([...open.values()], AT_ONCE, ({ share, days }) => askQuarters(share, days));
}

/** By the device's hours: within one the price is taken for having gone straight. From before a split they may be in other units. */
function byHours(share: Asset, day: Day): Known | null {
  const end = dayEndMs(day);
  const row = candles.rows(keyOf(share), '1h', end - CLOSURE, end).at(-1);
  if (!row || unitsOn(candles.splits(keyOf(share)), day) !== 1) return null;
  const [t, o, , , c] = row;
  const part = Math.min(1, (end - t) / HOUR);
  const isSettled = candles.settledTo(keyOf(share), '1h') >= Math.max(end, t + HOUR);
  return { p: o + (c - o) * part, final: isSettled && (part === 1 || longAgo(end, KEPT_IN_QUARTERS)) };
}

/** Of the exchange's own date. */
function closeOf(share: Asset, date: Day, isOver: (settled: Ms) => boolean): Known | null {
  const start = Date.parse(date);
  const settled = candles.settledTo(keyOf(share), '1D');
  if (settled < start) return null;
  const p = candles.rows(keyOf(share), '1D', start - CLOSURE, start + DAY).at(-1)?.[4];
  return p ? { p, final: isOver(settled) } : null;
}

function closeAfter(share: Asset, { date, start, end }: Session): Known | null {
  // What it cost before the session began is another day's.
  if (candles.settledTo(keyOf(share), '1D') < start) return null;
  return closeOf(share, date, (settled) => settled >= end + TOLD_LATE);
}

/** In the share's own currency. Until it has settled, the last price that the archive knows of it stands in. */
export function archivedClose(share: Asset, day: Day): Known | null {
  const end = dayEndMs(day);
  const session = sessionBefore(share.tv ?? '', end);
  const traded = ALONG[share.tv ?? ''] && byQuarters(share, day);
  if (traded) return traded;
  // Nobody knows here when that exchange trades: its date has to do.
  if (!session) return closeOf(share, day, (settled) => settled >= Date.parse(day) + DAY);
  if (session.end <= end) return closeAfter(share, session);
  const known = byQuarters(share, day) ?? byHours(share, day);
  return known ?? (longAgo(end, KEPT_IN_QUARTERS) ? closeAfter(share, session) : null);
}

/** For whoever asks what it cost about then: where the price of midnight isn't known, the close of that date will do. */
export function closeAbout(share: Asset, day: Day): Known | null {
  return archivedClose(share, day) ?? closeOf(share, day, () => false);
}

/** What a quote of now says of last midnight: the price itself when nobody has traded since, else what that session began from. */
export function quotedClose(share: Asset, day: Day): Known | null {
  const ticker = share.tv ?? '';
  const { p, ch, ts = 0, tradedAt = 0 } = state.tvq[ticker] ?? {};
  const midnight = lastMidnight();
  if (!p || ts < midnight || day !== addDays(dayNow(), -1) || isOverMidnight(share, day)) return null;
  const session = sessionBefore(ticker, ts);
  // The last trades of a session are told after its end, and that may be midnight.
  const isOld = tradedAt < Math.max(midnight, session ? session.end + TOLD_LATE : 0);
  if (isOld && (!session || session.end <= midnight)) return { p, final: false };
  return ch != null && ch > -1 ? { p: p / (1 + ch), final: false } : null;
}
