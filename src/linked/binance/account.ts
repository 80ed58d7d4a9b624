/** Fetches the permissions of a Binance key, and the balances of the account's spot wallet. */
import { recordOrEmpty } from '../../foundation/type-guards';
import { NEGLIGIBLE_QUANTITY, createHolding, sumUnitsByCoinCode } from '../connection/coins';
import { createBadResponseError, isPermanentExchangeRefusal } from '../connection/errors';
import {
  toCoinCode,
  parseNumberOrZero,
  type ResponseRow,
  parseResponseRowsOrEmpty,
  getFirstNonEmptyText,
} from '../connection/parse-fields';
import type { SignedFetch, Holding, KeyPermissions } from '../connection/types';
import { fetchFromBinance } from './binance-client';
import { type PairPrices, getCoinPriceInDollars } from './pairs';

async function fetchAccount(signedFetch: SignedFetch): Promise<ResponseRow> {
  return recordOrEmpty(await fetchFromBinance(signedFetch, '/api/v3/account', 'omitZeroBalances=true'));
}

/**
 * Fetches what a Binance key is allowed to do. Returns null if Binance refuses to tell, as it does for the keys of some
 * brokers. Temporary failures are thrown, because the app must not accept a key that allows withdrawals.
 */
async function fetchKeyRestrictions(signedFetch: SignedFetch): Promise<ResponseRow | null> {
  try {
    const restrictions = recordOrEmpty(await fetchFromBinance(signedFetch, '/sapi/v1/account/apiRestrictions'));
    if (typeof restrictions['enableWithdrawals'] !== 'boolean') throw createBadResponseError(200);
    return restrictions;
  } catch (error) {
    if (isPermanentExchangeRefusal(error)) return null;
    throw error;
  }
}

export async function fetchBinanceKeyPermissions(signedFetch: SignedFetch): Promise<KeyPermissions> {
  const [{ uid }, rights] = await Promise.all([fetchAccount(signedFetch), fetchKeyRestrictions(signedFetch)]);
  const hasRight = (right: string): boolean => rights?.[right] === true;
  return {
    known: rights !== null,
    withdraw: hasRight('enableWithdrawals'),
    trade: ['enableSpotAndMarginTrading', 'enableFutures', 'enableMargin'].some(hasRight),
    ip: hasRight('ipRestrict'),
    uid: getFirstNonEmptyText(uid),
  };
}

/**
 * Coins in Binance Earn have the prefix "LD", as in "LDBTC". Other coins whose codes begin with "LD", such as "LDO",
 * stay unchanged.
 */
function removeEarnPrefix(code: string, px: PairPrices): string {
  return /^LD.{2,}/.test(code) && !getCoinPriceInDollars(code, px) ? code.slice(2) : code;
}

export async function fetchBinanceSpotHoldings(
  signedFetch: SignedFetch,
  prices: PairPrices | Promise<PairPrices> = null,
): Promise<Holding[]> {
  const [{ balances }, px] = await Promise.all([fetchAccount(signedFetch), prices]);
  if (!Array.isArray(balances)) throw createBadResponseError(200);
  const rows = parseResponseRowsOrEmpty(balances)
    .map(
      ({ asset, free, locked }) =>
        [removeEarnPrefix(toCoinCode(asset), px), parseNumberOrZero(free) + parseNumberOrZero(locked)] as const,
    )
    .filter(([code, qty]) => /^[A-Z0-9]{1,20}$/.test(code) && Math.abs(qty) > NEGLIGIBLE_QUANTITY);
  return [...sumUnitsByCoinCode(rows)].map(([code, qty]) => ({
    ...createHolding(code, qty, `${code}USDT`, 'binance'),
    px: getCoinPriceInDollars(code, px) || null,
  }));
}
