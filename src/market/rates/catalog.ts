/** A currency in which the portfolio can be shown. */

export interface CurrencyInfo {
  code: string;
  /** The currency's name, a phrase that `T` translates. For an unknown currency, this is its code. */
  name: string;
  /** The country's name, a phrase that `T` translates. Null for the dollar, for coins and for unknown currencies. */
  country: string | null;
  /** The id of the logo: a country's flag, or the logo of a coin. Null for an unknown currency. */
  flag: string | null;
  /**
   * The id of the source of the exchange rate: a central bank, or "yahoo" for the market rate. Null for the dollar and
   * the coins.
   */
  cb: string | null;
}

type Row = [code: string, name: string, country: string, flag: string, provider: string];

const COUNTRIES: Row[] = [
  ['RUB', 'Российский рубль', 'Россия', 'RU', 'cbr'],
  ['BYN', 'Белорусский рубль', 'Беларусь', 'BY', 'nbrb'],
  ['KZT', 'Казахстанский тенге', 'Казахстан', 'KZ', 'nbk'],
  ['UAH', 'Украинская гривна', 'Украина', 'UA', 'nbu'],
  ['UZS', 'Узбекский сум', 'Узбекистан', 'UZ', 'cbu'],
  ['KGS', 'Киргизский сом', 'Кыргызстан', 'KG', 'nbkr'],
  ['TJS', 'Таджикский сомони', 'Таджикистан', 'TJ', 'nbt'],
  ['TMT', 'Туркменский манат', 'Туркменистан', 'TM', 'yahoo'],
  ['AMD', 'Армянский драм', 'Армения', 'AM', 'cba'],
  ['AZN', 'Азербайджанский манат', 'Азербайджан', 'AZ', 'cbar'],
  ['GEL', 'Грузинский лари', 'Грузия', 'GE', 'nbg'],
  ['MDL', 'Молдавский лей', 'Молдова', 'MD', 'bnm'],
  ['EUR', 'Евро', 'Еврозона', 'EU', 'ecb'],
  ['GBP', 'Фунт стерлингов', 'Великобритания', 'GB', 'ecb'],
  ['CHF', 'Швейцарский франк', 'Швейцария', 'CH', 'ecb'],
  ['PLN', 'Польский злотый', 'Польша', 'PL', 'nbp'],
  ['CZK', 'Чешская крона', 'Чехия', 'CZ', 'cnb'],
  ['HUF', 'Венгерский форинт', 'Венгрия', 'HU', 'ecb'],
  ['RON', 'Румынский лей', 'Румыния', 'RO', 'ecb'],
  ['RSD', 'Сербский динар', 'Сербия', 'RS', 'yahoo'],
  ['SEK', 'Шведская крона', 'Швеция', 'SE', 'ecb'],
  ['NOK', 'Норвежская крона', 'Норвегия', 'NO', 'ecb'],
  ['DKK', 'Датская крона', 'Дания', 'DK', 'ecb'],
  ['TRY', 'Турецкая лира', 'Турция', 'TR', 'tcmb'],
  ['CNY', 'Китайский юань', 'Китай', 'CN', 'ecb'],
  ['JPY', 'Японская иена', 'Япония', 'JP', 'ecb'],
  ['INR', 'Индийская рупия', 'Индия', 'IN', 'ecb'],
  ['KRW', 'Южнокорейская вона', 'Южная Корея', 'KR', 'ecb'],
  ['AED', 'Дирхам ОАЭ', 'ОАЭ', 'AE', 'yahoo'],
  ['ILS', 'Израильский шекель', 'Израиль', 'IL', 'ecb'],
  ['THB', 'Тайский бат', 'Таиланд', 'TH', 'ecb'],
  ['VND', 'Вьетнамский донг', 'Вьетнам', 'VN', 'yahoo'],
  ['IDR', 'Индонезийская рупия', 'Индонезия', 'ID', 'ecb'],
  ['CAD', 'Канадский доллар', 'Канада', 'CA', 'ecb'],
  ['AUD', 'Австралийский доллар', 'Австралия', 'AU', 'ecb'],
  ['HKD', 'Гонконгский доллар', 'Гонконг', 'HK', 'ecb'],
  ['SGD', 'Сингапурский доллар', 'Сингапур', 'SG', 'ecb'],
  ['BRL', 'Бразильский реал', 'Бразилия', 'BR', 'ecb'],
  ['MXN', 'Мексиканское песо', 'Мексика', 'MX', 'ecb'],
  ['ARS', 'Аргентинское песо', 'Аргентина', 'AR', 'yahoo'],
  ['NGN', 'Нигерийская найра', 'Нигерия', 'NG', 'yahoo'],
  ['EGP', 'Египетский фунт', 'Египет', 'EG', 'yahoo'],
  ['SAR', 'Саудовский риял', 'Саудовская Аравия', 'SA', 'yahoo'],
  ['ZAR', 'Южноафриканский рэнд', 'ЮАР', 'ZA', 'ecb'],
];

/** The currencies of countries, except the US dollar. */
export const NON_DOLLAR_FIATS: readonly CurrencyInfo[] = COUNTRIES.map(([code, name, country, flag, cb]) => ({
  code,
  name,
  country,
  flag: `country/${flag}`,
  cb,
}));

/** The US dollar, in which the diary calculates, and the coins in which the portfolio can be shown. */
export const DOLLAR_AND_COINS: readonly CurrencyInfo[] = [
  { code: 'USD', name: 'Доллар США', country: null, flag: 'country/US', cb: null },
  { code: 'USDT', name: 'Tether', country: null, flag: 'crypto/XTVCUSDT', cb: null },
  { code: 'USDC', name: 'USD Coin', country: null, flag: 'crypto/XTVCUSDC', cb: null },
  { code: 'BTC', name: 'Биткоин', country: null, flag: 'crypto/XTVCBTC', cb: null },
];

const BY_CODE = new Map([...DOLLAR_AND_COINS, ...NON_DOLLAR_FIATS].map((currency) => [currency.code, currency]));

/** Returns the details of a currency; default ones for an unknown code. */
export function getCurrencyInfo(code: string): CurrencyInfo {
  return BY_CODE.get(code) ?? { code, name: code, country: null, flag: null, cb: 'yahoo' };
}
