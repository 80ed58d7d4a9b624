/**
 * Reads bank transfers, sub-account transfers, staking and P2P orders from the entries of OKX's funding account. They
 * count as deposits and withdrawals, not as income or loss.
 */
import { DAY } from '../../foundation/time/durations';
import { FIAT_CODES } from '../connection/coins';
import { toCoinCode, parseNumberOrZero, type ResponseRow, getFirstNonEmptyText } from '../connection/parse-fields';
import type { AccountTransfer } from '../connection/types';

const SUB_ACCOUNT = { in: 'Перевод с другого субсчёта', out: 'Перевод на другой субсчёт' };
const STAKING = { in: 'Стейкинг', out: 'Стейкинг' };
const P2P = { in: 'P2P', out: 'P2P' };

/**
 * The notes that the diary shows for entries of the funding account, by OKX's number for the entry's type. Staking
 * includes Jumpstart, Simple Earn with a fixed term, and BTC staking. What the coins earn there has other types. The
 * P2P types stand for orders that are placed, fulfilled or cancelled.
 */
const NOTES_BY_TYPE = new Map([
  ...['20', '21', '22', '23'].map((type) => [type, SUB_ACCOUNT] as const),
  ...['78', '80', '82', '124', '339', '340', '341', '342', '348', '349'].map((type) => [type, STAKING] as const),
  ...['116', '117', '118'].map((type) => [type, P2P] as const),
]);

/** OKX's numbers for deposits, withdrawals, and withdrawals that were cancelled, so that the money is back. */
const DEPOSIT_AND_WITHDRAWAL_TYPES: ReadonlySet<string> = new Set(['1', '2', '13']);

/**
 * The greatest difference between the times that OKX's two lists give for the same transfer. One list has the time of
 * the request, and the other the time at which the balance changed. OKX may check the transfer in between.
 */
const MAX_TIME_DIFFERENCE = 2 * DAY;

const isNationalCurrency = (code: string): boolean => code === 'USD' || FIAT_CODES.has(code);

function parseBill(bill: ResponseRow): AccountTransfer[] {
  const type = getFirstNonEmptyText(bill['type']);
  const [code, change] = [toCoinCode(bill['ccy']), parseNumberOrZero(bill['balChg'])];
  if (!code || !change) return [];
  const kind = change > 0 ? 'in' : 'out';
  const id = `b${getFirstNonEmptyText(bill['billId'], bill['ts'])}`;
  const transfer = { id, ts: parseNumberOrZero(bill['ts']), code, kind, qty: Math.abs(change), fee: 0 } as const;
  const notes = NOTES_BY_TYPE.get(type);
  const isReturnedStake = notes === STAKING && kind === 'in';
  if (notes) return [{ ...transfer, note: notes[kind], ...(isReturnedStake && { isReturnedStake }) }];
  return DEPOSIT_AND_WITHDRAWAL_TYPES.has(type) && isNationalCurrency(code) ? [transfer] : [];
}

/**
 * Returns the entries that count as deposits and withdrawals. `listed` are the account's deposits and withdrawals that
 * OKX lists elsewhere. That list has no bank transfers, but may have national currencies sent by other users of OKX.
 * Each of those hides its own entry, which is the nearest one with the same amount. A transfer whose own entry is too
 * old to be in `bills` hides none.
 */
export function parseFundingAccountBills(
  bills: readonly ResponseRow[],
  listed: readonly AccountTransfer[],
): AccountTransfer[] {
  const transfers = new Set(bills.flatMap(parseBill));
  for (const { code, kind, qty, ts } of listed) {
    const [nearest] = [...transfers]
      .filter((other) => !other.note && other.code === code && other.kind === kind && other.qty === qty)
      .filter((other) => Math.abs(other.ts - ts) <= MAX_TIME_DIFFERENCE)
      .toSorted((a, b) => Math.abs(a.ts - ts) - Math.abs(b.ts - ts));
    if (nearest) transfers.delete(nearest);
  }
  return [...transfers];
}
