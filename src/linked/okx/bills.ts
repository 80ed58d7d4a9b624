/**
 * Reads sub-account transfers, staking and P2P orders from the entries of OKX's funding account. They count as deposits
 * and withdrawals, not as income or loss.
 */
import { toCoinCode, parseNumberOrZero, type ResponseRow, getFirstNonEmptyText } from '../connection/parse-fields';
import type { AccountTransfer } from '../connection/types';

const SUB_ACCOUNT = { in: 'Перевод с другого субсчёта', out: 'Перевод на другой субсчёт' };
const STAKING = { in: 'Стейкинг', out: 'Стейкинг' };
const P2P = { in: 'P2P', out: 'P2P' };

/**
 * The notes that the diary shows for entries of the funding account, by OKX's number for the entry's type. The P2P
 * types stand for orders that are placed, fulfilled or cancelled.
 */
const NOTES_BY_TYPE = new Map([
  ...['20', '21', '22', '23'].map((type) => [type, SUB_ACCOUNT] as const),
  ...['80', '82'].map((type) => [type, STAKING] as const),
  ...['116', '117', '118'].map((type) => [type, P2P] as const),
]);

export function parseFundingAccountBill(bill: ResponseRow): AccountTransfer[] {
  const notes = NOTES_BY_TYPE.get(getFirstNonEmptyText(bill['type']));
  const [code, change] = [toCoinCode(bill['ccy']), parseNumberOrZero(bill['balChg'])];
  if (!notes || !code || !change) return [];
  const kind = change > 0 ? 'in' : 'out';
  const id = `b${getFirstNonEmptyText(bill['billId'], bill['ts'])}`;
  return [{ id, ts: parseNumberOrZero(bill['ts']), code, kind, qty: Math.abs(change), fee: 0, note: notes[kind] }];
}
