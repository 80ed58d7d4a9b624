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
  const ask = (tf: string, from: number, to: number) => ex.klinesRange(market, tf, from, to);
  const hours = await fetchHoursSplitAtMidnight(ask, start, end).catch(() => []);
  return hours.findLast(({ t }) => t < end)?.c ?? null;
}

/** Returns the exchange rate with which the diary counts an earlier day; null when it can't be found now. */
export async function fetchExchangeRateOnDay(code: string, day: Day): Promise<KnownRate | null> {
  const record = engine.get()?.days.find(({ d }) => d === day);
  return (record && getKnownRate(record, code)) ?? (await fetchPastRates(code, [day])).get(day) ?? null;
}

async function moneyThen(code: string, day: Day): Promise<number | null> {
  const known = await fetchExchangeRateOnDay(code, day).catch(() => null);
  return known && 1 / known.rate;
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
  const money = getHeldFiatCode(asset);
  if (money) {
    if (engine.asset(asset.id) && engine.isPriced(asset.id, day)) return null;
    // Each source has rates of its own, so the source is part of the key.
    const { src, bank, manual } = engine.fiatCfg(money);
    return { name: [money, src, bank, manual, day].join(' '), ask: () => moneyThen(money, day) };
  }
  // The market's closes are in today's units. Before a split the share had another price.
  if (engine.isTv(asset)) return { name: `${asset.tv} ${day}`, ask: () => shareThen(asset, day) };
  const market = isExchangePriced(asset) && !engine.isPriced(asset.id, day) ? engine.mk(asset) : null;
  return market ? { name: `${market} ${day}`, ask: () => lastHour(market, day) } : null;
}

/** An asset, or the id of an asset of the diary. */
type Asked = Asset | string | undefined;

const assetOf = (asked: Asked): Asset | null => (typeof asked === 'object' ? asked : engine.asset(asked));

export function getCachedClose(asked: Asked, day: Day): number | null {
  return closes.get(questionOf(assetOf(asked), day)?.name ?? '') ?? null;
}

/** Whether the price of that very day is known. */
export function isPriceOfDay(id: string | undefined, day: Day): boolean {
  return Boolean(id && (engine.isPriced(id, day) || getCachedClose(id, day)));
}

/**
 * Whether the price of that day can be fetched from a market but hasn't been yet. Any known price is then of another
 * day.
 */
export function isPastPriceMissing(id: string | undefined, day: Day): boolean {
  return questionOf(engine.asset(id), day) !== null && !isPriceOfDay(id, day);
}

function askMarket({ name, ask }: Question): Promise<boolean> {
  const answer = ask().then((close) => {
    running.delete(name);
    if (close) closes.set(name, close);
    else silent.set(name, Date.now());
    return Boolean(close);
  });
  running.set(name, answer);
  return answer;
}

/**
 * Fetches a past price for a form, which calls this at every update. After a failure there is a pause of a minute.
 * Returns whether a price was found.
 */
export async function fetchPastClose(asked: Asked, day: Day): Promise<boolean> {
  const question = questionOf(assetOf(asked), day);
  if (!question) return false;
  const { name } = question;
  const mayAsk = !closes.has(name) && !running.has(name) && isOlderThan(silent.get(name), MINUTE);
  return mayAsk && askMarket(question);
}

/**
 * Fetches a past price that the user has asked for with a button. A running request is awaited, and after a failure
 * there is a new one at once, since the connection may be back.
 */
export async function ensurePastClose(id: string | undefined, day: Day): Promise<void> {
  const question = questionOf(engine.asset(id), day);
  if (!question || closes.has(question.name) || (await running.get(question.name))) return;
  await (running.get(question.name) ?? askMarket(question));
}
