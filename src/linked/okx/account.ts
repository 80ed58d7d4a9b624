/** An OKX key's rights, and what its account holds. */
import { EPS, hold, totals } from '../link/coins';
import { badAnswer } from '../link/errors';
import { codeOf, numberOf, positive, type Row, rowsOf, textOf } from '../link/fields';
import type { SignedFetch, Holding, KeyPermissions } from '../link/types';
import { get, orNone } from './get';

export const SAVINGS = '/api/v5/finance/savings/balance';

export async function check(ask: SignedFetch): Promise<KeyPermissions> {
  const [row = {}] = await get(ask, '/api/v5/account/config');
  const perm = textOf(row['perm'])
    .split(',')
    .map((right) => right.trim())
    .filter(Boolean);
  // Rights that weren't told aren't none: the key might withdraw.
  if (perm.length === 0) throw badAnswer(200);
  const [ip, uid, label] = [textOf(row['ip']), textOf(row['uid']), textOf(row['label'])];
  return { perm, withdraw: perm.includes('withdraw'), trade: perm.includes('trade'), ip, uid, label };
}

async function tradingAccount(ask: SignedFetch): Promise<Row[]> {
  const details = (await get(ask, '/api/v5/account/balance', true))[0]?.['details'];
  if (!Array.isArray(details)) throw badAnswer(200);
  return rowsOf(details);
}

function tradingUnits(row: Row): number {
  return numberOf(textOf(row['eq'], row['cashBal']));
}

/** The trading account, the funding account and Simple Earn together. Only the first knows prices. */
export async function holdings(ask: SignedFetch): Promise<Holding[]> {
  const [trading, funding, earn] = await Promise.all([
    tradingAccount(ask),
    get(ask, '/api/v5/asset/balances', true),
    get(ask, SAVINGS, true).catch(orNone([])),
  ]);
  const units = totals([
    ...trading.map((row) => [codeOf(row['ccy']), tradingUnits(row)] as const),
    ...funding.map((row) => [codeOf(row['ccy']), numberOf(row['bal'])] as const),
    ...earn.map((row) => [codeOf(row['ccy']), numberOf(row['amt'])] as const),
  ]);
  return [...units].flatMap(([code, qty]) => {
    if (!code || Math.abs(qty) <= EPS) return [];
    const holding = hold(code, qty, `${code}-USDT`);
    const row = trading.find(({ ccy }) => codeOf(ccy) === code);
    if (!row || holding.kind === 'cash') return holding;
    const px = tradingUnits(row) > 0 ? positive(row['eqUsd']) / tradingUnits(row) : 0;
    return { ...holding, px: px || null, avg: positive(row['openAvgPx']) || positive(row['accAvgPx']) || null };
  });
}
