/**
 * Assets that coin exchanges don't list: shares, metals and national currencies, in the form in which the app stores
 * them.
 */
import { findInstrumentByTicker } from '../../server/simulated/instruments';

interface ListedAsset {
  tv: string;
  cur: string;
  tvType: 'stock' | 'forex' | 'commodity';
  /** The currency's code, if the asset is a national currency. */
  money?: string;
}

const createShare = (tv: string, cur: string): ListedAsset => ({ tv, cur, tvType: 'stock' });
const createMetal = (tv: string): ListedAsset => ({ tv, cur: 'USD', tvType: 'commodity' });
const createCurrency = (code: string): ListedAsset => ({
  tv: `FX_IDC:${code}USD`,
  cur: 'USD',
  tvType: 'forex',
  money: code,
});

export const LISTED_ASSETS: Readonly<Record<string, ListedAsset | undefined>> = {
  AAPL: createShare('NASDAQ:AAPL', 'USD'),
  NFLX: createShare('NASDAQ:NFLX', 'USD'),
  SBER: createShare('MOEX:SBER', 'RUB'),
  SHEL: createShare('LSE:SHEL', 'GBX'),
  SAP: createShare('XETR:SAP', 'EUR'),
  GOLD: createMetal('TVC:GOLD'),
  SILVER: createMetal('TVC:SILVER'),
  RUB: createCurrency('RUB'),
  EUR: createCurrency('EUR'),
  GBP: createCurrency('GBP'),
  KZT: createCurrency('KZT'),
  PLN: createCurrency('PLN'),
  AZN: createCurrency('AZN'),
};

export const isCurrency = (asset: string): boolean => Boolean(LISTED_ASSETS[asset]?.money);

/**
 * Returns the currency in which the asset's price is given. For a national currency this is the currency itself. Prices
 * of British shares are quoted in pence and given in pounds.
 */
export function getQuoteCurrency(asset: string): string {
  const { money: own, cur = 'USD' } = LISTED_ASSETS[asset] ?? {};
  return own ?? (cur === 'GBX' ? 'GBP' : cur);
}

/** The splits of the shares in `LISTED_ASSETS`. At the time `at`, each share became `ratio` shares. */
export const SHARE_SPLITS = Object.entries(LISTED_ASSETS).flatMap(([asset, share]) => {
  const split = share && findInstrumentByTicker(share.tv)?.split;
  return split ? [{ asset, ...split }] : [];
});
