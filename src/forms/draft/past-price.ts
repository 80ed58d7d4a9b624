/**
 * What something cost at the end of an earlier day. Where the diary can't tell, since it wasn't held then or counts in other units
 * since, its market is asked.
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

/** By market and day, as the two below. */
const closes = new Map<string, number>();
const running = new Map<string, Promise<boolean>>();
/** When nobody answered. */
const silent = new Map<string, EpochMilliseconds>();

async function lastHour(market: string, day: Day): Promise<number | null> {
  const [start, end] = [dayStartMs(day), dayEndMs(day)];
  const ask = (tf: string, from: number, to: number) => ex.klinesRange(market, tf, from, to);
  const hours = await fetchHoursSplitAtMidnight(ask, start, end).catch(() => []);
  return hours.findLast(({ t }) => t < end)?.c ?? null;
}

/** The rate that an earlier day is counted with, or will be; null when nobody can tell it now. */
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
    // Another source tells another rate.
    const { src, bank, manual } = engine.fiatCfg(money);
    return { name: [money, src, bank, manual, day].join(' '), ask: () => moneyThen(money, day) };
  }
  // Before a split a share cost another price than its closes say today.
  if (engine.isTv(asset)) return { name: `${asset.tv} ${day}`, ask: () => shareThen(asset, day) };
  const market = isExchangePriced(asset) && !engine.isPriced(asset.id, day) ? engine.mk(asset) : null;
  return market ? { name: `${market} ${day}`, ask: () => lastHour(market, day) } : null;
}

/** An asset of the diary by its id, or one that isn't there yet. */
type Asked = Asset | string | undefined;

const assetOf = (asked: Asked): Asset | null => (typeof asked === 'object' ? asked : engine.asset(asked));

export function getCachedClose(asked: Asked, day: Day): number | null {
  return closes.get(questionOf(assetOf(asked), day)?.name ?? '') ?? null;
}

/** Whether the price of that day is known, not only that of another. */
export function isPriceOfDay(id: string | undefined, day: Day): boolean {
  return Boolean(id && (engine.isPriced(id, day) || getCachedClose(id, day)));
}

/** Its market may tell what it cost then, and hasn't: whatever else is known is of another day. */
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

/** For a form, which asks by itself at every drawing: where nobody has answered, not again for a while. True when it was found. */
export async function fetchPastClose(asked: Asked, day: Day): Promise<boolean> {
  const question = questionOf(assetOf(asked), day);
  if (!question) return false;
  const { name } = question;
  const mayAsk = !closes.has(name) && !running.has(name) && isOlderThan(silent.get(name), MINUTE);
  return mayAsk && askMarket(question);
}

/**
 * For whoever has pressed for it, and can't do with another day's price. What a form has asked before may fail with a line that is back
 * by now: then the market is asked anew.
 */
export async function ensurePastClose(id: string | undefined, day: Day): Promise<void> {
  const question = questionOf(engine.asset(id), day);
  if (!question || closes.has(question.name) || (await running.get(question.name))) return;
  await (running.get(question.name) ?? askMarket(question));
}
