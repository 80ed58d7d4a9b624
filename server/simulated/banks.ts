/**
 * Simulates the websites of central banks with their official exchange rates, each in the bank's own format. The
 * exported names are the keys of the banks' host names in `DATA_SOURCE_HOSTS`.
 */
import { DAY } from '../../src/foundation/time/durations';
import { CURRENCY_CODES, getLatestOfficialDollarRate, type OfficialRate, getOfficialDollarRate } from './currencies';
import { createJsonResponse, type SimulatedService, createXmlResponse } from './service';
import { FIRST_TRADING_DAY } from './price-generator';

const formatDay = (time: number) => new Date(time).toISOString().slice(0, 10);
/** Converts "26.12.2026" or "26/12/2026" to "2026-12-26". */
const parseDay = (text: string | null | undefined) => (text ?? '').replace(/^(\d\d)[./](\d\d)[./](\d{4})$/, '$3-$2-$1');
const formatDottedDay = (day: string) => day.split('-').toReversed().join('.');
const formatWithComma = (value: number) => value.toFixed(4).replace('.', ',');
const roundRate = (value: number) => Number(value.toFixed(4));

/** Simulates the exchange rate service of the Central Bank of Russia. */
export const cbr: SimulatedService = ({ path, query, now }) => {
  if (path !== '/scripts/XML_dynamic.asp') return undefined;
  const [from, to] = [parseDay(query.get('date_req1')), parseDay(query.get('date_req2'))];
  const records: string[] = [];
  const last = Math.min(Date.parse(to), Date.parse(getLatestOfficialDollarRate('RUB', now).date));
  for (let at = Math.max(FIRST_TRADING_DAY, Date.parse(from)); at <= last; at += DAY) {
    const rate = getOfficialDollarRate('RUB', formatDay(at));
    if (rate?.date === formatDay(at))
      records.push(
        `<Record Date="${formatDottedDay(rate.date)}" Id="R01235"><Nominal>1</Nominal><Value>${formatWithComma(rate.units)}</Value></Record>`,
      );
  }
  return createXmlResponse(
    `<ValCurs ID="R01235" DateRange1="${formatDottedDay(from)}" DateRange2="${formatDottedDay(to)}" name="Foreign Currency Market Dynamic">${records.join('')}</ValCurs>`,
  );
};

/** A site that copies the rates of the Central Bank of Russia and offers them as JSON. */
export const cbrMirror: SimulatedService = ({ path, now }) => {
  const [, archived] = /^(?:\/archive\/(\d{4}\/\d\d\/\d\d))?\/daily_json\.js$/.exec(path) ?? [];
  if (archived === undefined && path !== '/daily_json.js') return undefined;
  const day = archived?.replaceAll('/', '-');
  const today = day ? getOfficialDollarRate('RUB', day, now) : getLatestOfficialDollarRate('RUB', now);
  const before = today && getOfficialDollarRate('RUB', formatDay(Date.parse(today.date) - DAY));
  // The bank has no page for a day without a rate of its own.
  if (!today || !before || (day && today.date !== day)) return undefined;
  return createJsonResponse({
    Date: `${today.date}T11:30:00+03:00`,
    PreviousDate: `${before.date}T11:30:00+03:00`,
    Valute: {
      USD: {
        ID: 'R01235',
        NumCode: '840',
        CharCode: 'USD',
        Nominal: 1,
        Name: 'Доллар США',
        Value: roundRate(today.units),
        Previous: roundRate(before.units),
      },
    },
  });
};

/** Creates a bank's response with the dollar rate of one day. */
type CreatePage = (rate: OfficialRate) => ReturnType<SimulatedService>;

function createBankService(
  code: string,
  findDay: (path: string, query: URLSearchParams) => string | null | undefined,
  createPage: CreatePage,
  /** The response for a day whose rate isn't published yet. Without it, the bank responds with its latest rate. */
  responseBeforeRate?: ReturnType<SimulatedService>,
): SimulatedService {
  return ({ path, query, now }) => {
    const day = findDay(path, query);
    if (day === undefined) return undefined;
    const rate = day ? getOfficialDollarRate(code, day, now) : null;
    return rate || !day || !responseBeforeRate
      ? createPage(rate ?? getLatestOfficialDollarRate(code, now))
      : responseBeforeRate;
  };
}

const matchPath = (wanted: string, name?: string) => (path: string, query: URLSearchParams) =>
  path === wanted ? (name ? parseDay(query.get(name)) : null) : undefined;

/** Creates a response in the XML format of the National Bank of Moldova. */
const valCurs: CreatePage = ({ date, units }) =>
  createXmlResponse(
    `<ValCurs Date="${formatDottedDay(date)}" name="Official exchange rate"><Valute ID="840"><NumCode>840</NumCode><CharCode>USD</CharCode>` +
      `<Nominal>1</Nominal><Name>US Dollar</Name><Value>${units.toFixed(4)}</Value></Valute></ValCurs>`,
  );

/** The National Bank of Belarus. */
export const nbrb = createBankService(
  'BYN',
  matchPath('/exrates/rates/USD', 'ondate'),
  ({ date, units }) =>
    createJsonResponse({
      Cur_ID: 431,
      Date: `${date}T00:00:00`,
      Cur_Abbreviation: 'USD',
      Cur_Scale: 1,
      Cur_Name: 'Доллар США',
      Cur_OfficialRate: roundRate(units),
    }),
  createJsonResponse({ title: 'Not Found', status: 404 }, 404),
);

/** The National Bank of Kazakhstan. */
export const nbk = createBankService('KZT', matchPath('/rss/get_rates.cfm', 'fdate'), ({ date, units }) =>
  createXmlResponse(
    `<rates><generator>Rates</generator><date>${formatDottedDay(date)}</date><item><fullname>ДОЛЛАР США</fullname><title>USD</title>` +
      `<description>${units.toFixed(2)}</description><quant>1</quant></item></rates>`,
  ),
);

/** Simulates the exchange rate service of the National Bank of Ukraine. */
export const nbu = createBankService(
  'UAH',
  (path, query) =>
    path === '/NBUStatService/v1/statdirectory/exchange'
      ? (query.get('date') ?? '').replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')
      : undefined,
  ({ date, units }) =>
    createJsonResponse([
      { r030: 840, txt: 'Долар США', rate: roundRate(units), cc: 'USD', exchangedate: formatDottedDay(date) },
    ]),
  createJsonResponse([]),
);

/** The Central Bank of Uzbekistan. */
export const cbu = createBankService(
  'UZS',
  (path) => /^\/ru\/arkhiv-kursov-valyut\/json\/USD\/([\d-]{10})\/$/.exec(path)?.[1],
  ({ date, units }) =>
    createJsonResponse([
      {
        id: 69,
        Code: '840',
        Ccy: 'USD',
        CcyNm_RU: 'Доллар США',
        Nominal: '1',
        Rate: units.toFixed(2),
        Diff: '0',
        Date: formatDottedDay(date),
      },
    ]),
);

/** The National Bank of Kyrgyzstan. */
export const nbkr = createBankService('KGS', matchPath('/XML/daily.xml'), ({ date, units }) =>
  createXmlResponse(
    `<CurrencyRates Name="Daily Exchange Rates" Date="${formatDottedDay(date)}"><Currency ISOCode="USD"><Nominal>1</Nominal><Value>${formatWithComma(units)}</Value></Currency></CurrencyRates>`,
  ),
);

/** The National Bank of Tajikistan. Simulates an outage that is reported as a web page with status 200. */
export const nbt: SimulatedService = () => ({
  status: 200,
  type: 'text/html; charset=utf-8',
  body: '<!doctype html><title>503</title><p>Сервис временно недоступен</p>',
});

/** The Central Bank of Armenia. Its service accepts only SOAP requests that name the operation in a header. */
export const cba: SimulatedService = ({ path, headers, body, now }) => {
  if (path !== '/exchangerates.asmx' || !body.includes('<ExchangeRatesLatest')) return undefined;
  if (!headers['soapaction'])
    return { ...createXmlResponse('<soap:Fault>No operation is named</soap:Fault>'), status: 500 };
  const { date, units } = getLatestOfficialDollarRate('AMD', now);
  return createXmlResponse(
    `<soap:Envelope xmlns:soap="http://schemas.xmlsoap.org/soap/envelope/"><soap:Body><ExchangeRatesLatestResponse xmlns="http://www.cba.am/">` +
      `<ExchangeRatesLatestResult><CurrentDate>${date}T00:00:00</CurrentDate><Rates><ExchangeRate><ISO>USD</ISO><Amount>1</Amount>` +
      `<Rate>${units.toFixed(2)}</Rate><Difference>0</Difference></ExchangeRate></Rates></ExchangeRatesLatestResult>` +
      `</ExchangeRatesLatestResponse></soap:Body></soap:Envelope>`,
  );
};

/** The National Bank of Georgia. */
export const nbg = createBankService(
  'GEL',
  matchPath('/gw/api/ct/monetarypolicy/currencies/en/json/', 'date'),
  ({ date, units }) =>
    createJsonResponse([
      {
        date: `${date}T00:00:00.000Z`,
        currencies: [
          {
            code: 'USD',
            quantity: 1,
            rate: roundRate(units),
            name: 'US Dollar',
            validFromDate: `${date}T00:00:00.000Z`,
          },
        ],
      },
    ]),
);

/** The National Bank of Moldova. */
export const bnm = createBankService('MDL', matchPath('/en/official_exchange_rates', 'date'), valCurs);

/**
 * The National Bank of Poland. A request for a single day finds nothing if the bank set no rate on that day. A request
 * for a period returns the latest rate in it.
 */
export const nbp: SimulatedService = ({ path, now }) => {
  const [request, from, to = from] =
    /^\/api\/exchangerates\/rates\/a\/usd\/(?:([\d-]{10})\/)?(?:([\d-]{10})\/)?$/i.exec(path) ?? [];
  const { date, units } = (to && getOfficialDollarRate('PLN', to, now)) || getLatestOfficialDollarRate('PLN', now);
  if (!request || (from && date < from)) return undefined;
  return createJsonResponse({
    table: 'A',
    currency: 'dolar amerykański',
    code: 'USD',
    rates: [{ no: '248/A/NBP', effectiveDate: date, mid: roundRate(units) }],
  });
};

const FIXING =
  '/en/financial-markets/foreign-exchange-market/central-bank-exchange-rate-fixing/central-bank-exchange-rate-fixing/daily.txt';
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/** The Czech National Bank. */
export const cnb = createBankService('CZK', matchPath(FIXING, 'date'), ({ date, units }) => {
  const [year, month, day] = date.split('-');
  return {
    status: 200,
    type: 'text/plain; charset=utf-8',
    body: `${day} ${MONTHS[Number(month) - 1]} ${year} #249\nCountry|Currency|Amount|Code|Rate\nUSA|dollar|1|USD|${units.toFixed(3)}\n`,
  };
});

/** The Central Bank of Turkey. */
export const tcmb = createBankService('TRY', matchPath('/kurlar/today.xml'), ({ date, units }) =>
  createXmlResponse(
    `<Tarih_Date Tarih="${formatDottedDay(date)}" Date="${date}"><Currency CrossOrder="0" Kod="USD" CurrencyCode="USD"><Unit>1</Unit><CurrencyName>US DOLLAR</CurrencyName>` +
      `<ForexBuying>${units.toFixed(4)}</ForexBuying><ForexSelling>${(units * 1.002).toFixed(4)}</ForexSelling></Currency></Tarih_Date>`,
  ),
);

const ECB_LISTS =
  'JPY CZK DKK GBP HUF PLN RON SEK CHF NOK TRY AUD BRL CAD CNY HKD IDR ILS INR KRW MXN SGD THB ZAR'.split(' ');

/** The European Central Bank. */
export const ecb = createBankService('EUR', matchPath('/stats/eurofxref/eurofxref-daily.xml'), ({ date, units }) => {
  const rates = [
    ['USD', 1] as const,
    ...ECB_LISTS.filter((code) => CURRENCY_CODES.includes(code)).map(
      (code) => [code, getOfficialDollarRate(code, date)?.units ?? 1] as const,
    ),
  ];
  const cubes = rates.map(
    ([code, perDollar]) => `<Cube currency='${code}' rate='${Number((perDollar / units).toPrecision(5))}'/>`,
  );
  return createXmlResponse(
    `<gesmes:Envelope xmlns:gesmes="http://www.gesmes.org/xml/2002-08-01" xmlns="http://www.ecb.int/vocabulary/2002-08-01/eurofxref">` +
      `<gesmes:subject>Reference rates</gesmes:subject><Cube><Cube time='${date}'>${cubes.join('')}</Cube></Cube></gesmes:Envelope>`,
  );
});
