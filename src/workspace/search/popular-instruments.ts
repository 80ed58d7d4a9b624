/**
 * Well-known coins, indices and futures, which the search suggests when the user has chosen their category but typed
 * nothing.
 */
import { findEnglishCoinName } from '../../market/exchanges/coin-names';

/** An instrument of TradingView that the search suggests. `name` is translated when it is shown. */
export type SuggestedInstrument = readonly [ticker: string, short: string, name: string, logo: string];

const COINS = `BTC ETH SOL BNB XRP TON DOGE ADA TRX AVAX LINK DOT LTC BCH XLM SUI HBAR
  XMR NEAR APT UNI AAVE ATOM ETC ICP FIL ARB OP INJ TAO RENDER FET WLD ONDO HYPE ENA
  PEPE SHIB BONK WIF FLOKI KAS NOT GOMINING ALGO VET SEI TIA`.split(/\s+/);

const INDICES: readonly SuggestedInstrument[] = [
  ['TVC:SPX', 'SPX', 'S&P 500', 'indices/s-and-p-500'],
  ['TVC:NDX', 'NDX', 'Nasdaq 100', 'indices/nasdaq-100'],
  ['TVC:DJI', 'DJI', 'Dow Jones', 'indices/dow-30'],
  ['TVC:RUT', 'RUT', 'Russell 2000', 'indices/russell-2000'],
  ['TVC:VIX', 'VIX', 'VIX', 'indices/volatility-s-and-p-500'],
  ['TVC:DXY', 'DXY', 'Индекс доллара', 'indices/u-s-dollar-index'],
  ['CRYPTOCAP:TOTAL', 'TOTAL', 'Капитализация криптовалют', 'crypto/XTVCBTC'],
  ['CRYPTOCAP:BTC.D', 'BTC.D', 'Доминация Bitcoin', 'crypto/XTVCBTC'],
  ['TVC:UKX', 'UKX', 'FTSE 100 · Великобритания', 'country/GB'],
  ['TVC:DEU40', 'DEU40', 'DAX · Германия', 'indices/dax'],
  ['TVC:CAC40', 'CAC40', 'CAC 40 · Франция', 'country/FR'],
  ['TVC:SX5E', 'SX5E', 'Euro Stoxx 50', 'indices/euro-stoxx-50'],
  ['TVC:IBEX35', 'IBEX35', 'IBEX 35 · Испания', 'country/ES'],
  ['TVC:FTMIB', 'FTMIB', 'FTSE MIB · Италия', 'country/IT'],
  ['TVC:AEX', 'AEX', 'AEX · Нидерланды', 'country/NL'],
  ['TVC:NI225', 'NI225', 'Nikkei 225 · Япония', 'indices/nikkei-225'],
  ['TVC:HSI', 'HSI', 'Hang Seng · Гонконг', 'country/HK'],
  ['SSE:000001', '000001', 'Shanghai Composite · Китай', 'country/CN'],
  ['TVC:KOSPI', 'KOSPI', 'KOSPI · Южная Корея', 'country/KR'],
  ['TVC:STI', 'STI', 'STI · Сингапур', 'country/SG'],
  ['BSE:SENSEX', 'SENSEX', 'Sensex · Индия', 'country/IN'],
  ['ASX:XJO', 'XJO', 'S&P/ASX 200 · Австралия', 'country/AU'],
  ['TSX:TSX', 'TSX', 'S&P/TSX · Канада', 'country/CA'],
  ['BMFBOVESPA:IBOV', 'IBOV', 'Bovespa · Бразилия', 'country/BR'],
  ['MOEX:IMOEX', 'IMOEX', 'Индекс МосБиржи', 'moscow-exchange'],
];

const FUTURES: readonly SuggestedInstrument[] = [
  ['CME:BTC1!', 'BTC1!', 'Bitcoin · CME', 'crypto/XTVCBTC'],
  ['CME:MBT1!', 'MBT1!', 'Micro Bitcoin · CME', 'crypto/XTVCBTC'],
  ['CME:ETH1!', 'ETH1!', 'Ether · CME', 'crypto/XTVCETH'],
  ['CME:MET1!', 'MET1!', 'Micro Ether · CME', 'crypto/XTVCETH'],
  ['CME:SOL1!', 'SOL1!', 'Solana · CME', 'crypto/XTVCSOL'],
  ['CME:XRP1!', 'XRP1!', 'XRP · CME', 'crypto/XTVCXRP'],
  ['NYMEX:CL1!', 'CL1!', 'Нефть WTI · NYMEX', 'crude-oil'],
  ['NYMEX:BZ1!', 'BZ1!', 'Нефть Brent · NYMEX', 'crude-oil'],
  ['NYMEX:NG1!', 'NG1!', 'Природный газ · NYMEX', 'natural-gas'],
  ['COMEX:GC1!', 'GC1!', 'Золото · COMEX', 'metal/gold'],
  ['COMEX:SI1!', 'SI1!', 'Серебро · COMEX', 'metal/silver'],
  ['COMEX:HG1!', 'HG1!', 'Медь · COMEX', 'metal/copper'],
  ['NYMEX:PL1!', 'PL1!', 'Платина · NYMEX', 'metal/platinum'],
  ['NYMEX:PA1!', 'PA1!', 'Палладий · NYMEX', 'metal/palladium'],
  ['CME_MINI:ES1!', 'ES1!', 'S&P 500 E-mini · CME', 'indices/s-and-p-500'],
  ['CME_MINI:NQ1!', 'NQ1!', 'Nasdaq 100 E-mini · CME', 'indices/nasdaq-100'],
  ['CBOT_MINI:YM1!', 'YM1!', 'Dow Jones E-mini · CBOT', 'indices/dow-30'],
  ['ICEUS:DX1!', 'DX1!', 'Индекс доллара · ICE', 'indices/u-s-dollar-index'],
];

/**
 * The coins, indices and futures that the search suggests. A coin is listed with its trading pair, its ticker and its
 * English name.
 */
export const POPULAR_INSTRUMENTS = {
  crypto: COINS.map((ticker) => [`${ticker}USDT`, ticker, findEnglishCoinName(ticker)] as const),
  index: INDICES,
  futures: FUTURES,
};
