/** The official rate of the ruble from the Bank of Russia, or from a public mirror of its data. */
import { addDays, dayNow } from '../../foundation/time/days';
import { HOSTS } from '../../foundation/network/hosts';
import { T } from '../../foundation/i18n';
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import { valueAtPath } from '../../foundation/type-guards';
import { attribute, findDateInText, dmy, parseNumber, withFallback } from './parse-bank-answer';

export interface DailyRate {
  /** "YYYY-MM-DD" */
  d: string;
  /** Units of the currency for one dollar. */
  v: number;
}

export interface OfficialQuote {
  v: number;
  date: string;
  prev: number | null;
  prevDate: string | null;
  hist: DailyRate[] | null;
  src: 'cbr' | 'mirror';
  ts: number;
}

const MIRROR = `https://${HOSTS.cbrMirror}`;
const DOLLAR = 'R01235';

function noRate(): Error {
  return new Error(T('ЦБ РФ не вернул курс'));
}

function positive(value: unknown): number {
  const rate = parseNumber(value);
  if (!(rate > 0 && rate < Infinity)) throw noRate();
  return rate;
}

function mirror(path: string): Promise<unknown> {
  return net.json(`${MIRROR}${path}`, 10_000);
}

/** Returns the latest rate. In the afternoon this is tomorrow's. */
async function rateNow(): Promise<{ value: number; date: string; ts: number }> {
  const answer = await mirror('/daily_json.js');
  return {
    value: positive(valueAtPath(answer, 'Valute', 'USD', 'Value')),
    date: findDateInText(valueAtPath(answer, 'Date')) ?? dayNow(),
    ts: Date.now(),
  };
}

async function onDate(day: string): Promise<number> {
  const answer = await mirror(`/archive/${day.replaceAll('-', '/')}/daily_json.js`);
  return positive(valueAtPath(answer, 'Valute', 'USD', 'Value'));
}

function readSeries(xml: string): DailyRate[] {
  const days: DailyRate[] = [];
  for (const [, attributes = '', inside = ''] of xml.matchAll(/<Record(\s[^>]*)>([\s\S]*?)<\/Record>/g)) {
    const d = findDateInText(attribute(attributes, 'Date'));
    const nominal = parseNumber(/<Nominal>([\d\s]+)</.exec(inside)?.[1]);
    const v = parseNumber(/<Value>([\d\s.,]+)</.exec(inside)?.[1]) / (nominal > 0 ? nominal : 1);
    if (d && v > 0) days.push({ d, v });
  }
  return days.toSorted((a, b) => a.d.localeCompare(b.d));
}

/** Returns the daily rates of a period, oldest first. In the afternoon the last one is tomorrow's. */
async function dynamic(from: string, to: string): Promise<DailyRate[]> {
  const url = `https://${HOSTS.cbr}/scripts/XML_dynamic.asp?date_req1=${dmy(from, '/')}&date_req2=${dmy(to, '/')}&VAL_NM_RQ=${DOLLAR}`;
  const answer = await net.request('GET', url, { Accept: 'application/xml, text/xml, */*' }, '', 15_000);
  if (answer.status !== 200) throw new Error(T('{a}: {b}', { a: T('ЦБ РФ'), b: `HTTP ${answer.status}` }));
  const days = readSeries(answer.text ?? '');
  if (days.length === 0) throw noRate();
  return days;
}

async function bankQuote(): Promise<OfficialQuote> {
  const hist = await dynamic(addDays(dayNow(), -40), addDays(dayNow(), 1));
  const [last, before] = hist.toReversed();
  if (!last) throw noRate();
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

async function mirrorQuote(): Promise<OfficialQuote> {
  const answer = await mirror('/daily_json.js');
  const dollar = valueAtPath(answer, 'Valute', 'USD');
  const nominal = parseNumber(valueAtPath(dollar, 'Nominal')) || 1;
  const previous = parseNumber(valueAtPath(dollar, 'Previous')) / nominal;
  return {
    v: positive(valueAtPath(dollar, 'Value')) / nominal,
    date: findDateInText(valueAtPath(answer, 'Date')) ?? dayNow(),
    prev: previous > 0 ? previous : null,
    prevDate: findDateInText(valueAtPath(answer, 'PreviousDate')),
    hist: null,
    src: 'mirror',
    ts: Date.now(),
  };
}

function quote(): Promise<OfficialQuote> {
  return withFallback(bankQuote(), mirrorQuote);
}

export const cbr = { today: rateNow, onDate, dynamic, quote };

QZ.cbr = cbr;
