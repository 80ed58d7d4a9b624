/**
 * Official exchange rates: the price of one US dollar in another currency, as a central bank sets it. The market rate
 * from Yahoo Finance is used if no central bank is known, if the bank doesn't provide past rates, or if the request for
 * the current rate fails. Nothing is cached here.
 */
import { addDays, getToday } from '../../foundation/time/days';
import { T } from '../../foundation/i18n';
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import { cbr, type DailyRate } from './cbr';
import {
  findDateInText,
  createMissingRateError,
  withFallback,
  calculateUnitsPerDollar,
  MAX_BANK_HOLIDAY_DAYS,
} from './parse-bank-answer';
import { type CentralBank, CENTRAL_BANKS } from './central-banks';
import { buildYahooExchangeRatesUrl, parseYahooExchangeRates } from './yahoo-exchange-rates';
import { getCurrencyInfo } from './catalog';

export interface DatedRate {
  /** Units of the currency for one dollar. */
  value: number;
  date: string;
}

export interface OfficialRate extends DatedRate {
  /** The id of the provider of this rate: a central bank, or "yahoo" for the market rate. */
  src: string;
  /** When the rate was received, in milliseconds. Missing in rates of past days. */
  ts?: number;
}

interface Provider {
  /** The provider's name, a phrase that `T` translates. */
  name: string;
  /** Returns the latest rate, which may be dated today, tomorrow or an earlier day. */
  today(code: string): Promise<DatedRate>;
  onDate?(code: string, day: string): Promise<DatedRate>;
  /** Whether the rates are dated one day after they were set. */
  ahead?: true;
}

const ACCEPT = 'application/json, application/xml, text/xml, text/plain, */*';
const TIMEOUT_MS = 12_000;

function requestSoap(url: string, { space, operation }: NonNullable<CentralBank['soap']>) {
  const headers = { Accept: ACCEPT, 'Content-Type': 'text/xml; charset=utf-8', SOAPAction: `"${space}${operation}"` };
  const envelope =
    '<?xml version="1.0" encoding="utf-8"?><soap:Envelope xmlns:soap="http://schemas.xmlsoap.org/soap/envelope/">' +
    `<soap:Body><${operation} xmlns="${space}"/></soap:Body></soap:Envelope>`;
  return net.request('POST', url, headers, envelope, TIMEOUT_MS);
}

async function fetchText(url: string, soap?: CentralBank['soap']): Promise<string> {
  const answer = await (soap ? requestSoap(url, soap) : net.request('GET', url, { Accept: ACCEPT }, '', TIMEOUT_MS));
  if (answer.status !== 200) throw Object.assign(new Error(`HTTP ${answer.status}`), { status: answer.status });
  return answer.text ?? '';
}

async function fetchBankRate(bank: CentralBank, url: string, code: string, day = getToday()): Promise<DatedRate> {
  const said = bank.read(await fetchText(url, bank.soap), code);
  if (!said) throw createMissingRateError();
  return { value: calculateUnitsPerDollar(said), date: findDateInText(said.date) ?? day };
}

/**
 * Creates the function that requests the rate of a past day. If the bank set no rate on that day, the bank's previous
 * rate is valid.
 */
function createPastRateRequest(bank: CentralBank): Provider['onDate'] {
  return (code, day) => {
    const own = fetchBankRate(bank, bank.url(day), code, day);
    const { span } = bank;
    return span
      ? withFallback(own, () => fetchBankRate(bank, span(addDays(day, -MAX_BANK_HOLIDAY_DAYS), day), code, day))
      : own;
  };
}

/**
 * Requests the latest rate. Banks with `ahead` publish tomorrow's rate in the afternoon, so the rate for tomorrow is
 * requested first. Before the afternoon, some of these banks respond with today's rate. Others return none, and today's
 * rate is then requested.
 */
function fetchLatestBankRate(bank: CentralBank, code: string): Promise<DatedRate> {
  const today = (): Promise<DatedRate> => fetchBankRate(bank, bank.url(), code);
  return bank.ahead ? withFallback(fetchBankRate(bank, bank.url(addDays(getToday(), 1)), code), today) : today();
}

function createProvider(bank: CentralBank): Provider {
  return {
    name: bank.name,
    today: (code) => fetchLatestBankRate(bank, code),
    ...(bank.archive && { onDate: createPastRateRequest(bank) }),
    ...(bank.ahead && { ahead: true }),
  };
}

const rubleProvider: Provider = {
  name: 'ЦБ РФ',
  ahead: true,
  today: () => cbr.today(),
  onDate: (_code, day) =>
    withFallback(
      cbr.onDate(day).then((value) => ({ value, date: day })),
      async () => findLastRateUpTo(await cbr.dynamic(addDays(day, -MAX_BANK_HOLIDAY_DAYS), day), day),
    ),
};

async function closes(code: string, from: string, to: string): Promise<DailyRate[]> {
  return parseYahooExchangeRates(JSON.parse(await fetchText(buildYahooExchangeRatesUrl(code, from, to))));
}

function findLastRateUpTo(days: readonly DailyRate[], day: string): DatedRate {
  const last = days.findLast(({ d }) => d <= day);
  if (!last) throw createMissingRateError();
  return { value: last.v, date: last.d };
}

/**
 * Returns the latest market rate. Its date is that of the market, so it can be tomorrow if the next day has already
 * begun there.
 */
async function fetchLastClose(code: string): Promise<DatedRate> {
  return findLastRateUpTo(await closes(code, addDays(getToday(), -7), getToday()), addDays(getToday(), 1));
}

const P: Readonly<Record<string, Provider>> = Object.assign(Object.create(null), {
  cbr: rubleProvider,
  ...Object.fromEntries(Object.entries(CENTRAL_BANKS).map(([id, bank]) => [id, createProvider(bank)])),
  yahoo: { name: 'Yahoo Finance', today: (code: string) => fetchLastClose(code) },
} satisfies Record<string, Provider>);

/**
 * Returns the id of the provider of a currency's exchange rate: a central bank, or "yahoo" for the market rate if no
 * central bank is known.
 */
function of(code: string): string {
  const id = getCurrencyInfo(code).cb;
  return id && P[id] ? id : 'yahoo';
}

function srcName(id: string): string {
  return P[id] ? T(P[id].name) : id;
}

async function fetchCurrentRate(id: string, code: string): Promise<OfficialRate> {
  const provider = P[id];
  if (!provider) throw createMissingRateError();
  return { ...(await provider.today(code)), ts: Date.now(), src: id };
}

/** Returns the current market rate of a currency, even if the currency has an official rate. */
const onMarket = (code: string): Promise<OfficialRate> => fetchCurrentRate('yahoo', code);

async function rateNow(code: string): Promise<OfficialRate> {
  const own = of(code);
  return own === 'yahoo'
    ? fetchCurrentRate(own, code)
    : withFallback(fetchCurrentRate(own, code), () => onMarket(code));
}

async function rateOn(code: string, day: string): Promise<OfficialRate> {
  const own = of(code);
  const past = P[own]?.onDate;
  if (past) return { ...(await past(code, day)), src: own };
  return { ...findLastRateUpTo(await closes(code, addDays(day, -7), day), day), src: 'yahoo' };
}

async function history(code: string, from: string, to: string): Promise<DailyRate[]> {
  return code === 'RUB' ? cbr.dynamic(from, to) : closes(code, from, to);
}

export const cb = {
  P,
  of,
  name: (code: string) => srcName(of(code)),
  srcName,
  today: rateNow,
  onDate: rateOn,
  history,
  onMarket,
  /** Returns a currency's daily closing rates from Yahoo Finance. */
  closes,
};

QZ.cb = cb;
