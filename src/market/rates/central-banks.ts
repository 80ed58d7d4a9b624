/**
 * The central banks except the Bank of Russia (see `cbr.ts`): the addresses of their rates, and how their responses are
 * read.
 */
import { getToday } from '../../foundation/time/days';
import { DATA_SOURCE_HOSTS } from '../../foundation/network/hosts';
import { getValueAtPath, arrayOrEmpty } from '../../foundation/type-guards';
import {
  readXmlAttribute,
  formatDayAsDdMmYyyy,
  parseXmlElements,
  parseSpaceGroupedNumber,
  type RawRate,
  readXmlText,
} from './parse-bank-answer';

export interface CentralBank {
  /** The bank's name, a phrase that `T` translates. */
  name: string;
  /** Whether the bank also provides the rates of past days. */
  archive?: true;
  /**
   * Whether rates are dated one day after they were set. A rate that is set on Friday is dated Saturday and is valid
   * until Monday.
   */
  ahead?: true;
  /**
   * Returns the address of a day's rate. Without `day`, returns the address of today's rate or of the bank's newest
   * one.
   */
  url(day?: string): string;
  /** The operation to call, for a bank with a SOAP interface. */
  soap?: { space: string; operation: string };
  /**
   * Returns the URL that lists the rates of a period, oldest first. Needed if the bank returns no rate for weekends and
   * holidays: the bank's previous rate is then taken from this list.
   */
  span?(from: string, to: string): string;
  /** Reads the rate of the dollar in the currency `code`; null when the response has none. */
  read(answer: string, code: string): RawRate | null;
}

function parseRows(answer: string): unknown[] {
  return arrayOrEmpty(JSON.parse(answer));
}

/** Reads an XML format that several banks share, with a `Valute` element for each currency. */
function readValCurs(xml: string): RawRate | null {
  const dollar = parseXmlElements(xml, 'Valute').find(
    ({ attributes, inside }) => (readXmlText(inside, 'CharCode') ?? readXmlAttribute(attributes, 'Code')) === 'USD',
  );
  const date = readXmlAttribute(/<ValCurs[^>]*>/i.exec(xml)?.[0] ?? '', 'Date');
  return dollar
    ? { value: readXmlText(dollar.inside, 'Value'), nominal: readXmlText(dollar.inside, 'Nominal'), date }
    : null;
}

/**
 * Reads a list that says how much of each currency one euro costs. To get the price of a dollar, the currency's rate is
 * divided by the dollar's.
 */
function readEuroRates(xml: string, code: string): RawRate | null {
  const rates = new Map<string, number>([['EUR', 1]]);
  for (const [cube] of xml.matchAll(/<Cube\s[^>]*>/g)) {
    const currency = readXmlAttribute(cube, 'currency');
    if (currency) rates.set(currency, parseSpaceGroupedNumber(readXmlAttribute(cube, 'rate')));
  }
  const dollar = rates.get('USD') ?? 0;
  const own = rates.get(code);
  if (!(dollar > 0) || own === undefined) return null;
  return { value: own / dollar, date: readXmlAttribute(xml, 'time') };
}

const POLISH_DOLLAR = `https://${DATA_SOURCE_HOSTS.nbp}/api/exchangerates/rates/a/usd/`;
const CZECH_FIXING =
  '/en/financial-markets/foreign-exchange-market/central-bank-exchange-rate-fixing/central-bank-exchange-rate-fixing/daily.txt';
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/**
 * Reads a table that begins with a line such as "05 Jan 2024 #4". Each further line is a currency:
 * country|currency|amount|code|rate.
 */
function readCzechTable(text: string): RawRate | null {
  const [head = '', ...lines] = text.split('\n');
  const [, day, month = '', year] = /^(\d{2}) (\w{3}) (\d{4})/.exec(head) ?? [];
  const number = MONTHS.indexOf(month) + 1;
  const date = number > 0 ? `${year}-${String(number).padStart(2, '0')}-${day}` : null;
  const dollar = lines.map((line) => line.split('|')).find((fields) => fields[3] === 'USD');
  return dollar ? { value: dollar[4], nominal: dollar[2], date } : null;
}

export const CENTRAL_BANKS: Readonly<Record<string, CentralBank>> = {
  nbrb: {
    name: 'Нацбанк Беларуси',
    archive: true,
    ahead: true,
    url: (day = getToday()) => `https://${DATA_SOURCE_HOSTS.nbrb}/exrates/rates/USD?parammode=2&ondate=${day}`,
    read(answer) {
      const rate: unknown = JSON.parse(answer);
      return {
        value: getValueAtPath(rate, 'Cur_OfficialRate'),
        nominal: getValueAtPath(rate, 'Cur_Scale'),
        date: getValueAtPath(rate, 'Date'),
      };
    },
  },
  nbk: {
    name: 'Нацбанк Казахстана',
    archive: true,
    ahead: true,
    url: (day = getToday()) => `https://${DATA_SOURCE_HOSTS.nbk}/rss/get_rates.cfm?fdate=${formatDayAsDdMmYyyy(day)}`,
    read(xml) {
      const dollar = parseXmlElements(xml, 'item').find(({ inside }) => readXmlText(inside, 'title') === 'USD')?.inside;
      return dollar
        ? {
            value: readXmlText(dollar, 'description'),
            nominal: readXmlText(dollar, 'quant'),
            date: readXmlText(xml, 'date'),
          }
        : null;
    },
  },
  nbu: {
    name: 'Нацбанк Украины',
    archive: true,
    ahead: true,
    url: (day = getToday()) =>
      `https://${DATA_SOURCE_HOSTS.nbu}/NBUStatService/v1/statdirectory/exchange?valcode=USD&date=${day.replaceAll('-', '')}&json`,
    read(answer) {
      const dollar = parseRows(answer).find((row) => getValueAtPath(row, 'cc') === 'USD');
      return dollar ? { value: getValueAtPath(dollar, 'rate'), date: getValueAtPath(dollar, 'exchangedate') } : null;
    },
  },
  cbu: {
    name: 'ЦБ Узбекистана',
    archive: true,
    ahead: true,
    url: (day = getToday()) => `https://${DATA_SOURCE_HOSTS.cbu}/ru/arkhiv-kursov-valyut/json/USD/${day}/`,
    read(answer) {
      const dollar = parseRows(answer).find((row) => getValueAtPath(row, 'Ccy') === 'USD');
      return dollar
        ? {
            value: getValueAtPath(dollar, 'Rate'),
            nominal: getValueAtPath(dollar, 'Nominal'),
            date: getValueAtPath(dollar, 'Date'),
          }
        : null;
    },
  },
  nbt: {
    name: 'Нацбанк Таджикистана',
    archive: true,
    ahead: true,
    url: (day = getToday()) => `https://${DATA_SOURCE_HOSTS.nbt}/ru/kurs/export_xml.php?date=${day}&export=xmlout`,
    read: readValCurs,
  },
  cbar: {
    name: 'ЦБ Азербайджана',
    archive: true,
    url: (day = getToday()) => `https://${DATA_SOURCE_HOSTS.cbar}/currencies/${formatDayAsDdMmYyyy(day)}.xml`,
    read: readValCurs,
  },
  nbg: {
    name: 'Нацбанк Грузии',
    archive: true,
    ahead: true,
    url: (day = getToday()) =>
      `https://${DATA_SOURCE_HOSTS.nbg}/gw/api/ct/monetarypolicy/currencies/en/json/?currencies=USD&date=${day}`,
    read(answer) {
      const [day] = parseRows(answer);
      const currencies = getValueAtPath(day, 'currencies');
      const dollar = Array.isArray(currencies) ? currencies.find((row) => getValueAtPath(row, 'code') === 'USD') : null;
      if (!dollar) return null;
      return {
        value: getValueAtPath(dollar, 'rate'),
        nominal: getValueAtPath(dollar, 'quantity'),
        date: getValueAtPath(day, 'date') || getValueAtPath(dollar, 'validFromDate'),
      };
    },
  },
  bnm: {
    name: 'Нацбанк Молдовы',
    archive: true,
    ahead: true,
    url: (day = getToday()) =>
      `https://${DATA_SOURCE_HOSTS.bnm}/en/official_exchange_rates?get_xml=1&date=${formatDayAsDdMmYyyy(day)}`,
    read: readValCurs,
  },
  nbkr: {
    name: 'Нацбанк Кыргызстана',
    url: () => `https://${DATA_SOURCE_HOSTS.nbkr}/XML/daily.xml`,
    read(xml) {
      const dollar = parseXmlElements(xml, 'Currency').find(
        ({ attributes }) => readXmlAttribute(attributes, 'ISOCode') === 'USD',
      )?.inside;
      const date = readXmlAttribute(/<CurrencyRates[^>]*>/i.exec(xml)?.[0] ?? '', 'Date');
      return dollar ? { value: readXmlText(dollar, 'Value'), nominal: readXmlText(dollar, 'Nominal'), date } : null;
    },
  },
  cba: {
    name: 'ЦБ Армении',
    url: () => `https://${DATA_SOURCE_HOSTS.cba}/exchangerates.asmx`,
    soap: { space: 'http://www.cba.am/', operation: 'ExchangeRatesLatest' },
    read(xml) {
      const dollar = parseXmlElements(xml, 'ExchangeRate').find(
        ({ inside }) => readXmlText(inside, 'ISO') === 'USD',
      )?.inside;
      return dollar
        ? {
            value: readXmlText(dollar, 'Rate'),
            nominal: readXmlText(dollar, 'Amount'),
            date: readXmlText(xml, 'CurrentDate'),
          }
        : null;
    },
  },
  nbp: {
    name: 'Нацбанк Польши',
    archive: true,
    url: (day) => `${POLISH_DOLLAR}${day ? `${day}/` : ''}?format=json`,
    span: (from, to) => `${POLISH_DOLLAR}${from}/${to}/?format=json`,
    read(answer) {
      const rates = getValueAtPath(JSON.parse(answer), 'rates');
      const last: unknown = Array.isArray(rates) ? rates.at(-1) : null;
      return last ? { value: getValueAtPath(last, 'mid'), date: getValueAtPath(last, 'effectiveDate') } : null;
    },
  },
  cnb: {
    name: 'Нацбанк Чехии',
    archive: true,
    url: (day) => `https://${DATA_SOURCE_HOSTS.cnb}${CZECH_FIXING}${day ? `?date=${formatDayAsDdMmYyyy(day)}` : ''}`,
    read: readCzechTable,
  },
  tcmb: {
    name: 'ЦБ Турции',
    url: () => `https://${DATA_SOURCE_HOSTS.tcmb}/kurlar/today.xml`,
    read(xml) {
      const dollar = parseXmlElements(xml, 'Currency').find(
        ({ attributes }) => readXmlAttribute(attributes, 'CurrencyCode') === 'USD',
      )?.inside;
      return dollar
        ? {
            value: readXmlText(dollar, 'ForexBuying'),
            nominal: readXmlText(dollar, 'Unit'),
            date: readXmlAttribute(xml, 'Tarih'),
          }
        : null;
    },
  },
  ecb: {
    name: 'ЕЦБ',
    url: () => `https://${DATA_SOURCE_HOSTS.ecb}/stats/eurofxref/eurofxref-daily.xml`,
    read: readEuroRates,
  },
};
