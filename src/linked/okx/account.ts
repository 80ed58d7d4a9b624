/** Fetches the permissions of an OKX key and the holdings of its account. */
import { NEGLIGIBLE_QUANTITY, createHolding, sumUnitsByCoinCode } from '../connection/coins';
import { createBadResponseError } from '../connection/errors';
import {
  toCoinCode,
  parseNumberOrZero,
  parseNonNegativeNumberOrZero,
  type ResponseRow,
  parseResponseRowsOrEmpty,
  getFirstNonEmptyText,
} from '../connection/parse-fields';
import type { SignedFetch, Holding, KeyPermissions } from '../connection/types';
import { fetchFromOkx, createUnavailableProductHandler } from './okx-client';

export const SAVINGS_BALANCE_PATH = '/api/v5/finance/savings/balance';

export async function fetchOkxKeyPermissions(signedFetch: SignedFetch): Promise<KeyPermissions> {
  const [row = {}] = await fetchFromOkx(signedFetch, '/api/v5/account/config');
  const perm = getFirstNonEmptyText(row['perm'])
    .split(',')
    .map((right) => right.trim())
    .filter(Boolean);
  // An empty list of permissions is an invalid response. It must not mean that the key has no permissions, because the
  // key might allow withdrawals.
  if (perm.length === 0) throw createBadResponseError(200);
  const [ip, uid, label] = [
    getFirstNonEmptyText(row['ip']),
    getFirstNonEmptyText(row['uid']),
    getFirstNonEmptyText(row['label']),
  ];
  return { perm, withdraw: perm.includes('withdraw'), trade: perm.includes('trade'), ip, uid, label };
}

async function fetchTradingBalances(signedFetch: SignedFetch): Promise<ResponseRow[]> {
  const details = (await fetchFromOkx(signedFetch, '/api/v5/account/balance', true))[0]?.['details'];
  if (!Array.isArray(details)) throw createBadResponseError(200);
  return parseResponseRowsOrEmpty(details);
}

function getTradingUnits(row: ResponseRow): number {
  return parseNumberOrZero(getFirstNonEmptyText(row['eq'], row['cashBal']));
}

/**
 * Returns the units of each coin, added up over the trading account, the funding account and Simple Earn. OKX reports
 * prices only for the trading account, so the prices of other coins may be missing.
 */
export async function fetchOkxHoldings(signedFetch: SignedFetch): Promise<Holding[]> {
  const [trading, funding, earn] = await Promise.all([
    fetchTradingBalances(signedFetch),
    fetchFromOkx(signedFetch, '/api/v5/asset/balances', true),
    fetchFromOkx(signedFetch, SAVINGS_BALANCE_PATH, true).catch(createUnavailableProductHandler([])),
  ]);
  const units = sumUnitsByCoinCode([
    ...trading.map((row) => [toCoinCode(row['ccy']), getTradingUnits(row)] as const),
    ...funding.map((row) => [toCoinCode(row['ccy']), parseNumberOrZero(row['bal'])] as const),
    ...earn.map((row) => [toCoinCode(row['ccy']), parseNumberOrZero(row['amt'])] as const),
  ]);
  return [...units].flatMap(([code, qty]) => {
    if (!code || Math.abs(qty) <= NEGLIGIBLE_QUANTITY) return [];
    const holding = createHolding(code, qty, `${code}-USDT`);
    const row = trading.find(({ ccy }) => toCoinCode(ccy) === code);
    if (!row || holding.kind === 'cash') return holding;
    const px = getTradingUnits(row) > 0 ? parseNonNegativeNumberOrZero(row['eqUsd']) / getTradingUnits(row) : 0;
    return {
      ...holding,
      px: px || null,
      avg: parseNonNegativeNumberOrZero(row['openAvgPx']) || parseNonNegativeNumberOrZero(row['accAvgPx']) || null,
    };
  });
}
