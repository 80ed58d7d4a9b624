import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DATA_SOURCE_HOSTS } from '../../foundation/network/hosts';
import { net } from '../../foundation/net';
import { cb } from './cb';

type Answers = Record<string, string | number>;

const asked = vi.spyOn(net, 'request');

/**
 * Sets the response of each host: a text, or the status code of an error. Hosts that aren't listed can't be reached.
 */
function answer(answers: Answers): void {
  asked.mockImplementation(async (_method, url = '') => {
    const found = answers[new URL(url).host];
    if (found === undefined) throw new Error('Нет соединения: offline');
    return typeof found === 'number' ? { status: found, text: 'refused' } : { status: 200, text: found };
  });
}

/**
 * Returns a response in Yahoo Finance's format, with the time at which each trading day begins and its closing price.
 */
function yahoo(...days: [time: string, close: number | null][]): string {
  return JSON.stringify({
    chart: {
      result: [
        {
          timestamp: days.map(([time]) => Date.parse(time) / 1000),
          indicators: { quote: [{ close: days.map(([, close]) => close) }] },
        },
      ],
      error: null,
    },
  });
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2024, 0, 5, 12) });
});
afterEach(() => {
  vi.useRealTimers();
});

const VAL_CURS = (date: string, dollar: string): string =>
  `<?xml version="1.0"?><ValCurs Date="${date}" name="rates"><Valute ID="47"><CharCode>EUR</CharCode><Nominal>1</Nominal><Value>19,01</Value></Valute>${dollar}</ValCurs>`;
const ECB = (rates: string): string =>
  `<gesmes:Envelope xmlns:gesmes="http://www.gesmes.org/xml/2002-08-01"><Cube><Cube time='2024-01-05'>${rates}</Cube></Cube></gesmes:Envelope>`;
const EURO_RATES = ECB(`<Cube currency='USD' rate='1.25'/><Cube currency='JPY' rate='158.5'/>`);

test.each<[code: string, host: string, path: string, answer: string, value: number]>([
  [
    'BYN',
    DATA_SOURCE_HOSTS.nbrb,
    '/exrates/rates/USD?parammode=2&ondate=2024-01-06',
    '{"Cur_ID":431,"Date":"2024-01-05T00:00:00","Cur_Abbreviation":"USD","Cur_Scale":1,"Cur_OfficialRate":3.2}',
    3.2,
  ],
  [
    'KZT',
    DATA_SOURCE_HOSTS.nbk,
    '/rss/get_rates.cfm?fdate=06.01.2024',
    '<rates><date>05.01.2024</date><item><title>EUR</title><description>497</description><quant>1</quant></item>' +
      '<item><fullname>ДОЛЛАР США</fullname><title>USD</title><description>4540.7</description><quant>10</quant></item></rates>',
    454.07,
  ],
  [
    'UAH',
    DATA_SOURCE_HOSTS.nbu,
    '/NBUStatService/v1/statdirectory/exchange?valcode=USD&date=20240106&json',
    '[{"r030":840,"txt":"Долар США","rate":38.0019,"cc":"USD","exchangedate":"05.01.2024"}]',
    38.0019,
  ],
  [
    'UZS',
    DATA_SOURCE_HOSTS.cbu,
    '/ru/arkhiv-kursov-valyut/json/USD/2024-01-06/',
    '[{"id":69,"Ccy":"USD","Nominal":"1","Rate":"12357.43","Diff":"-7.7","Date":"05.01.2024"}]',
    12357.43,
  ],
  [
    'KGS',
    DATA_SOURCE_HOSTS.nbkr,
    '/XML/daily.xml',
    '<CurrencyRates Name="Daily Exchange Rates" Date="05.01.2024"><Currency ISOCode="USD"><Nominal>1</Nominal><Value>89,0853</Value></Currency></CurrencyRates>',
    89.0853,
  ],
  [
    'TJS',
    DATA_SOURCE_HOSTS.nbt,
    '/ru/kurs/export_xml.php?date=2024-01-06&export=xmlout',
    VAL_CURS(
      '2024-01-05',
      '<Valute ID="840"><CharCode>USD</CharCode><Nominal>1</Nominal><Value>10.9571</Value></Valute>',
    ),
    10.9571,
  ],
  [
    'AMD',
    DATA_SOURCE_HOSTS.cba,
    '/exchangerates.asmx',
    '<ExchangeRates><CurrentDate>2024-01-05T00:00:00</CurrentDate><Rates><ExchangeRate><ISO>USD</ISO><Amount>1</Amount><Rate>404.79</Rate></ExchangeRate></Rates></ExchangeRates>',
    404.79,
  ],
  [
    'AZN',
    DATA_SOURCE_HOSTS.cbar,
    '/currencies/05.01.2024.xml',
    VAL_CURS(
      '05.01.2024',
      '<ValType Type="valyuta"><Valute Code="USD"><Nominal>1</Nominal><Name>1 ABŞ dolları</Name><Value>1.7</Value></Valute></ValType>',
    ),
    1.7,
  ],
  [
    'GEL',
    DATA_SOURCE_HOSTS.nbg,
    '/gw/api/ct/monetarypolicy/currencies/en/json/?currencies=USD&date=2024-01-06',
    '[{"currencies":[{"code":"USD","quantity":1,"rate":2.6918,"validFromDate":"2024-01-05T00:00:00.000Z"}]}]',
    2.6918,
  ],
  [
    'MDL',
    DATA_SOURCE_HOSTS.bnm,
    '/en/official_exchange_rates?get_xml=1&date=06.01.2024',
    VAL_CURS(
      '05.01.2024',
      '<Valute ID="44"><CharCode>USD</CharCode><Nominal>1</Nominal><Value>17.4092</Value></Valute>',
    ),
    17.4092,
  ],
  [
    'PLN',
    DATA_SOURCE_HOSTS.nbp,
    '/api/exchangerates/rates/a/usd/?format=json',
    '{"table":"A","code":"USD","rates":[{"no":"004/A/NBP/2024","effectiveDate":"2024-01-05","mid":3.9812}]}',
    3.9812,
  ],
  [
    'CZK',
    DATA_SOURCE_HOSTS.cnb,
    'daily.txt',
    '05 Jan 2024 #4\nCountry|Currency|Amount|Code|Rate\nHungary|forint|100|HUF|6.504\nUSA|dollar|1|USD|22.528\n',
    22.528,
  ],
  [
    'TRY',
    DATA_SOURCE_HOSTS.tcmb,
    '/kurlar/today.xml',
    '<Tarih_Date Tarih="05.01.2024" Date="01/05/2024"><Currency Kod="USD" CurrencyCode="USD"><Unit>1</Unit><ForexBuying>29.7</ForexBuying></Currency></Tarih_Date>',
    29.7,
  ],
  ['JPY', DATA_SOURCE_HOSTS.ecb, '/stats/eurofxref/eurofxref-daily.xml', EURO_RATES, 126.8],
  ['EUR', DATA_SOURCE_HOSTS.ecb, '/stats/eurofxref/eurofxref-daily.xml', EURO_RATES, 0.8],
])('the exchange rate of %s is read from its central bank', async (code, host, path, text, value) => {
  answer({ [host]: text });
  const rate = await cb.today(code);
  expect(rate).toEqual({ value: expect.closeTo(value, 8), date: '2024-01-05', src: cb.of(code), ts: Date.now() });
  expect(asked.mock.lastCall?.[1]).toContain(path);
});

test('today’s exchange rate is used while the bank has none for tomorrow', async () => {
  asked.mockImplementation(async (_method, url = '') => ({
    status: 200,
    text: url.includes('20240106') ? '[]' : '[{"rate":38,"cc":"USD","exchangedate":"05.01.2024"}]',
  }));
  expect(await cb.today('UAH')).toMatchObject({ value: 38, date: '2024-01-05', src: 'nbu' });
});

test('the exchange rate of a past day comes from the bank’s archive, or else from a closing price of the week before', async () => {
  answer({
    [DATA_SOURCE_HOSTS.nbp]: '{"rates":[{"effectiveDate":"2023-12-29","mid":3.935}]}',
    [DATA_SOURCE_HOSTS.yahoo]: yahoo(
      ['2023-12-29T00:00:00Z', 89],
      ['2023-12-28T23:00:00Z', 88.9],
      ['2024-01-01T00:00:00Z', 90],
      ['2023-12-27T00:00:00Z', null],
    ),
  });
  expect(await cb.onDate('PLN', '2023-12-29')).toEqual({ value: 3.935, date: '2023-12-29', src: 'nbp' });
  expect(asked.mock.lastCall?.[1]).toContain('/usd/2023-12-29/?format=json');
  expect(await cb.onDate('KGS', '2023-12-31')).toEqual({ value: 88.9, date: '2023-12-29', src: 'yahoo' });
  expect(await cb.history('KGS', '2023-12-28', '2024-01-01')).toEqual([
    { d: '2023-12-29', v: 88.9 },
    { d: '2024-01-01', v: 90 },
  ]);
  await expect(cb.onDate('KGS', '2023-12-20')).rejects.toThrow('Банк не вернул курс');
});

test('on a weekend the last exchange rate before it is used', async () => {
  asked.mockImplementation(async (_method, url = '') =>
    url.includes('/2023-12-17/2023-12-31/')
      ? {
          status: 200,
          text: '{"rates":[{"effectiveDate":"2023-12-28","mid":3.9},{"effectiveDate":"2023-12-29","mid":3.935}]}',
        }
      : { status: 404, text: '404 NotFound - Not Found - Brak danych' },
  );
  expect(await cb.onDate('PLN', '2023-12-31')).toEqual({ value: 3.935, date: '2023-12-29', src: 'nbp' });
  await expect(cb.onDate('PLN', '2023-12-03')).rejects.toThrow('HTTP 404');
});

test.each<[what: string, code: string, answers: Answers, message: string]>([
  ['refuses', 'KZT', { [DATA_SOURCE_HOSTS.nbk]: 503 }, 'HTTP 503'],
  ['has no dollar', 'MDL', { [DATA_SOURCE_HOSTS.bnm]: VAL_CURS('05.01.2024', '') }, 'Банк не вернул курс'],
  ['has a dollar worth nothing', 'BYN', { [DATA_SOURCE_HOSTS.nbrb]: '{"Cur_OfficialRate":0}' }, 'Банк не вернул курс'],
  [
    'lacks the dollar for the euro',
    'EUR',
    { [DATA_SOURCE_HOSTS.ecb]: ECB(`<Cube currency='JPY' rate='158.5'/>`) },
    'Банк не вернул курс',
  ],
  ['lacks the currency', 'CHF', { [DATA_SOURCE_HOSTS.ecb]: EURO_RATES }, 'Банк не вернул курс'],
  [
    'sends a page instead',
    'CZK',
    { [DATA_SOURCE_HOSTS.cnb]: '<!doctype html><title>Maintenance</title>' },
    'Банк не вернул курс',
  ],
  ['is out of reach', 'PLN', {}, 'Нет соединения: offline'],
])(
  'if a bank %s, Yahoo Finance is used, or else the bank’s error is reported',
  async (_what, code, answers, message) => {
    answer(answers);
    await expect(cb.today(code)).rejects.toThrow(message);
    answer({
      ...answers,
      [DATA_SOURCE_HOSTS.yahoo]: yahoo(['2024-01-04T00:00:00Z', 5], ['2024-01-05T00:00:00Z', 5.5]),
    });
    expect(await cb.today(code)).toEqual({ value: 5.5, date: '2024-01-05', src: 'yahoo', ts: Date.now() });
  },
);

test('each currency has its data source', () => {
  expect(['RUB', 'EUR', 'USD', 'BTC', 'XYZ', 'constructor'].map(cb.of)).toEqual([
    'cbr',
    'ecb',
    'yahoo',
    'yahoo',
    'yahoo',
    'yahoo',
  ]);
  expect([cb.name('RUB'), cb.srcName('nobody')]).toEqual(['ЦБ РФ', 'nobody']);
});
