/**
 * Fetches what an asset cost at the end of an earlier day, if the diary doesn't know it: because the asset wasn't held
 * then, or because a split has changed its units since.
 */
import { fetchUnadjustedClose } from '../../app/days/share-closes';
import { fetchPastRates } from '../../app/rates/past-rates';
import { isExchangePriced } from '../../diary/days/exchange-holdings';
import { type KnownRate, getKnownRate } from '../../diary/days/merge-day-records';
import { getHeldFiatCode } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import type { Asset, Day, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { dayEndMs, dayNow, dayStartMs } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { ex } from '../../market/ex';
import { fetchHoursSplitAtMidnight } from '../../market/portfolio/split-midnight-hours';
import { isValidDay } from './moment';

/** By market and day, as the two maps below. */
const closes = new Map<string, number>();
const running = new Map<string, Promise<boolean>>();
/** When a request failed last. */
const silent = new Map<string, EpochMilliseconds>();

async function lastHour(market: string, day: Day): Promise<number | null> {
  const [start, end] = [dayStartMs(day), dayEndMs(day)];
  const fetchPrice = (tf: string, from: number, to: number) => ex.klinesRange(market, tf, from, to);
  const hours = await fetchHoursSplitAtMidnight(fetchPrice, start, end).catch(() => []);
  return hours.findLast(({ t }) => t < end)?.c ?? null;
}

/** Returns the exchange rate with which the diary counts an earlier day; null when it can't be found now. */
export async function fetchExchangeRateOnDay(currencyCode: string, day: Day): Promise<KnownRate | null> {
  const record = engine.get()?.days.find(({ d }) => d === day);
  return (record && getKnownRate(record, currencyCode)) ?? (await fetchPastRates(currencyCode, [day])).get(day) ?? null;
}

async function moneyThen(currencyCode: string, day: Day): Promise<number | null> {
  const rate = await fetchExchangeRateOnDay(currencyCode, day).catch(() => null);
  return rate && 1 / rate.rate;
}

async function shareThen(share: Asset, day: Day): Promise<number | null> {
  const { p, cur = 'USD' } = (await fetchUnadjustedClose(share, day)) ?? {};
  const dollars = cur === 'USD' ? 1 : p && (await moneyThen(cur, day));
  return p && dollars ? p * dollars : null;
}

interface Question {
  name: string;
  ask(): Promise<number | null>;
}

function questionOf(asset: Asset | null, day: Day): Question | null {
  if (!asset || !isValidDay(day) || day >= dayNow()) return null;
  const currency = getHeldFiatCode(asset);
  if (currency) {
    if (engine.asset(asset.id) && engine.isPriced(asset.id, day)) return null;
    // Each source has rates of its own, so the source is part of the key.
    const { src, bank, manual } = engine.fiatCfg(currency);
    return { name: [currency, src, bank, manual, day].join(' '), ask: () => moneyThen(currency, day) };
  }
  // The market's closes are in today's units. Before a split the share had another price.
  if (engine.isTv(asset)) return { name: `${asset.tv} ${day}`, ask: () => shareThen(asset, day) };
  const market = isExchangePriced(asset) && !engine.isPriced(asset.id, day) ? engine.mk(asset) : null;
  return market ? { name: `${market} ${day}`, ask: () => lastHour(market, day) } : null;
}

/** An asset, or the id of an asset of the diary. */
type Asked = Asset | string | undefined;

const assetOf = (assetOrId: Asked): Asset | null =>
  typeof assetOrId === 'object' ? assetOrId : engine.asset(assetOrId);

export function getCachedClose(assetOrId: Asked, day: Day): number | null {
  return closes.get(questionOf(assetOf(assetOrId), day)?.name ?? '') ?? null;
}

/** Whether the price of that very day is known. */
export function isPriceOfDay(assetId: string | undefined, day: Day): boolean {
  return Boolean(assetId && (engine.isPriced(assetId, day) || getCachedClose(assetId, day)));
}

/**
 * Whether the price of that day can be fetched from a market but hasn't been yet. Any known price is then of another
 * day.
 */
export function isPastPriceMissing(assetId: string | undefined, day: Day): boolean {
  return questionOf(engine.asset(assetId), day) !== null && !isPriceOfDay(assetId, day);
}

function askMarket({ name: key, ask: fetchPrice }: Question): Promise<boolean> {
  const result = fetchPrice().then((close) => {
    running.delete(key);
    if (close) closes.set(key, close);
    else silent.set(key, Date.now());
    return Boolean(close);
  });
  running.set(key, result);
  return result;
}

/**
 * Fetches a past price for a form, which calls this at every update. After a failure there is a pause of a minute.
 * Returns whether a price was found.
 */
export async function fetchPastClose(assetOrId: Asked, day: Day): Promise<boolean> {
  const request = questionOf(assetOf(assetOrId), day);
  if (!request) return false;
  const { name: key } = request;
  const canSend = !closes.has(key) && !running.has(key) && isOlderThan(silent.get(key), MINUTE);
  return canSend && askMarket(request);
}

/**
 * Fetches a past price that the user has asked for with a button. A running request is awaited, and after a failure
 * there is a new one at once, since the connection may be back.
 */
export async function ensurePastClose(assetId: string | undefined, day: Day): Promise<void> {
  const request = questionOf(engine.asset(assetId), day);
  if (!request || closes.has(request.name) || (await running.get(request.name))) return;
  await (running.get(request.name) ?? askMarket(request));
}
