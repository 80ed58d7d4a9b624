/** Indices, goods and the contracts on them, as TradingView and Yahoo Finance name them. */
import { type Hours, HOURS } from './sessions';

export type Index = readonly [
  tickers: string,
  /** Empty for what only TradingView has. */
  yahoo: string,
  name: string,
  price: number,
  swing: number,
  hours: Hours,
  country: string,
  currency: string,
  logo: string,
];

export const INDICES: readonly Index[] = [
  ['TVC:NI225 INDEX:NKY', '^N225', 'Japan 225 Index', 50_300, 0.012, HOURS.japan, 'JP', 'JPY', 'indices/nikkei-225'],
  [
    'NASDAQ:NDX FOREXCOM:NSXUSD TVC:NDX',
    '^NDX',
    'US 100 Index',
    25_500,
    0.011,
    HOURS.usa,
    'US',
    'USD',
    'indices/nasdaq-100',
  ],
  [
    'SP:SPX TVC:SPX FOREXCOM:SPXUSD',
    '^GSPC',
    'S&P 500 Index',
    6_900,
    0.008,
    HOURS.usa,
    'US',
    'USD',
    'indices/s-and-p-500',
  ],
  [
    'DJ:DJI TVC:DJI',
    '^DJI',
    'Dow Jones Industrial Average Index',
    48_500,
    0.007,
    HOURS.usa,
    'US',
    'USD',
    'indices/dow-30',
  ],
  [
    'CBOE:VIX TVC:VIX',
    '^VIX',
    'Volatility S&P 500 Index',
    15.5,
    0.06,
    HOURS.usa,
    'US',
    'USD',
    'indices/volatility-s-and-p-500',
  ],
  [
    'TVC:DXY INDEX:DXY',
    'DX-Y.NYB',
    'U.S. Dollar Index',
    98,
    0.004,
    HOURS.weekdays,
    'US',
    'USD',
    'indices/u-s-dollar-index',
  ],
  ['XETR:DAX TVC:DEU40', '^GDAXI', 'DAX Index', 24_300, 0.009, HOURS.europe, 'DE', 'EUR', 'indices/dax'],
  ['TVC:HSI HSI:HSI', '^HSI', 'Hang Seng Index', 25_800, 0.012, HOURS.china, 'HK', 'HKD', 'indices/hang-seng'],
  ['MOEX:IMOEX', '', 'Индекс МосБиржи', 2_760, 0.011, HOURS.russia, 'RU', 'RUB', 'indices/moex-russia'],
  ['TVC:RUT', '^RUT', 'US Small Cap 2000 Index', 2_500, 0.012, HOURS.usa, 'US', 'USD', 'indices/russell-2000'],
  ['TVC:UKX', '^FTSE', 'UK 100 Index', 9_870, 0.007, HOURS.europe, 'GB', 'GBP', 'country/GB'],
  ['TVC:CAC40', '^FCHI', 'CAC 40 Index', 8_150, 0.009, HOURS.europe, 'FR', 'EUR', 'country/FR'],
  ['TVC:SX5E', '^STOXX50E', 'Euro Stoxx 50 Index', 5_740, 0.009, HOURS.europe, 'EU', 'EUR', 'country/EU'],
  ['TVC:IBEX35', '^IBEX', 'IBEX 35 Index', 17_200, 0.009, HOURS.europe, 'ES', 'EUR', 'country/ES'],
  ['TVC:FTMIB', 'FTSEMIB.MI', 'Italy 40 Index', 44_600, 0.01, HOURS.europe, 'IT', 'EUR', 'country/IT'],
  ['TVC:AEX', '^AEX', 'Netherlands 25 Index', 945, 0.008, HOURS.europe, 'NL', 'EUR', 'country/NL'],
  ['SSE:000001', '000001.SS', 'SSE Composite Index', 3_960, 0.008, HOURS.china, 'CN', 'CNY', 'country/CN'],
  ['TVC:KOSPI', '^KS11', 'South Korea Composite Index', 4_130, 0.012, HOURS.japan, 'KR', 'KRW', 'country/KR'],
  ['TVC:STI', '^STI', 'Singapore 30 Index', 4_640, 0.006, HOURS.china, 'SG', 'SGD', 'country/SG'],
  ['BSE:SENSEX', '^BSESN', 'S&P BSE Sensex Index', 85_000, 0.007, HOURS.china, 'IN', 'INR', 'country/IN'],
  ['ASX:XJO', '^AXJO', 'S&P/ASX 200 Index', 8_760, 0.007, HOURS.japan, 'AU', 'AUD', 'country/AU'],
  ['TSX:TSX', '^GSPTSE', 'S&P/TSX Composite Index', 31_900, 0.007, HOURS.usa, 'CA', 'CAD', 'country/CA'],
  ['BMFBOVESPA:IBOV', '^BVSP', 'Bovespa Index', 160_500, 0.01, HOURS.usa, 'BR', 'BRL', 'country/BR'],
  ['CRYPTOCAP:TOTAL', '', 'Crypto Total Market Cap', 2.95e12, 0.022, HOURS.always, '', 'USD', 'crypto/XTVCBTC'],
  ['CRYPTOCAP:BTC.D', '', 'Market Cap BTC Dominance, %', 59, 0.006, HOURS.always, '', 'USD', 'crypto/XTVCBTC'],
];

export const GOODS: readonly Index[] = [
  ['TVC:GOLD OANDA:XAUUSD COMEX:GC1!', 'GC=F', 'Gold', 4_330, 0.01, HOURS.weekdays, 'US', 'USD', 'metal/gold'],
  ['TVC:SILVER OANDA:XAGUSD COMEX:SI1!', 'SI=F', 'Silver', 72, 0.021, HOURS.weekdays, 'US', 'USD', 'metal/silver'],
  ['TVC:UKOIL NYMEX:BZ1!', 'BZ=F', 'Brent Crude Oil', 61, 0.018, HOURS.weekdays, 'GB', 'USD', 'crude-oil'],
  ['TVC:USOIL NYMEX:CL1!', 'CL=F', 'WTI Crude Oil', 57, 0.019, HOURS.weekdays, 'US', 'USD', 'crude-oil'],
  ['NYMEX:NG1!', 'NG=F', 'Natural Gas Futures', 3.7, 0.035, HOURS.weekdays, 'US', 'USD', 'natural-gas'],
  ['COMEX:HG1!', 'HG=F', 'Copper Futures', 5.6, 0.015, HOURS.weekdays, 'US', 'USD', 'metal/copper'],
  ['NYMEX:PL1!', 'PL=F', 'Platinum Futures', 2_050, 0.019, HOURS.weekdays, 'US', 'USD', 'metal/platinum'],
  ['NYMEX:PA1!', 'PA=F', 'Palladium Futures', 1_650, 0.022, HOURS.weekdays, 'US', 'USD', 'metal/palladium'],
];

/** `of`: what it is a contract on, a coin or an index by its name at Yahoo Finance. */
type Contract = readonly [ticker: string, yahoo: string, name: string, of: string, logo: string];

export const CONTRACTS: readonly Contract[] = [
  ['CME:BTC1!', 'BTC=F', 'Bitcoin CME Futures', 'BTC', 'crypto/XTVCBTC'],
  ['CME:MBT1!', 'MBT=F', 'Micro Bitcoin Futures', 'BTC', 'crypto/XTVCBTC'],
  ['CME:ETH1!', 'ETH=F', 'Ether Futures', 'ETH', 'crypto/XTVCETH'],
  ['CME:MET1!', 'MET=F', 'Micro Ether Futures', 'ETH', 'crypto/XTVCETH'],
  ['CME:SOL1!', 'SOL=F', 'Solana Futures', 'SOL', 'crypto/XTVCSOL'],
  // Young contracts come to Yahoo Finance late.
  ['CME:XRP1!', '', 'XRP Futures', 'XRP', 'crypto/XTVCXRP'],
  ['CME_MINI:ES1!', 'ES=F', 'S&P 500 E-mini Futures', '^GSPC', 'indices/s-and-p-500'],
  ['CME_MINI:NQ1!', 'NQ=F', 'Nasdaq 100 E-mini Futures', '^NDX', 'indices/nasdaq-100'],
  ['CBOT_MINI:YM1!', 'YM=F', 'E-mini Dow Jones Futures', '^DJI', 'indices/dow-30'],
  ['ICEUS:DX1!', 'DX=F', 'U.S. Dollar Index Futures', 'DX-Y.NYB', 'indices/u-s-dollar-index'],
];
