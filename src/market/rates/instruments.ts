/**
 * The currencies and currency pairs that the user can choose as an instrument or an asset. Their names are Russian
 * phrases to translate.
 */
import { NON_DOLLAR_FIATS } from './catalog';
import type { QuoteItem } from '../types';

/** Stablecoins and the euro. Their price is the average of all exchanges that list `pair`, the pair against USDT. */
export const STABLECOIN_INSTRUMENTS: readonly (readonly [pair: string, ticker: string, name: string])[] = [
  ['USDCUSDT', 'USDC', 'USD Coin'],
  ['USTCUSDT', 'USTC', 'TerraClassicUSD'],
  ['FDUSDUSDT', 'FDUSD', 'First Digital USD'],
  ['DAIUSDT', 'DAI', 'Dai'],
  ['USDEUSDT', 'USDE', 'Ethena USDe'],
  ['TUSDUSDT', 'TUSD', 'TrueUSD'],
  ['EURUSDT', 'EUR', 'Евро'],
  ['EURCUSDT', 'EURC', 'Euro Coin'],
];

export const USDT_INSTRUMENT: Readonly<QuoteItem> = {
  src: 'tv',
  sym: 'KRAKEN:USDTUSD',
  alt: ['COINBASE:USDTUSD', 'BITSTAMP:USDTUSD'],
  yf: 'USDT-USD',
  name: 'USDT / USD',
  sub: 'KRAKEN:USDTUSD · TradingView',
  sub2: 'Tether / доллар США',
  type: 'currency',
  cur: 'USD',
  logo: 'crypto/XTVCUSDT',
};

/** Currency pairs and the dollar index, with their TradingView tickers. */
export const CURRENCY_PAIRS: readonly (readonly [ticker: string, short: string, name: string, logo: string])[] = [
  ['FX_IDC:USDRUB', 'USDRUB', 'Доллар США / рубль', 'country/US'],
  ['FX_IDC:EURRUB', 'EURRUB', 'Евро / рубль', 'country/EU'],
  ['FX_IDC:CNYRUB', 'CNYRUB', 'Юань / рубль', 'country/CN'],
  ['FX:EURUSD', 'EURUSD', 'Евро / доллар США', 'country/EU'],
  ['FX:GBPUSD', 'GBPUSD', 'Фунт / доллар США', 'country/GB'],
  ['FX:USDJPY', 'USDJPY', 'Доллар США / иена', 'country/JP'],
  ['FX:USDCHF', 'USDCHF', 'Доллар США / франк', 'country/CH'],
  ['FX_IDC:USDCNY', 'USDCNY', 'Доллар США / юань', 'country/CN'],
  ['FX_IDC:USDTRY', 'USDTRY', 'Доллар США / лира', 'country/TR'],
  ['FX_IDC:USDKZT', 'USDKZT', 'Доллар США / тенге', 'country/KZ'],
  ['FX_IDC:USDBYN', 'USDBYN', 'Доллар США / белорусский рубль', 'country/BY'],
  ['FX_IDC:USDUAH', 'USDUAH', 'Доллар США / гривна', 'country/UA'],
  ['FX_IDC:USDAED', 'USDAED', 'Доллар США / дирхам', 'country/AE'],
  ['FX_IDC:USDGEL', 'USDGEL', 'Доллар США / лари', 'country/GE'],
  ['FX_IDC:USDAMD', 'USDAMD', 'Доллар США / драм', 'country/AM'],
  ['FX:AUDUSD', 'AUDUSD', 'Австралийский доллар / доллар США', 'country/AU'],
  ['FX:USDCAD', 'USDCAD', 'Доллар США / канадский доллар', 'country/CA'],
  ['TVC:DXY', 'DXY', 'Индекс доллара', 'indices/u-s-dollar-index'],
];

/**
 * Currencies other than the US dollar that can be held as an asset. The ticker of their price is "FX_IDC:" + code +
 * "USD".
 */
export const HOLDABLE_CURRENCIES: readonly (readonly [code: string, name: string])[] = NON_DOLLAR_FIATS.map(
  ({ code, name }) => [code, name],
);
