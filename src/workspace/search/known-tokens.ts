/** Tokens on crypto exchanges that represent commodities, indices, currencies or stocks. */

export type Commodity = readonly [phrase: string, issuer: string];

/**
 * Commodity funds by their ticker. Exchanges name the tokens of these funds by the ticker with different prefixes and
 * suffixes.
 */
export const COMMODITY_FUNDS = new Map<string, Commodity>([
  ['USO', ['Нефть WTI', 'United States Oil']],
  ['BNO', ['Нефть Brent', 'United States Brent Oil']],
  ['UNG', ['Природный газ', 'United States Natural Gas']],
  ['GLD', ['Золото', 'SPDR Gold Trust']],
  ['IAU', ['Золото', 'iShares Gold']],
  ['SLV', ['Серебро', 'iShares Silver']],
  ['CPER', ['Медь', 'United States Copper']],
  ['PPLT', ['Платина', 'abrdn Platinum']],
  ['PALL', ['Палладий', 'abrdn Palladium']],
  ['DBC', ['Товарный индекс', 'Invesco DB Commodity']],
]);

/**
 * Tokens on crypto exchanges that represent a commodity, such as PAXG for gold, by ticker. Tokens of the funds in
 * `COMMODITY_FUNDS` aren't listed here.
 */
export const COMMODITY_TOKENS = new Map<string, Commodity>([
  ['XAUT', ['Золото', 'Tether Gold']],
  ['PAXG', ['Золото', 'PAX Gold']],
  ['KAU', ['Золото', 'Kinesis']],
  ['XAUM', ['Золото', 'Matrixdock']],
  ['DGX', ['Золото', 'Digix']],
  ['KAG', ['Серебро', 'Kinesis']],
  ['COPXON', ['Медь', 'Global X Copper Miners']],
  ['WTIC', ['Нефть WTI', 'WTI Crude']],
  ['WTI', ['Нефть WTI', 'WTI Crude']],
  ['BRENT', ['Нефть Brent', 'Brent Crude']],
]);

export const INDEX_TOKENS = new Map([
  ['SPYON', 'S&P 500'],
  ['IVVON', 'S&P 500'],
  ['VOOON', 'S&P 500'],
  ['QQQON', 'Nasdaq 100'],
  ['DIAON', 'Dow Jones'],
  ['IWMON', 'Russell 2000'],
  ['VTION', 'US Total Market'],
  ['EFAON', 'MSCI EAFE'],
  ['EEMON', 'MSCI Emerging Markets'],
  ['EWJON', 'MSCI Japan'],
  ['FXION', 'China Large-Cap'],
  ['EWZON', 'MSCI Brazil'],
  ['INDAON', 'MSCI India'],
  ['EWGON', 'MSCI Germany'],
  ['VGKON', 'FTSE Europe'],
  ['SPYX', 'S&P 500'],
  ['QQQX', 'Nasdaq 100'],
]);

const splitWords = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/));

export const CURRENCY_TOKENS = splitWords(`USDC USTC FDUSD DAI USDE TUSD USDP USDD PYUSD RLUSD USD1 USDS GUSD FRAX
  EUR EURC EURI EURT EURS GBP TRY BRL AUD XUSD USDQ USDR`);

/** Stocks whose tokens are named by the ticker followed by "X". */
export const TOKENIZED_US_SHARES =
  splitWords(`AAPL MSFT NVDA TSLA AMZN GOOGL GOOG META NFLX AMD INTC COIN MSTR PLTR HOOD CRCL AVGO
  ORCL CRM ADBE UBER ABNB SHOP PYPL V MA JPM BAC WMT COST KO PEP MCD DIS NKE BABA TSM ASML ARM SMCI MU QCOM IBM GME AMC
  RIVN LCID SNOW NET SQ XYZ RBLX DKNG CVNA SOFI NU MARA RIOT CLSK BRKB LLY UNH XOM CVX BA GE F GM T VZ`);
