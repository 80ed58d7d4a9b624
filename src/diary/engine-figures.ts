/** The second half of the engine's face: staking, rates, the live day, closing days, returns, costs and the import. */
import type { Book } from './document/book';
import { bindFirstArgument } from './opening/bind-first-argument';
import {
  closeDay,
  type CloseExtra,
  doubtCloses,
  doubtOldDays,
  improveCloses,
  missingCloses,
  missingDays,
  type ToldCloses,
} from './days/closing';
import type { KnownClose } from './days/known';
import { avgPrice, avgPriceWith, costBasis, saleResult, setEntryPrice, tradeResult } from './figures/costs';
import {
  curCodes,
  curList,
  fiatCfg,
  fxLive,
  fxSrc,
  isCode,
  isFiat,
  ownCur,
  setFiatCfg,
  setFxLive,
} from './document/currencies';
import { allFiatCodes } from './document/quote-money';
import { applyImport, type ImportResult } from './opening/import';
import { liveView, trackLive } from './days/live';
import { offerSeen } from './days/seen';
import { allExchangerQuotes, archiveQuotes } from './rates/exchanger-history';
import { isTv } from './document/assets';
import { assetEx, exHoldings, mk, primaryEx } from './days/exchange-holdings';
import { marketNow } from './rates/market-now';
import { openBook, openDoc, rebuild, replaceOpenBook } from './opening/open';
import { allViews, lastClosed, rangeViews, view, views } from './days/periods';
import { ratesThen } from './rates/before';
import { type DayRates, inCur, pnlIn, retIn, rateOfDay } from './rates/rates';
import { fxNow, rate, rateBuy, ratesBuyNow, ratesNow } from './rates/now';
import { mwr, stats } from './figures/returns';
import { assetRows, soldRows, sortRows } from './figures/rows';
import { dropStake, putStake, stake, stakedQty, stakeOps, stakes } from './staking/stakes';
import { findEmptyingOperation } from './figures/gone-stake';
import { stakeChanges, stakeEndDay, stakeEnds, stakeJournal } from './staking/journal';
import type { Journal } from './staking/counted';
import { stakePlan } from './staking/plan';
import {
  addMonthsIso,
  STAKE_PAYOUTS,
  STAKE_VKEYS,
  stakeApy,
  stakeAprAt,
  stakeEvery,
  stakeSnap,
} from './staking/schedule';
import { allocation, composition } from './figures/structure';
import { removal, shortfallsWith } from './figures/what-if';
import type { Settings } from './settings';
import type { Asset, Day, DayView, LiveView, Op, PriceTable, Stake, StakePlan } from './types';
import { candles } from './figures/value-candles';
import { closedTooEarly } from './days/rebuild';
import { getsFirstPrice, worthOn } from './days/worth';
import { dayNow } from '../foundation/time/days';

/** The days of each portfolio, since the app began. */
const lookedThrough = new Map<string, Set<Day>>();

const settings = (): Settings => openDoc().settings;
const now = (code: string): number | null => rate(openBook(), code, marketNow());

const staking = {
  STAKE_PAYOUTS,
  STAKE_VKEYS,
  addMonthsIso,
  stakeApy,
  stakeAprAt,
  stakeEvery,
  stakeSnap,
  stakePlan: (one: Stake, until: Day = dayNow()) => stakePlan(one, until),
  stakeEndDay: (one: Stake, plan?: StakePlan | null) => stakeEndDay(one, plan ?? stakePlan(one, dayNow())),
  ...bindFirstArgument(() => openBook().index, {
    stakes,
    stake,
    stakeChanges: ({ doc }: Journal) => stakeChanges(doc),
    stakeOps: (journal: Journal, until: Day = dayNow()) => stakeOps(journal, until),
    stakeEnds: (journal: Journal) => stakeEnds(journal, Date.now()),
    stakeJournal: (journal: Journal) => stakeJournal(journal, Date.now()),
    stakedQty: (journal: Journal, asset: string) => stakedQty(journal, asset, dayNow()),
  }),
  stakeGoneWith: (one: Stake) => findEmptyingOperation(openBook(), one),
  saveStake(one: Stake | Omit<Stake, 'id'>): Stake {
    const stored = putStake(openBook().index, one, Date.now());
    rebuild();
    return stored;
  },
  removeStake(id: string): void {
    dropStake(openDoc(), id);
    rebuild();
  },
};

const rates = {
  isCode,
  isFiat,
  retIn,
  ...bindFirstArgument(settings, {
    curList,
    curCodes,
    ownCur,
    fiatCfg,
    setFiatCfg,
    fxLive,
    setFxLive,
    fxSrc,
    heardSoFar: allExchangerQuotes,
    keepHeard: (of: Settings) => archiveQuotes(of, dayNow()),
  }),
  /** All money that the diary counts in: what it is shown in, and what its assets are quoted in. */
  fiatCodes: (): string[] => allFiatCodes(openDoc()),
  ...bindFirstArgument(openBook, {
    rate: (book: Book, code?: string | null) => rate(book, code, marketNow()),
    fxNow: (book: Book) => fxNow(book, marketNow()),
    fxBuyNow: (book: Book) => rateBuy(book, 'RUB'),
    ratesNow: (book: Book) => ratesNow(book, marketNow()),
    rateBuy,
    ratesBuyNow,
    ratesThen,
  }),
  unitsAt: (of: DayRates | null, code?: string | null, cost?: boolean) => rateOfDay(of, code, cost, now),
  inCur: (of: DayView, amount: number | null | undefined, code?: string | null) => inCur(of, amount, code, now),
  pnlIn: (of: DayView | null, code?: string | null) => pnlIn(of, code, now),
};

const days = {
  isTv,
  mk,
  ...bindFirstArgument(openBook, {
    liveView: (book: Book, prices: PriceTable, day: Day = dayNow()) => liveView(book, prices, day, marketNow()),
    /** Answers whether past days count anew: something that they hold has got its first price. */
    trackLive(book: Book, live: LiveView, prices: PriceTable): boolean {
      const isNew = getsFirstPrice(book, prices);
      trackLive(book, live, prices, Date.now());
      if (isNew) rebuild();
      return isNew;
    },
    lastPrice: ({ index }: Book, id: string) => index.lastPrice(id) || undefined,
    worthOn,
    /** Whether the day itself has a price of it. */
    isPriced: ({ index }: Book, id: string, day: Day) => index.closes(id).some(({ d }) => d === day),
    assetEx: ({ index }: Book, of: Asset | string) => assetEx(typeof of === 'string' ? index.asset(of) : of),
    exHoldings: (book: Book, id: string) => exHoldings(book, id, dayNow()),
    primaryEx: (book: Book, id: string) => primaryEx(book, id, dayNow()),
    missingDays: (book: Book, today: Day = dayNow()) => missingDays(book, today),
    missingCloses,
    closedTooEarly: (book: Book) => closedTooEarly(book),
  }),
  closeDay(day: Day, closes: ToldCloses, extra: CloseExtra = {}): boolean {
    const closed = closeDay(openBook(), day, closes, extra, marketNow(), dayNow());
    if (closed) replaceOpenBook(closed);
    return closed !== null;
  },
  /** Answers whether any closed day knows more now. */
  offerSeen(): boolean {
    const improved = offerSeen(openBook(), dayNow());
    if (improved) rebuild();
    return improved;
  },
  /** Answers how many days know better now. */
  improveCloses(closes: readonly KnownClose[]): number {
    const improved = improveCloses(openBook(), closes);
    if (improved > 0) rebuild();
    return improved;
  },
  doubtCloses(isWrong: (id: string, day: Day) => boolean): void {
    doubtCloses(openDoc(), isWrong);
    openBook().memo.delete('missing closes');
  },
  doubtOldDays(): void {
    const { pfId = '' } = openDoc();
    const days = lookedThrough.get(pfId) ?? new Set();
    lookedThrough.set(pfId, days);
    if (doubtOldDays(openDoc(), days) > 0) openBook().memo.delete('missing closes');
  },
};

const results = {
  sortRows,
  saleResult,
  ...bindFirstArgument(openBook, {
    views,
    view,
    lastClosed,
    allViews,
    rangeViews,
    candles,
    stats,
    mwr,
    allocation,
    composition,
    costBasis,
    tradeResult,
    avgPrice,
    avgPriceWith,
    assetRows,
    soldRows,
    removal: (book: Book, op: Op, byCategory: boolean) => removal(book, op, byCategory, dayNow()),
    shortfallsWith: (book: Book, op: Op, byCategory: boolean) => shortfallsWith(book, op, byCategory, dayNow()),
    setEntryPrice: (book: Book, id: string, avg?: number | null) => setEntryPrice(book, id, avg, Date.now()),
  }),
  applyImport(result: ImportResult): void {
    applyImport(openDoc(), result, Date.now());
    rebuild();
  },
};

/** Every figure of the open diary. */
export const figures = { ...staking, ...rates, ...days, ...results };
