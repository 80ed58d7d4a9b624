import { catValues } from '../ledger/allocation';
import { amounts, type Book } from '../document/book';
import { type DocIndex, NEVER } from '../document/doc-index';
import { dayReturn, passedThrough } from '../ledger/day-return';
import { startsAnew } from './day-views';
import { flowsSince, ownFlowsSince } from '../ledger/ledger';
import { BITCOIN, isTv } from '../document/assets';
import type { MarketNow } from '../rates/market-now';
import { curSteps, flowOwnOf, worthOfDay } from '../rates/rates';
import { fxNow, rate, rateBuy, ratesNow } from '../rates/now';
import { rateKey } from './seen';
import { worthOn } from './worth';
import type { Day, DayView, Diary, LiveAsset, LiveRecord, LiveView, Ms, Ohlc, PriceTable } from '../types';
import { sum } from '../../foundation/lists';
import { dayStartMs, diffDays } from '../../foundation/time/days';

/** The live price; where there is none what is known last. */
function priceNow(book: Book, prices: PriceTable, id: string, day: Day, market: MarketNow): number {
  const money = book.index.money(id);
  const units = money && rate(book, money, market);
  if (units) return 1 / units;
  return book.index.isCash(id) ? 1 : prices[id]?.p || worthOn(book, id, day);
}

/** What is held now. */
function valueAssets(
  book: Book,
  prices: PriceTable,
  day: Day,
  prev: DayView | null,
  market: MarketNow,
): Record<string, LiveAsset> {
  const assets: Record<string, LiveAsset> = Object.create(null);
  const { units } = book.index;
  const held = book.walk.final.q;
  for (const id in held) {
    const q = held[id];
    const asset = q ? book.index.asset(id) : null;
    if (!q || !asset) continue;
    const entry = prices[id];
    const cash = book.index.isCash(id);
    const p = priceNow(book, prices, id, day, market);
    const before = prev?.a?.[id]?.p;
    assets[id] = {
      q,
      p,
      v: q * p,
      prevP: prev && before != null ? units.priceOn(id, { d: prev.d, p: before }, NEVER) : null,
      live: cash || Boolean(entry?.p && !entry.late),
      ch24: entry ? entry.ch24 : null,
    };
  }
  return assets;
}

/** One category may owe all that another holds: such an asset isn't among those of the view, but has its price. */
function pricesBetween(
  book: Book,
  prices: PriceTable,
  assets: Record<string, LiveAsset>,
  day: Day,
  market: MarketNow,
): Pick<LiveView, 'between'> {
  const between = amounts();
  for (const { a } of Object.values(book.walk.final.alloc)) {
    for (const id in a)
      if (!assets[id] && book.index.asset(id)) between[id] ??= priceNow(book, prices, id, day, market);
  }
  return Object.keys(between).length > 0 ? { between } : {};
}

export function priceInCategory(
  index: DocIndex,
  view: Pick<LiveView, 'between'> & Pick<DayView, 'a'>,
  id: string,
): number {
  return view.a?.[id]?.p || view.between?.[id] || index.lastPrice(id) || (index.isCash(id) ? 1 : 0);
}

/** What the last 24 hours made of today's value: the income of a portfolio without any closed day. */
function firstDayIncome(index: DocIndex, assets: Record<string, LiveAsset>): number {
  let income = 0;
  for (const id in assets) {
    // Always worth a dollar here, whatever its market says.
    if (index.isCash(id)) continue;
    const { v, live, ch24 } = assets[id] ?? {};
    if (live && v && ch24 != null && Number.isFinite(ch24) && ch24 > -1) income += v - v / (1 + ch24);
  }
  return income;
}

/** The midnight before a first day, for who counts in bitcoin: it is money of his own then, and has earned him nothing. */
function firstMidnight({ live: _, ...view }: LiveView, bitcoin: LiveAsset | undefined): DayView | null {
  const { ch24 = null, live } = bitcoin ?? {};
  if (!live || !view.btcPx || ch24 === null || !(ch24 > -1)) return null;
  const usd = view.usd - (view.pnl ?? 0);
  return { ...view, usd, btc: (usd / view.btcPx) * (1 + ch24), rub: null, fxs: null };
}

interface Income {
  pnl: number;
  flow: number;
  base: number;
  gap?: number;
  passed?: number | undefined;
}

function incomeSince(
  book: Book,
  prev: DayView | null,
  day: Day,
  usd: number,
  flow: number,
  assets: Record<string, LiveAsset>,
): Income {
  if (!prev) {
    const pnl = firstDayIncome(book.index, assets);
    return { pnl, flow: 0, base: pnl ? Math.max(0, usd - pnl) : 0 };
  }
  if (startsAnew(book, prev)) return { pnl: 0, flow: 0, base: 0, gap: Math.max(1, diffDays(prev.d, day)) };
  return {
    pnl: usd - prev.usd - flow,
    flow,
    base: prev.usd,
    passed: passedThrough(book, prev.usd, prev.d, null, flow),
  };
}

function todaysOhlc({ live }: Diary, day: Day, open: number, usd: number): Ohlc {
  const { o, h, l } = (live?.d === day && live.ohlc) || { o: open, h: open, l: open };
  return { o, h: Math.max(h, usd), l: Math.min(l, usd), c: usd };
}

/**
 * Today's figures, from the final holdings and the live prices. Runs every few seconds:
 * it never replays operations, and its cost doesn't grow with the history.
 */
export function liveView(book: Book, prices: PriceTable, day: Day, market: MarketNow): LiveView {
  const { doc, index, walk, views } = book;
  const prev = views.at(-1) ?? null;
  const a = valueAssets(book, prices, day, prev, market);
  const between = pricesBetween(book, prices, a, day, market);
  const cats = catValues(walk.final.alloc, (id) => priceInCategory(index, { a, ...between }, id));
  const usd = sum(Object.values(cats));
  // The final holdings count operations dated after today as well (a diary that travelled west), so their money does too.
  const inflow = flowsSince(book, prev?.d ?? null, null);
  const { pnl, flow, base, gap, passed } = incomeSince(book, prev, day, usd, inflow, a);

  const fx = fxNow(book, market);
  const bitcoin = index.bitcoinOf(a);
  const btcPx = bitcoin?.p || prices[BITCOIN]?.p || prev?.btcPx || null;
  const view: LiveView = {
    d: day,
    src: 'live',
    live: true,
    a,
    ...between,
    assetSum: sum(Object.values(a).map(({ v }) => v)),
    cats,
    usd,
    fx,
    fxBuy: rateBuy(book, 'RUB'),
    fxs: ratesNow(book, market),
    btcPx,
    ...worthOfDay(usd, { fx, btcPx }),
    flow,
    inflow,
    pnl,
    ret: dayReturn(pnl, base, flow, passed),
    prevUsd: base || null,
    cur: {},
    ohlc: todaysOhlc(doc, day, base || usd, usd),
    ...(gap && { gap }),
    ...(passed && { passed }),
  };
  // Dollars that went may have been worth the money that came: then there is no flow, and still money of its own.
  if (prev && !gap) Object.assign(view, flowOwnOf(view, ownFlowsSince(book, prev.d, null)));
  curSteps(view, prev ?? firstMidnight(view, bitcoin), book.codes);
  return view;
}

/** A quoted asset that is held and has no price yet: the portfolio's value is a guess. */
function lacksPrice({ index }: Book, view: LiveView, prices: PriceTable): boolean {
  return Object.keys(view.a).some((id) => {
    const asset = prices[id]?.p || index.lastPrice(id) ? null : index.asset(id);
    return asset?.kind === 'market' && Boolean(asset.sym || isTv(asset));
  });
}

/** What was seen on earlier days, as long as they wait for it (`seen.ts`). */
function endedDays({ live }: Diary, today: Day): Required<Pick<LiveRecord, 'ended' | 'heardAt'>> {
  const days = Object.entries({ ...live?.ended, ...(live && { [live.d]: live.prices }) });
  const waiting = days.filter(([day]) => day < today);
  const moments = waiting.flatMap(([day]) => {
    const heardAt = live?.heardAt?.[day];
    return heardAt ? [[day, heardAt] as const] : [];
  });
  return { ended: Object.fromEntries(waiting), heardAt: Object.fromEntries(moments) };
}

/** Keeps today's open, high and low and the last prices in the diary: for a restart, and for closing the day. */
export function trackLive(book: Book, view: LiveView, prices: PriceTable, now: Ms): void {
  const { doc } = book;
  const known = doc.live?.d === view.d ? doc.live : null;
  const seen = amounts(known?.prices);
  const seenAt = amounts(known?.heardAt?.[view.d]);
  const midnight = dayStartMs(view.d);
  for (const id in prices) {
    const { p, ts } = prices[id] ?? {};
    // What was heard before midnight is no price of this day.
    if (!p || (ts ?? midnight) < midnight) continue;
    seen[id] = p;
    seenAt[id] = ts ?? now;
  }
  for (const [code, rate] of Object.entries({ ...view.fxs, RUB: view.fx })) if (rate) seen[rateKey(code)] = rate;
  const { ended, heardAt } = endedDays(doc, view.d);
  doc.live = {
    d: view.d,
    ...(lacksPrice(book, view, prices)
      ? known?.ohlc && { ohlc: known.ohlc }
      : { ohlc: todaysOhlc(doc, view.d, view.ohlc.o, view.usd) }),
    prices: seen,
    ...(Object.keys(ended).length > 0 && { ended }),
    heardAt: { ...heardAt, [view.d]: seenAt },
    ts: now,
    fx: view.fx,
    btcPx: view.btcPx,
    fxs: view.fxs,
  };
}
