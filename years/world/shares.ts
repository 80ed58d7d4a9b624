/**
 * Assets that coin exchanges don't list: shares, metals and national currencies, in the form in which the app stores
 * them.
 */
import { findByTicker } from '../../server/simulated/instruments';

interface Listed {
  tv: string;
  cur: string;
  tvType: 'stock' | 'forex' | 'commodity';
  /** The currency's code, if the asset is a national currency. */
  money?: string;
}

const share = (tv: string, cur: string): Listed => ({ tv, cur, tvType: 'stock' });
const metal = (tv: string): Listed => ({ tv, cur: 'USD', tvType: 'commodity' });
const money = (code: string): Listed => ({ tv: `FX_IDC:${code}USD`, cur: 'USD', tvType: 'forex', money: code });

export const SHARES: Readonly<Record<string, Listed | undefined>> = {
  AAPL: share('NASDAQ:AAPL', 'USD'),
  NFLX: share('NASDAQ:NFLX', 'USD'),
  SBER: share('MOEX:SBER', 'RUB'),
  SHEL: share('LSE:SHEL', 'GBX'),
  SAP: share('XETR:SAP', 'EUR'),
  GOLD: metal('TVC:GOLD'),
  SILVER: metal('TVC:SILVER'),
  RUB: money('RUB'),
  EUR: money('EUR'),
  GBP: money('GBP'),
  KZT: money('KZT'),
  PLN: money('PLN'),
  AZN: money('AZN'),
};

export const isMoney = (asset: string): boolean => Boolean(SHARES[asset]?.money);

/** The currency of the asset's price. British shares are quoted in pence, which count as pounds. */
export function quotedIn(asset: string): string {
  const { money: own, cur = 'USD' } = SHARES[asset] ?? {};
  return own ?? (cur === 'GBX' ? 'GBP' : cur);
}

/** Each share became `ratio` shares. */
export const SPLITS = Object.entries(SHARES).flatMap(([asset, share]) => {
  const split = share && findByTicker(share.tv)?.split;
  return split ? [{ asset, ...split }] : [];
});
