/** The official rate of the ruble from the Bank of Russia, or from a public mirror of its data. */
import { addDays, getToday } from '../../foundation/time/days';
import { DATA_SOURCE_HOSTS } from '../../foundation/network/hosts';
import { T } from '../../foundation/i18n';
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import { getValueAtPath } from '../../foundation/type-guards';
import {
  readXmlAttribute,
  findDateInText,
  formatDayAsDdMmYyyy,
  parseSpaceGroupedNumber,
  withFallback,
} from './parse-bank-answer';

export interface DailyRate {
  /** The day of the rate, as "YYYY-MM-DD". */
  d: string;
  /** Units of the currency for one dollar. */
  v: number;
}

export interface OfficialRubleRate {
  v: number;
  date: string;
  prev: number | null;
  prevDate: string | null;
  hist: DailyRate[] | null;
  src: 'cbr' | 'mirror';
  ts: number;
}

const MIRROR = `https://${DATA_SOURCE_HOSTS.cbrMirror}`;
const DOLLAR = 'R01235';

function createNoRateError(): Error {
  return new Error(T('ЦБ РФ не вернул курс'));
}

function parsePositiveRate(value: unknown): number {
  const rate = parseSpaceGroupedNumber(value);
  if (!(rate > 0 && rate < Infinity)) throw createNoRateError();
  return rate;
}

function requestMirror(path: string): Promise<unknown> {
  return net.json(`${MIRROR}${path}`, 10_000);
}

/** Returns the latest official rate of the ruble. From the afternoon on, this may be tomorrow's. */
async function rateNow(): Promise<{ value: number; date: string; ts: number }> {
  const answer = await requestMirror('/daily_json.js');
  return {
    value: parsePositiveRate(getValueAtPath(answer, 'Valute', 'USD', 'Value')),
    date: findDateInText(getValueAtPath(answer, 'Date')) ?? getToday(),
    ts: Date.now(),
  };
}

async function onDate(day: string): Promise<number> {
  const answer = await requestMirror(`/archive/${day.replaceAll('-', '/')}/daily_json.js`);
  return parsePositiveRate(getValueAtPath(answer, 'Valute', 'USD', 'Value'));
}

function readSeries(xml: string): DailyRate[] {
  const days: DailyRate[] = [];
  for (const [, attributes = '', inside = ''] of xml.matchAll(/<Record(\s[^>]*)>([\s\S]*?)<\/Record>/g)) {
    const d = findDateInText(readXmlAttribute(attributes, 'Date'));
    const nominal = parseSpaceGroupedNumber(/<Nominal>([\d\s]+)</.exec(inside)?.[1]);
    const v = parseSpaceGroupedNumber(/<Value>([\d\s.,]+)</.exec(inside)?.[1]) / (nominal > 0 ? nominal : 1);
    if (d && v > 0) days.push({ d, v });
  }
  return days.toSorted((a, b) => a.d.localeCompare(b.d));
}

/**
 * Returns the daily rates of a period, oldest first. Tomorrow's rate is known from the afternoon on, and is included if
 * the period contains tomorrow.
 */
async function dynamic(from: string, to: string): Promise<DailyRate[]> {
  const url = `https://${DATA_SOURCE_HOSTS.cbr}/scripts/XML_dynamic.asp?date_req1=${formatDayAsDdMmYyyy(from, '/')}&date_req2=${formatDayAsDdMmYyyy(to, '/')}&VAL_NM_RQ=${DOLLAR}`;
  const answer = await net.request('GET', url, { Accept: 'application/xml, text/xml, */*' }, '', 15_000);
  if (answer.status !== 200) throw new Error(T('{a}: {b}', { a: T('ЦБ РФ'), b: `HTTP ${answer.status}` }));
  const days = readSeries(answer.text ?? '');
  if (days.length === 0) throw createNoRateError();
  return days;
}

async function fetchBankQuote(): Promise<OfficialRubleRate> {
  const hist = await dynamic(addDays(getToday(), -40), addDays(getToday(), 1));
  const [last, before] = hist.toReversed();
  if (!last) throw createNoRateError();
  return {
    v: last.v,
    date: last.d,
    prev: before?.v ?? null,
    prevDate: before?.d ?? null,
    hist,
    src: 'cbr',
    ts: Date.now(),
  };
}

async function fetchMirrorQuote(): Promise<OfficialRubleRate> {
  const answer = await requestMirror('/daily_json.js');
  const dollar = getValueAtPath(answer, 'Valute', 'USD');
  const nominal = parseSpaceGroupedNumber(getValueAtPath(dollar, 'Nominal')) || 1;
  const previous = parseSpaceGroupedNumber(getValueAtPath(dollar, 'Previous')) / nominal;
  return {
    v: parsePositiveRate(getValueAtPath(dollar, 'Value')) / nominal,
    date: findDateInText(getValueAtPath(answer, 'Date')) ?? getToday(),
    prev: previous > 0 ? previous : null,
    prevDate: findDateInText(getValueAtPath(answer, 'PreviousDate')),
    hist: null,
    src: 'mirror',
    ts: Date.now(),
  };
}

function quote(): Promise<OfficialRubleRate> {
  return withFallback(fetchBankQuote(), fetchMirrorQuote);
}

export const cbr = { today: rateNow, onDate, dynamic, quote };

QZ.cbr = cbr;
