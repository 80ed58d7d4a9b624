/** The closes of shares on days that nobody watched, from the archive's daily candles. */
import type { CloseOf, MissingClose } from '../../diary/days/closing';
import { engine } from '../../diary/engine';
import type { Asset, Day, DayRecord, Ms } from '../../diary/types';
import { longAgo } from '../../foundation/time/age';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { quietly } from '../../foundation/time/waiting';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { candles } from '../../market/candles';
import { tv } from '../../market/shares/tv';
import type { Instrument } from '../../market/types';
import { closeBeforeArchive } from './before-archive';
import { officialRates } from './day-rates';
import { isInOwnUnits, pricedBefore, unitsOn } from './split-units';

/** Longer than an exchange's holidays. */
const CLOSURE = 10 * DAY;
const ASK_AGAIN = 10 * MINUTE;
/** The smallest split makes five shares of four. */
const OTHER_UNITS = 1.2;

const ratesFailedAt = new Map<string, Ms>();

function keyOf(share: Asset): string {
  return `${TRADINGVIEW}:${share.tv}`;
}

/** In the share's own currency; a day without trading keeps the close before it. Null until the day has ended there. */
export function archivedClose(share: Asset, day: Day): number | null {
  const end = Date.parse(day) + DAY;
  if (candles.settledTo(keyOf(share), '1D') < end) return null;
  return candles.rows(keyOf(share), '1D', end - CLOSURE, end).at(-1)?.[4] ?? null;
}

function isNewShare({ src, key, assetId }: Instrument): boolean {
  return src === TRADINGVIEW && Boolean(assetId) && candles.settledTo(key, '1D') === 0;
}

/** A share that is new to the archive doesn't wait for its next turn. */
export function askForCandles(): void {
  const share = candles.instruments().find(isNewShare);
  if (!share) return;
  // A run that is going was planned without it.
  const free = candles.syncing() ? candles.sync() : Promise.resolve();
  quietly(free.then(() => candles.sync({ only: share.key })));
}

/** Units of a currency for one dollar: the day's own rate, else the official one. */
async function ratesOn(code: string, days: readonly Day[]): Promise<Map<Day, number | null>> {
  const records = new Map(engine.get()?.days.map((record) => [record.d, record]));
  const rates = new Map(days.map((day) => [day, ownRate(code, records.get(day))]));
  const unknown = [...rates.keys()].filter((day) => !rates.get(day)).toSorted();
  if (unknown.length === 0 || !longAgo(ratesFailedAt.get(code), ASK_AGAIN)) return rates;
  const official = await officialRates(code, unknown);
  if (official.size < unknown.length) ratesFailedAt.set(code, Date.now());
  return new Map([...rates, ...official]);
}

/** As the day itself has it: a view shows a neighbour's where it lacks one. */
function ownRate(code: string, day: DayRecord | undefined): number | null {
  if (code === 'USD') return 1;
  return (code === 'RUB' ? day?.fx : day?.fxs?.[code]) || null;
}

interface Close {
  d: Day;
  id: string;
  /** In the share's own currency and today's units. */
  p: number;
  cur: string;
}

function closeOn(id: string, d: Day): Close[] {
  const share = engine.asset(id);
  const p = share && archivedClose(share, d);
  return p ? [{ d, id, ...tv.inWhole(p, share.cur) }] : [];
}

/** A close from before a split, with the last purchase up to it: that one tells in which units the diary counts. */
interface Doubt {
  /** How many of today's units one unit of the close's day is. */
  units: number;
  bought: number;
  thatDay: Close;
  unitsThen: number;
}

/** Undefined while it isn't known what the share cost when it was bought. */
async function doubtOf({ id, d }: Close): Promise<Doubt | null | undefined> {
  const share = engine.asset(id);
  const splits = share ? candles.splits(keyOf(share)) : [];
  const units = unitsOn(splits, d);
  const op = units === 1 ? null : pricedBefore(id, d);
  if (!share || !op) return null;
  const [thatDay] = closeOn(id, op.d);
  if (thatDay) return { units, bought: op.price, thatDay, unitsThen: unitsOn(splits, op.d) };
  const older = await closeBeforeArchive(share, op.d);
  if (!older) return older;
  const close: Close = { d: op.d, id, ...tv.inWhole(older.p, share.cur) };
  return { units, bought: op.price, thatDay: close, unitsThen: unitsOn(older.splits, op.d) };
}

/** Those of the missing closes that can be had, in dollars; null when there is none. */
export async function shareCloses(missing: readonly MissingClose[]): Promise<CloseOf | null> {
  const found = missing.flatMap(({ d, id }) => closeOn(id, d));
  const judged = await Promise.all(found.map(async (close) => ({ close, doubt: await doubtOf(close) })));
  const closes = judged.filter(({ doubt }) => doubt !== undefined);
  const dollars = new Map<string, number>();
  for (const code of new Set(closes.map(({ close }) => close.cur))) {
    const own = closes.filter(({ close }) => close.cur === code);
    const rates = await ratesOn(
      code,
      own.flatMap(({ close, doubt }) => (doubt ? [close.d, doubt.thatDay.d] : [close.d])),
    );
    const inDollars = ({ d, p }: Close): number => p / (rates.get(d) ?? 0);
    for (const { close, doubt } of own) {
      if (!rates.get(close.d)) continue;
      const asBought = doubt && isInOwnUnits(doubt.bought, inDollars(doubt.thatDay), doubt.unitsThen);
      dollars.set(`${close.d} ${close.id}`, inDollars(close) * (asBought ? doubt.units : 1));
    }
  }
  return dollars.size > 0 ? (id, day) => dollars.get(`${day} ${id}`) : null;
}

/** The diary and its splits when their closes were last looked through, and when a rate was missing then. */
let looked: { at: string; missedAt?: Ms } = { at: '' };

/**
 * Stored closes from before a split. They may count in other units than the purchases do: the split became known after
 * they were stored, or the purchase was written anew since.
 */
function closesBeforeSplits(): (MissingClose & { p: number })[] {
  const doc = engine.get();
  const split = (doc?.assets ?? []).flatMap((asset) => {
    const last = engine.isTv(asset) ? candles.splits(keyOf(asset)).at(-1) : null;
    return last ? [{ id: asset.id, until: new Date(last[0]).toISOString().slice(0, 10) }] : [];
  });
  const now = `${engine.rev()} ${JSON.stringify(split)}`;
  const again = now !== looked.at || (looked.missedAt && longAgo(looked.missedAt, ASK_AGAIN));
  if (!doc || split.length === 0 || !again) return [];
  looked = { at: now };
  return split.flatMap(({ id, until }) =>
    doc.days.flatMap(({ d, src, assets }) => {
      const p = src === 'auto' && d < until ? assets?.[id]?.p : null;
      return p ? [{ d, id, p }] : [];
    }),
  );
}

/** Those that are off by more than a day's trading can be, with the closes to put in their place. */
export async function closesInOtherUnits(): Promise<{ closes: readonly MissingClose[]; closeOf: CloseOf } | null> {
  const stored = closesBeforeSplits();
  const closeOf = stored.length > 0 ? await shareCloses(stored) : null;
  if (stored.some(({ id, d }) => !closeOf?.(id, d))) looked.missedAt = Date.now();
  const closes = stored.filter(({ d, id, p }) => {
    const change = (closeOf?.(id, d) || p) / p;
    return change > OTHER_UNITS || change < 1 / OTHER_UNITS;
  });
  return closeOf && closes.length > 0 ? { closes, closeOf } : null;
}
