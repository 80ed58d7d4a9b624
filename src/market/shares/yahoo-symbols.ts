/** Converts TradingView's tickers to the symbols of Yahoo Finance. */
import { US_EXCHANGES, type NonUsExchange } from './opening-hours';

const CURRENCY_FEEDS = new Set(['FX_IDC', 'FX', 'OANDA', 'FXCM', 'FOREXCOM']);

/**
 * The endings of Yahoo's symbols by TradingView's exchange. Where TradingView combines several exchanges under one
 * name, several endings are possible.
 */
const SYMBOL_ENDINGS: ReadonlyMap<string, string> = new Map(
  Object.entries<string>({
    OTC: '',
    // America
    TSX: '.TO',
    TSXV: '.V',
    CSE: '.CN',
    NEO: '.NE',
    BMFBOVESPA: '.SA',
    BMV: '.MX',
    BCBA: '.BA',
    BYMA: '.BA',
    BCS: '.SN',
    BVC: '.CL',
    BVCV: '.CR',
    // Europe
    MOEX: '.ME',
    LSE: '.L',
    LSIN: '.IL',
    AQUIS: '.AQ',
    XETR: '.DE',
    TRADEGATE: '.DE .F',
    GETTEX: '.DE .F',
    FWB: '.F',
    SWB: '.SG',
    MUN: '.MU',
    BER: '.BE',
    DUS: '.DU',
    HAM: '.HM',
    HAN: '.HA',
    EURONEXT: '.PA .AS .BR .LS .IR',
    MIL: '.MI',
    EUROTLX: '.TI',
    BME: '.MC',
    SIX: '.SW',
    VIE: '.VI',
    OSL: '.OL',
    OMXSTO: '.ST',
    OMXCOP: '.CO',
    OMXHEX: '.HE',
    OMXICE: '.IC',
    OMXTSE: '.TL',
    OMXRSE: '.RG',
    OMXVSE: '.VS',
    GPW: '.WA',
    NEWCONNECT: '.WA',
    PSECZ: '.PR',
    BET: '.BD',
    BVB: '.RO',
    ATHEX: '.AT',
    BIST: '.IS',
    // Asia, Africa and Oceania
    TSE: '.T',
    HKEX: '.HK',
    SSE: '.SS',
    SZSE: '.SZ',
    TWSE: '.TW',
    TPEX: '.TWO',
    KRX: '.KS .KQ',
    NSE: '.NS',
    BSE: '.BO',
    CSELK: '.CM',
    SGX: '.SI',
    IDX: '.JK',
    SET: '.BK',
    HOSE: '.VN',
    PSE: '.PS',
    TASE: '.TA',
    TADAWUL: '.SR',
    DFM: '.AE',
    QSE: '.QA',
    KSE: '.KW',
    EGX: '.CA',
    JSE: '.JO',
    ASX: '.AX',
    NZX: '.NZ',
  } satisfies Record<NonUsExchange, string>),
);

/**
 * Yahoo's symbols of indices by TradingView's tickers. They are listed here because they can't be derived from the
 * tickers.
 */
const INDEX_SYMBOLS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    '^GSPC': 'TVC:SPX SP:SPX CBOE:SPX',
    '^NDX': 'TVC:NDX NASDAQ:NDX',
    '^IXIC': 'TVC:IXIC NASDAQ:IXIC',
    '^DJI': 'TVC:DJI DJ:DJI',
    '^RUT': 'TVC:RUT',
    '^VIX': 'TVC:VIX CBOE:VIX',
    'DX-Y.NYB': 'TVC:DXY INDEX:DXY',
    '^GSPTSE': 'TSX:TSX',
    '^BVSP': 'BMFBOVESPA:IBOV',
    '^FTSE': 'TVC:UKX FTSE:UKX',
    '^GDAXI': 'TVC:DEU40 XETR:DAX',
    '^FCHI': 'TVC:CAC40 EURONEXT:PX1',
    '^STOXX50E': 'TVC:SX5E',
    '^IBEX': 'TVC:IBEX35',
    'FTSEMIB.MI': 'TVC:FTMIB',
    '^AEX': 'TVC:AEX EURONEXT:AEX',
    '^N225': 'TVC:NI225 INDEX:NKY',
    '^HSI': 'TVC:HSI HSI:HSI',
    '^KS11': 'TVC:KOSPI KRX:KOSPI',
    '^STI': 'TVC:STI',
    '^BSESN': 'BSE:SENSEX',
    '^NSEI': 'NSE:NIFTY',
    '^AXJO': 'ASX:XJO',
  }).flatMap(([name, tickers]) => tickers.split(' ').map((ticker) => [ticker, name] as const)),
);

/**
 * Matches TradingView's ticker of a continuous futures contract. For gold, this is COMEX:GC1! at TradingView and GC=F
 * at Yahoo Finance.
 */
const FRONT_CONTRACT = /^(?:(?:CME|CBOT|NYMEX|COMEX)(?:_MINI)?|ICEUS):([A-Z0-9]+)1!$/;

function formatSymbol(exchange: string, symbol: string): string {
  if (exchange === 'HKEX') return symbol.padStart(4, '0');
  // The series of a Mexican share is part of its symbol. Elsewhere a hyphen separates the share class.
  if (exchange === 'BMV') return symbol.replace('/', '');
  return symbol.replace(/\.$/, '').replace(/[._/]/, '-');
}

/**
 * Returns Yahoo's symbol for a TradingView ticker, or null if none can be derived from the ticker. Several possible
 * symbols are separated by spaces, the most likely one first; `yahoo.ts` finds the one that exists.
 */
export function getSpaceSeparatedYahooSymbols(ticker: string): string | null {
  const contract = FRONT_CONTRACT.exec(ticker)?.[1];
  const known = contract ? `${contract}=F` : INDEX_SYMBOLS.get(ticker);
  if (known) return known;
  const colon = ticker.indexOf(':');
  const exchange = ticker.slice(0, Math.max(0, colon));
  const symbol = ticker.slice(colon + 1);
  if (CURRENCY_FEEDS.has(exchange)) return /^[A-Z]{6}$/.test(symbol) ? `${symbol}=X` : null;
  const endings = US_EXCHANGES.has(exchange) ? '' : SYMBOL_ENDINGS.get(exchange);
  if (endings === undefined) return null;
  return endings
    .split(' ')
    .map((ending) => formatSymbol(exchange, symbol) + ending)
    .join(' ');
}
