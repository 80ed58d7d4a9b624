/**
 * Fetches an asset's closing price on an earlier day if the diary doesn't know it, for example because the asset wasn't
 * held then, or because a split has changed the asset's units since.
 */
import { fetchUnadjustedClosingPrice } from '../../app/days/stock-closes';
import { fetchPastExchangeRates } from '../../app/rates/past-rates';
import { isPricedByCryptoExchange } from '../../diary/document/price-sources';
import { type KnownRate, getKnownExchangeRate } from '../../diary/days/merge-day-records';
import { getAssetCurrency, getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import type { Asset, Day, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { getEndOfDay, getToday, getStartOfDay } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { ex } from '../../market/ex';
import { fetchHourlyCandlesSplitAtMidnight } from '../../market/portfolio/split-midnight-hours';
import { hasValidDayFormat } from './operation-time';

/**
 * Fetched closing prices in dollars. The key consists of the market or the currency, the day, and the source of the
 * exchange rate with which the price was converted.
 */
const fetchedClosingPrices = new Map<string, number>();
/**
 * Running requests for closing prices, with the same keys as `fetchedClosingPrices`. Each resolves to whether a price
 * was found.
 */
const runningRequests = new Map<string, Promise<boolean>>();
/**
 * When the last request for a closing price failed, with the same keys as `fetchedClosingPrices`. A failed request
 * isn't repeated for a minute, unless the user is waiting for the price.
 */
const failedAt = new Map<string, EpochMilliseconds>();

async function fetchLastHourlyClosingPrice(market: string, day: Day): Promise<number | null> {
  const [start, end] = [getStartOfDay(day), getEndOfDay(day)];
  const fetchPrice = (tf: string, from: number, to: number) => ex.klinesRange(market, tf, from, to);
  const hours = await fetchHourlyCandlesSplitAtMidnight(fetchPrice, start, end).catch(() => []);
  return hours.findLast(({ t }) => t < end)?.c ?? null;
}

/** Returns the exchange rate that the diary uses for an earlier day, or null if no data source has it now. */
export async function fetchExchangeRateOnDay(currencyCode: string, day: Day): Promise<KnownRate | null> {
  const record = engine.get()?.days.find(({ d }) => d === day);
  return (
    (record && getKnownExchangeRate(record, currencyCode)) ??
    (await fetchPastExchangeRates(currencyCode, [day])).get(day) ??
    null
  );
}

async function fetchCurrencyPrice(currencyCode: string, day: Day): Promise<number | null> {
  const rate = await fetchExchangeRateOnDay(currencyCode, day).catch(() => null);
  return rate && 1 / rate.rate;
}

async function fetchStockClosingPrice(stock: Asset, day: Day): Promise<number | null> {
  const { p, cur = 'USD' } = (await fetchUnadjustedClosingPrice(stock, day)) ?? {};
  const dollars = cur === 'USD' ? 1 : p && (await fetchCurrencyPrice(cur, day));
  return p && dollars ? p * dollars : null;
}

interface PriceRequest {
  key: string;
  fetchPrice(): Promise<number | null>;
}

/** Identifies a currency and the source of its exchange rates, because each source has rates of its own. */
function getRateSourceKey(currency: string): string {
  const { src, bank, manual } = engine.fiatCfg(currency);
  return [currency, src, bank, manual].join(' ');
}

function createPriceRequest(asset: Asset | null, day: Day): PriceRequest | null {
  if (!asset || !hasValidDayFormat(day) || day >= getToday()) return null;
  const currency = getNonDollarFiatCurrency(asset);
  if (currency) {
    if (engine.asset(asset.id) && engine.isPriced(asset.id, day)) return null;
    return { key: `${getRateSourceKey(currency)} ${day}`, fetchPrice: () => fetchCurrencyPrice(currency, day) };
  }
  // TradingView adjusts past prices to later splits, but a past operation needs the price of its own day.
  if (engine.isTv(asset)) {
    const key = `${asset.tv} ${getRateSourceKey(getAssetCurrency(asset))} ${day}`;
    return { key, fetchPrice: () => fetchStockClosingPrice(asset, day) };
  }
  const market = isPricedByCryptoExchange(asset) && !engine.isPriced(asset.id, day) ? engine.mk(asset) : null;
  return market ? { key: `${market} ${day}`, fetchPrice: () => fetchLastHourlyClosingPrice(market, day) } : null;
}

/** An asset that the diary may not have yet, or the id of one that it has. */
type AssetOrId = Asset | string | undefined;

const toAsset = (assetOrId: AssetOrId): Asset | null =>
  typeof assetOrId === 'object' ? assetOrId : engine.asset(assetOrId);

export function getCachedClosingPrice(assetOrId: AssetOrId, day: Day): number | null {
  return fetchedClosingPrices.get(createPriceRequest(toAsset(assetOrId), day)?.key ?? '') ?? null;
}

/** Whether the price of exactly this day is known, and not only that of another day. */
export function isAssetPriceOnDayKnown(assetId: string | undefined, day: Day): boolean {
  return Boolean(assetId && (engine.isPriced(assetId, day) || getCachedClosingPrice(assetId, day)));
}

/**
 * Whether the asset's price on `day` isn't known yet but can be fetched. Until it is fetched, the form can only show a
 * price of another day.
 */
export function shouldFetchPriceOnDay(assetId: string | undefined, day: Day): boolean {
  return createPriceRequest(engine.asset(assetId), day) !== null && !isAssetPriceOnDayKnown(assetId, day);
}

function sendPriceRequest({ key, fetchPrice }: PriceRequest): Promise<boolean> {
  const result = fetchPrice().then((close) => {
    runningRequests.delete(key);
    if (close) fetchedClosingPrices.set(key, close);
    else failedAt.set(key, Date.now());
    return Boolean(close);
  });
  runningRequests.set(key, result);
  return result;
}

/**
 * Fetches an asset's closing price on an earlier day into the cache, unless it is there already. A form calls this at
 * every update, so after a failed request there is a pause of a minute. Returns whether a new price has arrived.
 */
export async function prefetchPastClosingPrice(assetOrId: AssetOrId, day: Day): Promise<boolean> {
  const request = createPriceRequest(toAsset(assetOrId), day);
  if (!request) return false;
  const { key } = request;
  const canSend = !fetchedClosingPrices.has(key) && !runningRequests.has(key) && isOlderThan(failedAt.get(key), MINUTE);
  return canSend && sendPriceRequest(request);
}

/**
 * Fetches an asset's closing price on an earlier day into the cache, for a user who has clicked a button and waits for
 * the price. Unlike `prefetchPastClosingPrice`, this waits for a running request, and sends a new one even right after
 * a failure.
 */
export async function fetchPastClosingPriceNow(assetId: string | undefined, day: Day): Promise<void> {
  const request = createPriceRequest(engine.asset(assetId), day);
  if (!request || fetchedClosingPrices.has(request.key) || (await runningRequests.get(request.key))) return;
  await (runningRequests.get(request.key) ?? sendPriceRequest(request));
}
