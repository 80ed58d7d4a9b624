/** What people hold here that no coin exchange lists, as the app's form stores it: shares of four exchanges, metals and money. */
import { findByTicker } from '../../server/simulated/instruments';

interface Listed {
  tv: string;
  cur: string;
  tvType: 'stock' | 'forex' | 'commodity';
  /** It is money itself. */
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

/** The money that a price is in: pence are pounds. */
export function quotedIn(asset: string): string {
  const { money: own, cur = 'USD' } = SHARES[asset] ?? {};
  return own ?? (cur === 'GBX' ? 'GBP' : cur);
}

/** Of the shares that one share became so many of. */
export const SPLITS = Object.entries(SHARES).flatMap(([asset, share]) => {
  const split = share && findByTicker(share.tv)?.split;
  return split ? [{ asset, ...split }] : [];
});
