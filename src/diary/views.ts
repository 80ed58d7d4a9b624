import { util } from '../foundation/util';
import { catValues } from './allocation';
import { amounts, type Book } from './book';
import { curCodes } from './currencies';
import { dayReturn } from './day-return';
import { DocIndex } from './doc-index';
import { flowsSince, forwardFrom, stateAt, walkLedger } from './ledger';
import type { MarketNow } from './market-now';
import { backFill, curSteps } from './rates';
import { rate } from './rates-now';
import { tradePrice } from './trade-prices';
import type { Amounts, Day, DayRecord, DayView, Diary, LedgerState, ViewAsset } from './types';

/** A report so long after the one before it continues the history: what changed meanwhile is nobody's income. */
const GAP_DAYS = 45;

export function isReport(day: { src?: string }): boolean {
  return !day.src || day.src === 'excel';
}

/**
 * Own operations that follow a report history without quantities start anew: the ledger knows nothing
 * of what the reports held, so the step between them is neither income nor money brought in.
 */
export function startsAnew({ doc }: Pick<Book, 'doc'>, prev: DayView | null): boolean {
  return !doc.baseline && prev?.src === 'excel';
}

/** What a view has before its return and its currencies are counted. */
type Valued = Omit<DayView, 'ret' | 'prevUsd' | 'cur'>;

function dayRates(day: DayRecord, prev: DayView | null): Pick<DayView, 'fxBuy' | 'ohlc' | 'fxs' | 'fxb'> {
  return {
    fxBuy: day.fxBuy ?? null,
    ohlc: day.ohlc ?? null,
    fxs: day.fxs ? amounts({ ...prev?.fxs, ...day.fxs }) : prev?.fxs ?? null,
    ...(day.fxb && { fxb: day.fxb }),
  };
}

function reportView(day: DayRecord, prev: DayView | null): Valued {
  const usd = Number(day.usd) || 0;
  const change = prev ? usd - prev.usd : 0;
  const away = prev ? util.diffDays(prev.d, day.d) : 0;
  const pnl = day.pnl ?? (prev ? change : null);
  const view: Valued = {
    d: day.d, src: 'excel', ...dayRates(day, prev),
    fx: day.fx ?? null, btcPx: day.btcPx ?? null,
    usd, rub: day.rub ?? null, btc: day.btc ?? null, cats: day.cats ?? null,
    ...(away > GAP_DAYS ? { gap: away, pnl: 0, flow: 0 } : { pnl, flow: prev ? change - (pnl ?? 0) : 0 }),
  };
  if (day.assets) {
    const held = Object.create(null) as Record<string, ViewAsset>;
    view.assetSum = 0;
    for (const [id, asset] of Object.entries(day.assets)) {
      const q = Number(asset.q) || 0;
      const p = id === 'USDT' ? 1 : Number(asset.p) || 0;
      held[id] = { q, p, v: q * p };
      view.assetSum += q * p;
    }
    view.a = held;
  }
  return view;
}

/** The price of an asset held on a closed day: the day's, else the latest before it, else what operations paid. */
function closePrice(book: Book, day: DayRecord, id: string): number {
  const { index } = book;
  if (index.isCash(id)) return 1;
  if (!index.asset(id)) return 0;
  return Number(day.assets?.[id]?.p) || index.dayPrice(id, day.d) || tradePrice(book, id, day.d);
}

function ledgerView(book: Book, day: DayRecord, prev: DayView | null, { q, alloc }: LedgerState): Valued {
  const held = Object.create(null) as Record<string, ViewAsset>;
  let assetSum = 0;
  for (const id in q) {
    const units = q[id];
    if (!units) continue;
    const p = closePrice(book, day, id);
    const v = units * p;
    held[id] = { q: units, p, v };
    assetSum += v;
  }
  const cats: Amounts = catValues(alloc, id => held[id]?.p ?? (book.index.dayPrice(id, day.d) || (id === 'USDT' ? 1 : 0)));
  let usd = 0;
  for (const cat in cats) usd += cats[cat] ?? 0;

  const fx = day.fx || prev?.fx || Number(book.doc.settings.fxManual) || null;
  const btcPx = day.btcPx || held['BTC']?.p || prev?.btcPx || null;
  const view: Valued = {
    d: day.d, src: day.src ?? '', ...dayRates(day, prev),
    fx, btcPx, usd, rub: fx && usd * fx, btc: btcPx && usd / btcPx, cats, a: held, assetSum, pnl: 0, flow: 0,
  };
  if (prev && startsAnew(book, prev)) return { ...view, gap: util.diffDays(prev.d, day.d) };
  view.flow = flowsSince(book, prev?.d ?? null, day.d);
  if (prev) view.pnl = usd - prev.usd - view.flow;
  return view;
}

function finish(book: Book, valued: Valued, prev: DayView | null): void {
  const { usd, pnl, flow } = valued;
  const before = prev ? prev.usd : usd - (pnl ?? 0);
  const view: DayView = Object.assign(valued, {
    ret: valued.gap ? 0 : dayReturn(pnl ?? 0, before, flow),
    prevUsd: prev?.usd ?? null,
    cur: {},
  });
  curSteps(view, prev, book.codes);
  book.views.push(view);
  book.viewByDate.set(view.d, view);
}

/** Without reports, days before the first operation have nothing to show (a purchase dated wrongly may have left them). */
function firstDay({ doc, walk }: Book): Day {
  return doc.baseline || doc.days.some(isReport) ? '' : walk.steps[0]?.d ?? '~';
}

/** Derives everything from a diary. Sorts its days; changes nothing else. */
export function rebuildBook(doc: Diary, market: MarketNow, today: Day = util.today()): Book {
  doc.days.sort((a, b) => (a.d < b.d ? -1 : a.d > b.d ? 1 : 0));
  const index = new DocIndex(doc);
  const book: Book = {
    doc, index, walk: walkLedger(index, today),
    views: [], viewByDate: new Map(), codes: curCodes(doc.settings), stakeDay: today, memo: new Map(),
  };
  const first = firstDay(book);
  const stateOn = forwardFrom(book.walk);
  let prev: DayView | null = null;
  for (const day of doc.days) {
    if (day.d < first) continue;
    finish(book, isReport(day) ? reportView(day, prev) : ledgerView(book, day, prev, stateOn(day.d)), prev);
    prev = book.views.at(-1) ?? null;
  }
  backFill(book.views, book.codes, code => rate(book, code, market));
  return book;
}

/** Whether a day closed after all others leaves every figure before it as it is. */
function standsAlone({ doc, walk, views, codes, stakeDay }: Book, day: DayRecord, today: Day): boolean {
  const prev = views.at(-1);
  return prev !== undefined && !prev.fxGuess && (doc.days.at(-1)?.d ?? '') < day.d && walk.pricedTo < day.d
    && stakeDay === today && String(codes) === String(curCodes(doc.settings));
}

/** Adds a closed day to a diary. The answer is what a rebuild would give, mostly without making one. */
export function appendDay(book: Book, day: DayRecord, market: MarketNow, today: Day = util.today()): Book {
  const alone = standsAlone(book, day, today);
  book.doc.days.push(day);
  if (!alone) return rebuildBook(book.doc, market, today);
  book.index.addDay(day);
  const prev = book.views.at(-1) ?? null;
  finish(book, ledgerView(book, day, prev, stateAt(book.walk, day.d)), prev);
  book.memo = new Map();
  return book;
}
