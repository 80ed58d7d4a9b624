/** Official rates: what one US dollar costs at a country's central bank. Nothing is kept here. */
import { addDays, today } from '../foundation/days';
import { T } from '../foundation/i18n';
import { net } from '../foundation/net';
import { QZ } from '../foundation/qz';
import { cbr, type RateDay } from './cbr';
import { dayIn, noRate, perDollar } from './cb-answer';
import { type Bank, BANKS } from './cb-banks';
import { closesUrl, readCloses } from './cb-yahoo';
import { info } from './currency-catalog';

export interface DatedRate {
  /** Units of the currency for one dollar. */
  value: number;
  date: string;
}

export interface OfficialRate extends DatedRate {
  /** Who answered: the currency's provider, or its reserve. */
  src: string;
  /** When it was asked; only the rates of now have it. */
  ts?: number;
}

interface Provider {
  /** A phrase. */
  name: string;
  today(code: string): Promise<DatedRate>;
  onDate?(code: string, day: string): Promise<DatedRate>;
}

const ACCEPT = 'application/json, application/xml, text/xml, text/plain, */*';

async function text(url: string): Promise<string> {
  const answer = await net.request('GET', url, { Accept: ACCEPT }, '', 12_000);
  if (answer.status !== 200) throw Object.assign(new Error(`HTTP ${answer.status}`), { status: answer.status });
  return answer.text ?? '';
}

async function askBank(bank: Bank, code: string, day?: string): Promise<DatedRate> {
  const said = bank.read(await text(bank.url(day)), code);
  if (!said) throw noRate();
  return { value: perDollar(said), date: dayIn(said.date) ?? day ?? today() };
}

function provider(bank: Bank): Provider {
  return {
    name: bank.name,
    today: (code) => askBank(bank, code),
    ...(bank.archive && { onDate: (code: string, day: string) => askBank(bank, code, day) }),
  };
}

async function closes(code: string, from: string, to: string): Promise<RateDay[]> {
  return readCloses(JSON.parse(await text(closesUrl(code, from, to))));
}

/** The newest close of the week up to a day. */
async function lastClose(code: string, day: string, accept: (close: RateDay) => boolean): Promise<DatedRate> {
  const last = (await closes(code, addDays(day, -7), day)).findLast(accept);
  if (!last) throw noRate();
  return { value: last.v, date: last.d };
}

const P: Readonly<Record<string, Provider>> = Object.assign(Object.create(null), {
  cbr: {
    name: 'ЦБ РФ',
    today: () => cbr.today(),
    onDate: async (_code: string, day: string) => ({ value: await cbr.onDate(day), date: day }),
  },
  ...Object.fromEntries(Object.entries(BANKS).map(([id, bank]) => [id, provider(bank)])),
  yahoo: { name: 'Yahoo Finance', today: (code: string) => lastClose(code, today(), () => true) },
} satisfies Record<string, Provider>);

/** The provider of a currency's official rate. */
function of(code: string): string {
  const id = info(code).cb;
  return id && P[id] ? id : 'yahoo';
}

function srcName(id: string): string {
  return P[id] ? T(P[id].name) : id;
}

async function ask(id: string, code: string): Promise<OfficialRate> {
  const provider = P[id];
  if (!provider) throw noRate();
  return { ...(await provider.today(code)), ts: Date.now(), src: id };
}

/** When the reserve fails too, the bank's own error stands. */
async function rateNow(code: string): Promise<OfficialRate> {
  const own = of(code);
  try {
    return await ask(own, code);
  } catch (error) {
    if (own === 'yahoo') throw error;
    return ask('yahoo', code).catch(() => { throw error; });
  }
}

async function rateOn(code: string, day: string): Promise<OfficialRate> {
  const own = of(code);
  const archive = P[own]?.onDate;
  if (archive) return { ...(await archive(code, day)), src: own };
  return { ...(await lastClose(code, day, ({ d }) => d <= day)), src: 'yahoo' };
}

async function history(code: string, from: string, to: string): Promise<RateDay[]> {
  return code === 'RUB' ? cbr.dynamic(from, to) : closes(code, from, to);
}

export const cb = { P, of, name: (code: string) => srcName(of(code)), srcName, today: rateNow, onDate: rateOn, history };

QZ.cb = cb;
