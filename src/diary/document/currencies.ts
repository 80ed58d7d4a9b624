/**
 * Reads and changes a diary's currency settings: which currencies are shown, where their exchange rates come from, and
 * the latest rates. Also checks currency codes.
 */
import { MINUTE } from '../../foundation/time/durations';
import type { Settings } from '../settings';
import type { BankRate, FiatConfig, EpochMilliseconds, OfficialRate } from '../types';

const NON_FIAT_CODES = ['USD', 'BTC', 'USDT', 'USDC'];
const FIAT_CODE_FORM = /^[A-Z]{3}$/;
/** The bank for the ruble rates of exchangers until the user chooses another one. */
const RUBLE_BANK = { bank: 42, bankName: 'Сбербанк' };

/**
 * Where the exchange rate of a currency comes from. "cbr" is the currency's central bank; the market rate is used if
 * the app knows no such bank or the bank provides no rate. "bestchange" means exchangers listed on BestChange, and
 * "manual" a rate that the user has entered.
 */
export type RateSource = 'cbr' | 'bestchange' | 'manual';

/**
 * Where the exchange rate of a currency comes from. Exchangers have different rates for each bank through which their
 * customers pay or get paid: `bank` is the id of the bank that the user has chosen. `manual` is the rate that the user
 * has entered.
 */
export interface CurrencyConfig {
  src: RateSource;
  bank: number | null;
  bankName: string | null;
  manual: number | null;
}

export function isValidCurrencyCode(currency: unknown): currency is string {
  return typeof currency === 'string' && (NON_FIAT_CODES.includes(currency) || FIAT_CODE_FORM.test(currency));
}

/**
 * Whether a code counts as a national currency other than the dollar: any three capital letters except "USD" and "BTC".
 */
export function isNonDollarFiat(currency: unknown): currency is string {
  return isValidCurrencyCode(currency) && !NON_FIAT_CODES.includes(currency);
}

/**
 * The currencies through which the user switches by tapping a total amount. If the settings contain none, this is only
 * the dollar.
 */
export function listSelectedCurrencies(settings: Settings): string[] {
  const list = settings.curList;
  return Array.isArray(list) && list.length > 0 ? list : ['USD'];
}

/** Whether the portfolio is shown in bitcoin, or can be switched to it. */
export function canShowAmountsInBitcoin(settings: Settings): boolean {
  return settings.displayCur === 'BTC' || listSelectedCurrencies(settings).includes('BTC');
}

export function listShownFiatCodes(settings: Settings): string[] {
  return [...new Set(['RUB', ...listSelectedCurrencies(settings).filter(isNonDollarFiat)])];
}

/**
 * The currencies in which daily results are computed separately: the ruble, bitcoin and the others that the user has
 * chosen.
 */
export function listCurrenciesWithDailyResults(settings: Settings): string[] {
  return [
    ...new Set([
      'RUB',
      'BTC',
      ...listSelectedCurrencies(settings).filter((currency) => !isUsdUsdtOrUnspecified(currency)),
    ]),
  ];
}

/**
 * Whether a code means dollars. This is also true for a missing code, and for USDT, which counts as exactly one dollar.
 */
export function isUsdUsdtOrUnspecified(currency: string | null | undefined): boolean {
  return !currency || currency === 'USD' || currency === 'USDT';
}

/**
 * Whether daily results are computed separately in a currency. For any other currency, the results in dollars are used.
 */
export function hasDailyResultsInCurrency(settings: Settings, currency: string | null | undefined): currency is string {
  return !isUsdUsdtOrUnspecified(currency) && listCurrenciesWithDailyResults(settings).includes(currency ?? '');
}

function toNumberOrNull(value: unknown): number | null {
  const read = value == null || value === '' ? NaN : Number(value);
  return Number.isFinite(read) ? read : null;
}

/**
 * The manual ruble rate in the settings of every new diary. It counts as the user's own rate only while the rate source
 * is "manual".
 */
const DEFAULT_MANUAL_RATE = 90;

function getManualRubleRate({ fxMode, fxManual }: Settings): number | null {
  const own = toNumberOrNull(fxManual);
  return own === DEFAULT_MANUAL_RATE && fxMode !== 'manual' ? null : own;
}

/**
 * Returns the rate source, the bank and the manual rate of a currency. For the ruble, the source and the manual rate
 * are stored in separate settings, `fxMode` and `fxManual`.
 */
export function getExchangeRateSettings(settings: Settings, currency: string): CurrencyConfig {
  const stored = settings.fiats?.[currency] ?? {};
  if (currency === 'RUB') {
    return {
      src: settings.fxMode || 'cbr',
      bank: stored.bank || RUBLE_BANK.bank,
      bankName: stored.bankName || RUBLE_BANK.bankName,
      manual: getManualRubleRate(settings),
    };
  }
  return {
    src: stored.src || 'cbr',
    bank: stored.bank || null,
    bankName: stored.bankName || null,
    manual: toNumberOrNull(stored.manual),
  };
}

function getBankId(rate: BankRate | null | undefined): number | null {
  const bank = rate?.bank;
  return (typeof bank === 'object' ? bank?.id : bank) ?? null;
}

/**
 * Changes the rate settings of a currency. When another bank is chosen, the stored rate of the previous bank is
 * deleted.
 */
export function changeExchangeRateSettings(settings: Settings, currency: string, changes: FiatConfig): void {
  settings.fiats ??= {};
  const own = Object.assign((settings.fiats[currency] ??= {}), changes);
  if (currency === 'RUB') {
    if (changes.src) settings.fxMode = changes.src;
    const manual = toNumberOrNull(changes.manual);
    if (manual && manual > 0) settings.fxManual = manual;
    if (changes.bank && settings.fxBest && changes.bank !== getBankId(settings.fxBest)) settings.fxBest = null;
    delete own.src;
    delete own.manual;
    return;
  }
  const live = settings.fxLive?.[currency];
  if (changes.bank && live?.best && changes.bank !== getBankId(live.best)) delete live.best;
}

/**
 * The stored current rates of a currency: `cb` is the rate of a central bank or the market, and `best` that of the
 * exchangers.
 */
export function getStoredExchangeRates(
  settings: Settings,
  currency: string,
): { cb: OfficialRate | null; best: BankRate | null } {
  if (currency === 'RUB') return { cb: settings.fxCbr ?? null, best: settings.fxBest ?? null };
  const live = settings.fxLive?.[currency];
  return { cb: live?.cb ?? null, best: live?.best ?? null };
}

export const getRateTimestamp = (rate: BankRate | OfficialRate | null): number =>
  (rate as BankRate | null)?.at ?? rate?.ts ?? 0;

/**
 * The greatest age at which an exchanger quote still counts as current. New quotes are requested more often than this.
 */
export const QUOTE_MAX_AGE = 30 * MINUTE;

/**
 * The latest exchange rate of a currency, in units for one dollar. `buy` is what a user pays an exchanger for a dollar.
 */
export interface LatestRate {
  source: RateSource;
  rate?: number | null | undefined;
  buy?: number | null | undefined;
  at: EpochMilliseconds;
}

/**
 * The latest rate from the source that the user has chosen. If the exchangers' rate is missing or out of date, it is
 * estimated from the rate of the central bank or the market. If there is no estimate either, the rate of the central
 * bank or the market is returned.
 */
export function getLatestExchangeRate(settings: Settings, currency: string): LatestRate {
  const { src, manual } = getExchangeRateSettings(settings, currency);
  if (src === 'manual') return { source: src, rate: manual, at: Date.now() };
  const { cb, best } = getStoredExchangeRates(settings, currency);
  const official: LatestRate = { source: 'cbr', rate: cb?.value, at: getRateTimestamp(cb) };
  if (src === 'cbr') return official;
  // The official rate is requested in case the exchangers are unreachable, and it may arrive just after their quote. A
  // quote that is only slightly older than the official rate is therefore still used.
  if (best?.sell?.rate && getRateTimestamp(best) + QUOTE_MAX_AGE >= official.at)
    return { source: src, rate: best.sell.rate, buy: best.buy?.rate, at: getRateTimestamp(best) };
  return cb?.beside ? { source: src, rate: cb.beside, at: official.at } : official;
}

/**
 * Returns the source of a currency's latest rate. If the user has chosen the exchangers ("bestchange"), but their rate
 * is missing or out of date and can't be estimated, the result is "cbr", which stands for the central bank or the
 * market.
 */
export const getRateSource = (settings: Settings, currency: string): RateSource =>
  getLatestExchangeRate(settings, currency).source;

/**
 * Stores a current rate of a currency: "cb" is the rate of a central bank or the market, and "best" that of the
 * exchangers.
 */
export function storeExchangeRate(
  settings: Settings,
  currency: string,
  kind: 'cb' | 'best',
  rate: OfficialRate | BankRate | null,
): void {
  if (currency === 'RUB') Object.assign(settings, kind === 'cb' ? { fxCbr: rate } : { fxBest: rate });
  else Object.assign(((settings.fxLive ??= {})[currency] ??= {}), { [kind]: rate });
}

/** The ruble and all other currencies for which a current rate was ever received. */
export const listCurrenciesWithRates = ({ fxLive: live = {} }: Settings): string[] => ['RUB', ...Object.keys(live)];

/**
 * Copies the current rates that are newer than those in `to`. Exchanger rates are copied only if both settings use the
 * same bank.
 */
export function copyNewerExchangeRates(from: Settings, to: Settings): void {
  for (const currency of listCurrenciesWithRates(from)) {
    const [here, there] = [getStoredExchangeRates(from, currency), getStoredExchangeRates(to, currency)];
    if (here.cb && getRateTimestamp(here.cb) > getRateTimestamp(there.cb))
      storeExchangeRate(to, currency, 'cb', here.cb);
    const isChosen = getExchangeRateSettings(from, currency).bank === getExchangeRateSettings(to, currency).bank;
    if (here.best && isChosen && getRateTimestamp(here.best) > getRateTimestamp(there.best))
      storeExchangeRate(to, currency, 'best', here.best);
  }
}
