/**
 * Keeps the current exchange rates of the dollar up to date, for all currencies that the diary uses.
 *
 * `rate-source.ts` selects the source of a currency, and `past-rates.ts` requests the rates of past days from the same
 * one. Exchangers don't report past rates: their last quote of each day is adjusted to midnight (`exchanger-quotes.ts`)
 * and shared by all portfolios and devices. `fx-history.ts` fills in rates that closed days lack.
 */
import { getKnownExchangeRate } from '../../diary/days/merge-day-records';
import { getRateTimestamp, QUOTE_MAX_AGE } from '../../diary/document/currencies';
import { engine } from '../../diary/engine';
import type { BankRate } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { getToday, formatIsoDay } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { native } from '../../foundation/native';
import { emit, on } from '../../foundation/bus';
import { waitAtMost, withTimeout } from '../../foundation/time/waiting';
import { store } from '../../foundation/store';
import { cb } from '../../market/rates/cb';
import { currency } from '../../market/currency';
import { fx } from '../../market/rates/fx';
import { isRateStale } from './pending-rates';
import { recordExchangeRateError, type RateSourceKind } from './fx-errors';
import { archiveExchangerQuotesOfPastDays } from './exchanger-quotes';
import { estimateCurrentExchangerRate } from './past-rates';
import { fetchLatestExchangeRate, MARKET_RATE_SOURCE, getBankOrMarketRateSource } from './rate-source';

/** How long an official rate is used before it is fetched again on the same day. A bank sets one rate a day. */
const OFFICIAL_RATE_MAX_AGE = 180 * MINUTE;
/** How long a rate of the market or of exchangers is used before it is fetched again. These rates change all day. */
const MARKET_RATE_MAX_AGE = 15 * MINUTE;
const TIMEOUT = MINUTE / 20;
const RETRY_INTERVAL = 10 * MINUTE;
/**
 * The minimum time between tries while there is no rate of today. This is slightly less than a minute, so that the loop
 * that runs once a minute tries each time.
 */
const RETRY_INTERVAL_WITHOUT_RATE = 0.8 * MINUTE;
/** The bank for whose cards the Android app can fetch exchangers' rates without a server. */
const HOST_BANK = { id: 42, name: 'Сбербанк', cur: 'RUB' };

const lastTries = new Map<string, number>();
for (const back of ['net:online', 'server:conn'] as const) on(back, () => lastTries.clear());

function startTry(name: string, interval: number, force: boolean): boolean {
  if (!force && !isOlderThan(lastTries.get(name), interval)) return false;
  lastTries.set(name, Date.now());
  return true;
}

function getBankId(rate: BankRate | null): number | null {
  const bank = rate?.bank;
  return (typeof bank === 'object' ? bank?.id : bank) ?? null;
}

async function refreshOfficialRate(code: string, force: boolean): Promise<boolean> {
  const { cb: known } = engine.fxLive(code);
  const isForExchangers = engine.fiatCfg(code).src === 'bestchange';
  // A bank's rate is used for three hours. A rate that came from another source, because the bank didn't answer, is
  // replaced sooner, because past days use the bank's rates.
  const source = getBankOrMarketRateSource(code);
  const isSet = source !== MARKET_RATE_SOURCE && (known?.src ?? source) === source && !isForExchangers;
  const isOld = isOlderThan(known?.ts, isSet ? OFFICIAL_RATE_MAX_AGE : MARKET_RATE_MAX_AGE);
  // A rate from yesterday is replaced even if it is only minutes old.
  const isOfToday = formatIsoDay(new Date(known?.ts ?? 0)) === getToday();
  const retryDelay = known?.value && isOfToday ? RETRY_INTERVAL : RETRY_INTERVAL_WITHOUT_RATE;
  if (!(force || !known?.value || isOld || !isOfToday) || !startTry(`${code}:cb`, retryDelay, force)) return false;
  const estimate = isForExchangers && (await estimateCurrentExchangerRate(code, known));
  engine.setFxLive(code, 'cb', estimate || (await fetchLatestExchangeRate(code, known)));
  // If the last closed day has no exchange rate, it has used the last received one. A rate received today doesn't apply
  // to that day, so the diary is recalculated.
  const last = engine.get()?.days.at(-1);
  if (!isOfToday && last && !getKnownExchangeRate(last, code)) engine.rebuild();
  return true;
}

function storeExchangerRate(code: string, best: BankRate): boolean {
  archiveExchangerQuotesOfPastDays();
  engine.setFxLive(code, 'best', { ...best, day: getToday() });
  emit('fx', { cur: code, best });
  return true;
}

/**
 * Waits for the exchangers' rate (`asked`) and adds the market's exchange rate at the same moment as `market`, if it is
 * known. The difference between the two rates is used to estimate the exchangers' rates of days without a quote.
 */
async function addMarketRate(code: string, asked: Promise<BankRate>): Promise<BankRate> {
  const market = withTimeout(cb.onMarket(code), TIMEOUT).catch(() => null);
  const best = await asked;
  const { value } = (await market) ?? {};
  return { ...best, ...(value && { market: value }) };
}

/**
 * Fetches the exchangers' ruble rates for `HOST_BANK` through the Android app, which needs no server for this. Used
 * when the request to the server has failed.
 */
async function fetchFromHost(): Promise<BankRate> {
  const offers = await fx.bestchange(engine.get()?.settings.fxBestMin || 5000);
  return { ...offers, bank: HOST_BANK, at: Date.now() };
}

async function refreshExchangerRate(code: string, force: boolean): Promise<boolean> {
  const { bank } = engine.fiatCfg(code);
  const known = engine.fxLive(code).best;
  const pending = known?.pending === true;
  const retryDelay = !known || pending ? RETRY_INTERVAL_WITHOUT_RATE : RETRY_INTERVAL;
  const isOld = !known || pending || isOlderThan(known.at ?? known.ts, MARKET_RATE_MAX_AGE);
  if (!bank || !(force || isOld) || !startTry(`${code}:bc`, retryDelay, force)) return false;
  // The user may choose another bank before the response arrives. The response is ignored then.
  const stillChosen = (): boolean => engine.fiatCfg(code).bank === bank;
  try {
    const best = await addMarketRate(code, currency.bestRate(bank));
    if (!stillChosen()) return false;
    const stored = engine.fxLive(code).best;
    if (best.sell || !stored?.sell || getBankId(stored) !== bank) return storeExchangerRate(code, best);
    // The response has no selling rate: the server is still asking the exchangers, or none of them buys dollars. The
    // known rate stays.
    stored.pending = best.pending === true;
    return false;
  } catch (error) {
    if (!stillChosen()) return false;
    if (code !== 'RUB' || bank !== HOST_BANK.id || !native.available) throw error;
    const read = await addMarketRate(code, fetchFromHost());
    return stillChosen() && storeExchangerRate(code, read);
  }
}

const REFRESH_BY_KIND: Readonly<Record<RateSourceKind, (code: string, force: boolean) => Promise<boolean>>> = {
  cb: refreshOfficialRate,
  best: refreshExchangerRate,
};

async function refreshOrRecordError(kind: RateSourceKind, code: string, force: boolean): Promise<boolean> {
  try {
    return await REFRESH_BY_KIND[kind](code, force);
  } catch (error) {
    recordExchangeRateError(code, kind, error);
    return false;
  }
}

/**
 * Updates the rate of a currency from the source that the user has chosen. If exchangers take long or don't respond,
 * their rate is estimated meanwhile. A rate that the user has entered isn't changed.
 */
async function refreshRate(code: string, force: boolean): Promise<boolean> {
  const { src } = engine.fiatCfg(code);
  if (src === 'manual') return false;
  if (src === 'cbr') return refreshOrRecordError('cb', code, force);
  const exchangerRefresh = refreshOrRecordError('best', code, force);
  await waitAtMost(TIMEOUT, exchangerRefresh);
  const { best } = engine.fxLive(code);
  const hasRecentQuote = Boolean(best?.sell) && !isOlderThan(getRateTimestamp(best), QUOTE_MAX_AGE);
  const isOfficialRefreshed = !hasRecentQuote && (await refreshOrRecordError('cb', code, force));
  return (await exchangerRefresh) || isOfficialRefreshed;
}

/** Fetches the exchange rate of a fiat currency if it is missing or outdated. Does nothing for coins. Never fails. */
export async function ensureExchangeRate(currency: string): Promise<void> {
  if (engine.isFiat(currency) && (!engine.rate(currency) || isRateStale(currency))) await refreshRate(currency, true);
}

/**
 * Updates the exchange rates that are outdated, or all of them with `isForced`. Rates that the user has entered stay as
 * they are. Returns true if any rate was fetched, else null. Never fails.
 */
export async function refreshExchangeRates(isForced = false): Promise<true | null> {
  if (!engine.get()) return null;
  const changed = await Promise.all(engine.fiatCodes().map((code) => refreshRate(code, isForced)));
  if (!changed.includes(true)) return null;
  store.save(undefined, true);
  emit('fx:changed');
  return true;
}
