/**
 * Calculates the portfolio's figures for today from the current holdings and live prices, and stores these prices in
 * the diary.
 */
import { getCategoryValues } from '../ledger/allocation';
import { createAmounts, type ComputedDiary } from '../document/computed-diary';
import { type DiaryIndex, AFTER_ALL_DAYS } from '../document/diary-index';
import { calculateDayReturn, getPortfolioPeakCapitalIfMostWithdrawn } from '../ledger/day-return';
import { isImportedDayWithUnknownHoldings } from './day-views';
import { getNetInflowBetween, listInflowsWithOwnExchangeRates } from '../ledger/ledger';
import { BITCOIN_PRICE_KEY, isPricedByTradingView } from '../document/assets';
import type { BitcoinAndUsdcPrices } from '../rates/market-snapshot';
import {
  setDayResultsByCurrency,
  calculateInflowDifferencesByCurrency,
  getTotalInRublesAndBitcoin,
} from '../rates/day-in-currency';
import {
  getCurrentDollarRateInRubles,
  getCurrentExchangeRate,
  getBuyRate,
  getRatesExceptRubleAndBitcoin,
} from '../rates/current-rates';
import { getLiveRateKey } from './apply-live-prices';
import { getPriceInDollarsOnDay } from './price-on-day';
import type {
  Day,
  DayView,
  Diary,
  LiveHolding,
  LiveRecord,
  LiveView,
  EpochMilliseconds,
  Ohlc,
  PriceTable,
} from '../types';
import { sum } from '../../foundation/lists';
import { getStartOfDay, countDaysBetween } from '../../foundation/time/days';

/** The current dollar price of an asset, or the last known price when there is no live one. */
function getCurrentPrice(
  computed: ComputedDiary,
  prices: PriceTable,
  id: string,
  day: Day,
  market: BitcoinAndUsdcPrices,
): number {
  const getRate = (currency: string): number | null => getCurrentExchangeRate(computed, currency, market);
  const heldCurrency = computed.index.getNonDollarFiatCurrency(id);
  const units = heldCurrency && getRate(heldCurrency);
  if (units) return 1 / units;
  return computed.index.isCash(id) ? 1 : prices[id]?.p || getPriceInDollarsOnDay(computed, id, day, getRate);
}

function valueAssets(
  computed: ComputedDiary,
  prices: PriceTable,
  day: Day,
  prev: DayView | null,
  market: BitcoinAndUsdcPrices,
): Record<string, LiveHolding> {
  const assets: Record<string, LiveHolding> = Object.create(null);
  const { splits: units } = computed.index;
  const held = computed.ledger.finalState.q;
  for (const id in held) {
    const q = held[id];
    const asset = q ? computed.index.findAsset(id) : null;
    if (!q || !asset) continue;
    const entry = prices[id];
    const cash = computed.index.isCash(id);
    const p = getCurrentPrice(computed, prices, id, day, market);
    const before = prev?.a?.[id]?.p;
    assets[id] = {
      q,
      p,
      v: q * p,
      prevP: prev && before != null ? units.adjustPrice(id, { d: prev.d, p: before }, AFTER_ALL_DAYS) : null,
      live: cash || Boolean(entry?.p && !entry.late),
      ch24: entry ? entry.ch24 : null,
    };
  }
  return assets;
}

/**
 * Returns the prices of assets that categories hold or owe although the portfolio as a whole holds none. This happens
 * when one category owes as many units as another one holds. The values of both categories still need the price.
 */
function listOffsetPrices(
  computed: ComputedDiary,
  prices: PriceTable,
  assets: Record<string, LiveHolding>,
  day: Day,
  market: BitcoinAndUsdcPrices,
): Pick<LiveView, 'between'> {
  const between = createAmounts();
  for (const { a } of Object.values(computed.ledger.finalState.alloc)) {
    for (const id in a)
      if (!assets[id] && computed.index.findAsset(id))
        between[id] ??= getCurrentPrice(computed, prices, id, day, market);
  }
  return Object.keys(between).length > 0 ? { between } : {};
}

/**
 * Returns the dollar price of an asset from a view, or its last closing price if the view has none. A view lacks the
 * price if the portfolio as a whole didn't hold the asset, for example because one category owed as many units as
 * another held. Returns 0 if no price is known.
 */
export function getViewOrLastClosingPrice(
  index: DiaryIndex,
  view: Pick<LiveView, 'between'> & Pick<DayView, 'a'>,
  assetId: string,
): number {
  return (
    view.a?.[assetId]?.p || view.between?.[assetId] || index.getLastPrice(assetId) || (index.isCash(assetId) ? 1 : 0)
  );
}

/**
 * Returns how much the price changes since midnight have changed the value of the current holdings. A portfolio
 * without any closed day shows this amount as its income.
 */
function calculatePnlSinceMidnight(index: DiaryIndex, assets: Record<string, LiveHolding>): number {
  let income = 0;
  for (const id in assets) {
    // Cash always counts as exactly one dollar, whatever its market price.
    if (index.isCash(id)) continue;
    const { v, live, ch24 } = assets[id] ?? {};
    if (live && v && ch24 != null && Number.isFinite(ch24) && ch24 > -1) income += v - v / (1 + ch24);
  }
  return income;
}

/**
 * Estimates the figures at midnight, for a portfolio without any closed day. The total in bitcoin is calculated with
 * bitcoin's price at midnight, because a rise of bitcoin would otherwise count as income in bitcoin. Returns null if
 * the portfolio holds no bitcoin or that price is unknown.
 */
function estimatePreviousDay({ live: _, ...view }: LiveView, bitcoin: LiveHolding | undefined): DayView | null {
  const { ch24 = null, live } = bitcoin ?? {};
  if (!live || !view.btcPx || ch24 === null || !(ch24 > -1)) return null;
  const usd = view.usd - (view.pnl ?? 0);
  return { ...view, usd, btc: (usd / view.btcPx) * (1 + ch24), rub: null, fxs: null };
}

interface PnlSinceClose {
  pnl: number;
  flow: number;
  base: number;
  gap?: number;
  passed?: number | undefined;
}

function calculatePnlSinceClose(
  computed: ComputedDiary,
  prev: DayView | null,
  day: Day,
  usd: number,
  flow: number,
  assets: Record<string, LiveHolding>,
): PnlSinceClose {
  if (!prev) {
    const pnl = calculatePnlSinceMidnight(computed.index, assets);
    return { pnl, flow: 0, base: pnl ? Math.max(0, usd - pnl) : 0 };
  }
  if (isImportedDayWithUnknownHoldings(computed, prev))
    return { pnl: 0, flow: 0, base: 0, gap: Math.max(1, countDaysBetween(prev.d, day)) };
  return {
    pnl: usd - prev.usd - flow,
    flow,
    base: prev.usd,
    passed: getPortfolioPeakCapitalIfMostWithdrawn(computed, prev.usd, prev.d, null, flow),
  };
}

function extendTodayOhlc({ live }: Diary, day: Day, open: number, usd: number): Ohlc {
  const { o, h, l } = (live?.d === day && live.ohlc) || { o: open, h: open, l: open };
  return { o, h: Math.max(h, usd), l: Math.min(l, usd), c: usd };
}

/**
 * Today's figures, from the current holdings and live prices. This runs every few seconds, so it never replays
 * operations and takes no longer for a long history.
 */
export function createLiveView(
  computed: ComputedDiary,
  prices: PriceTable,
  day: Day,
  market: BitcoinAndUsdcPrices,
): LiveView {
  const { doc, index, ledger, views } = computed;
  const prev = views.at(-1) ?? null;
  const a = valueAssets(computed, prices, day, prev, market);
  const between = listOffsetPrices(computed, prices, a, day, market);
  const cats = getCategoryValues(ledger.finalState.alloc, (id) =>
    getViewOrLastClosingPrice(index, { a, ...between }, id),
  );
  const usd = sum(Object.values(cats));
  // The current holdings include operations dated after today, which exist after the device has travelled west. Their
  // flows are therefore included too.
  const inflow = getNetInflowBetween(computed, prev?.d ?? null, null);
  const { pnl, flow, base, gap, passed } = calculatePnlSinceClose(computed, prev, day, usd, inflow, a);

  const fx = getCurrentDollarRateInRubles(computed, market);
  const bitcoin = index.getBitcoinEntry(a);
  const btcPx = bitcoin?.p || prices[BITCOIN_PRICE_KEY]?.p || prev?.btcPx || null;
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
    fxBuy: getBuyRate(computed, 'RUB'),
    fxs: getRatesExceptRubleAndBitcoin(computed, market),
    btcPx,
    ...getTotalInRublesAndBitcoin(usd, { fx, btcPx }),
    flow,
    inflow,
    pnl,
    ret: calculateDayReturn(pnl, base, flow, passed),
    prevUsd: base || null,
    cur: {},
    ohlc: extendTodayOhlc(doc, day, base || usd, usd),
    ...(gap && { gap }),
    ...(passed && { passed }),
  };
  // A deposit and a withdrawal may cancel out in dollars but not in their own currencies, so this also runs when the
  // flow is zero.
  if (prev && !gap)
    Object.assign(
      view,
      calculateInflowDifferencesByCurrency(view, listInflowsWithOwnExchangeRates(computed, prev.d, null)),
    );
  setDayResultsByCurrency(view, prev ?? estimatePreviousDay(view, bitcoin), computed.currencyCodes);
  return view;
}

/**
 * Whether the price of a held asset is still unknown, although a data source quotes the asset. The portfolio's value is
 * incomplete then.
 */
function hasUnpricedAsset({ index }: ComputedDiary, view: LiveView, prices: PriceTable): boolean {
  return Object.keys(view.a).some((id) => {
    const asset = prices[id]?.p || index.getLastPrice(id) ? null : index.findAsset(id);
    return asset?.kind === 'market' && Boolean(asset.sym || isPricedByTradingView(asset));
  });
}

/** The live prices of earlier days that haven't been applied to closed days yet (`apply-live-prices.ts`). */
function listPricesOfUnclosedDays({ live }: Diary, today: Day): Required<Pick<LiveRecord, 'ended' | 'heardAt'>> {
  const days = Object.entries({ ...live?.ended, ...(live && { [live.d]: live.prices }) });
  const waiting = days.filter(([day]) => day < today);
  const moments = waiting.flatMap(([day]) => {
    const heardAt = live?.heardAt?.[day];
    return heardAt ? [[day, heardAt] as const] : [];
  });
  return { ended: Object.fromEntries(waiting), heardAt: Object.fromEntries(moments) };
}

/**
 * Stores the latest prices in the diary, and today's open, high and low of the portfolio's value, so that they survive
 * a restart. The prices are also used when the day is closed.
 */
export function storeLatestPricesInDiary(
  computed: ComputedDiary,
  view: LiveView,
  prices: PriceTable,
  now: EpochMilliseconds,
): void {
  const { doc } = computed;
  const knownRecord = doc.live?.d === view.d ? doc.live : null;
  const livePrices = createAmounts(knownRecord?.prices);
  const priceTimes = createAmounts(knownRecord?.heardAt?.[view.d]);
  const midnight = getStartOfDay(view.d);
  for (const id in prices) {
    const { p, ts } = prices[id] ?? {};
    // A price received before midnight doesn't belong to this day.
    if (!p || (ts ?? midnight) < midnight) continue;
    livePrices[id] = p;
    priceTimes[id] = ts ?? now;
  }
  for (const [currency, rate] of Object.entries({ ...view.fxs, RUB: view.fx }))
    if (rate) livePrices[getLiveRateKey(currency)] = rate;
  const { ended, heardAt } = listPricesOfUnclosedDays(doc, view.d);
  doc.live = {
    d: view.d,
    ...(hasUnpricedAsset(computed, view, prices)
      ? knownRecord?.ohlc && { ohlc: knownRecord.ohlc }
      : { ohlc: extendTodayOhlc(doc, view.d, view.ohlc.o, view.usd) }),
    prices: livePrices,
    ...(Object.keys(ended).length > 0 && { ended }),
    heardAt: { ...heardAt, [view.d]: priceTimes },
    ts: now,
    fx: view.fx,
    btcPx: view.btcPx,
    fxs: view.fxs,
  };
}
