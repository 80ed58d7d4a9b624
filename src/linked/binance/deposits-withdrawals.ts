/**
 * Fetches the deposits and withdrawals of the Binance spot wallet. If a key may not read one of the lists, the result
 * says so, and the app infers the missing entries from the balances. Temporary failures are thrown.
 */
import type { EpochMilliseconds } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { sleep } from '../../foundation/time/waiting';
import { createBadResponseError, isPermanentExchangeRefusal, isRateLimited } from '../connection/errors';
import {
  toCoinCode,
  parseNumberOrZero,
  parseNonNegativeNumberOrZero,
  type ResponseRow,
  parseResponseRowsOrEmpty,
  getFirstNonEmptyText,
} from '../connection/parse-fields';
import type { AccountTransfer, SignedFetch } from '../connection/types';
import { fetchFromBinance } from './binance-client';

/** The longest time span of one request. It is slightly shorter than the 90 days that Binance allows. */
const MAX_REQUEST_SPAN = 89 * DAY;
/**
 * The number of time spans, each as long as `MAX_REQUEST_SPAN`, in which the deposits and withdrawals of about a year
 * are fetched.
 */
const REQUEST_COUNT = 4;
const RETRY_DELAY = 1500;
const FUNDING_WALLET = 1;

/** Binance's statuses of deposits that are credited. With status 6, the money can't be withdrawn yet. */
const CREDITED_STATUSES = [1, 6];
/**
 * Statuses of withdrawals that were cancelled, rejected or failed, so that the money is back in the wallet. All other
 * withdrawals are deducted as soon as they are requested.
 */
const REFUSED_STATUSES = [1, 3, 5];

export interface DepositsAndWithdrawals {
  moves: AccountTransfer[];
  refused: AccountTransfer[];
  /** Whether the key may read the deposits. */
  okIn: boolean;
  /** Whether the key may read the withdrawals. */
  okOut: boolean;
  /** Whether the key may read both the deposits and the withdrawals. */
  ok: boolean;
}

/** Parses a UTC time such as "2024-03-05 14:30:00", or a number of milliseconds. Returns 0 for an invalid time. */
export function parseUtcTime(value: unknown): EpochMilliseconds {
  const text = getFirstNonEmptyText(value);
  if (/^\d+$/.test(text)) return Number(text);
  return /^\d{4}-\d\d-\d\d \d\d:\d\d/.test(text) ? Date.parse(`${text.replace(' ', 'T')}Z`) || 0 : 0;
}

export function buildTimeRangeQuery(from: EpochMilliseconds, to: EpochMilliseconds): string {
  return `startTime=${Math.floor(from)}&endTime=${Math.floor(to)}`;
}

/** Removes duplicates and incomplete entries, and those outside the time span. */
export function selectValidTransfers(
  transfers: readonly AccountTransfer[],
  since: EpochMilliseconds,
  until: EpochMilliseconds,
): AccountTransfer[] {
  const sound = transfers.filter(({ code, qty, ts }) => code && qty > 0 && ts > 0 && since <= ts && ts <= until);
  return [...new Map(sound.map((move) => [move.kind + move.id, move])).values()];
}

/**
 * Fetches a list of deposits or withdrawals, and leaves out those of the funding wallet. Returns null if the key may
 * not read the list.
 */
async function fetchList(signedFetch: SignedFetch, path: string, query: string): Promise<ResponseRow[] | null> {
  try {
    const body = await fetchFromBinance(signedFetch, path, query).catch(async (error: unknown) => {
      if (!isRateLimited(error)) throw error;
      await sleep(RETRY_DELAY);
      return fetchFromBinance(signedFetch, path, query);
    });
    if (!Array.isArray(body)) throw createBadResponseError(200);
    return parseResponseRowsOrEmpty(body).filter(({ walletType }) => parseNumberOrZero(walletType) !== FUNDING_WALLET);
  } catch (error) {
    if (isPermanentExchangeRefusal(error)) return null;
    throw error;
  }
}

function parseDeposit({ id, txId, insertTime, coin, amount }: ResponseRow): AccountTransfer {
  return {
    id: `d${getFirstNonEmptyText(id, txId, insertTime)}`,
    ts: parseUtcTime(insertTime),
    code: toCoinCode(coin),
    kind: 'in',
    qty: parseNonNegativeNumberOrZero(amount),
    fee: 0,
  };
}

/**
 * Dates a withdrawal to its request, because the balance changes then and not when the network has confirmed the
 * transfer.
 */
function parseWithdrawal({
  id,
  txId,
  applyTime,
  completeTime,
  coin,
  amount,
  transactionFee,
}: ResponseRow): AccountTransfer {
  const ts = parseUtcTime(applyTime) || parseUtcTime(completeTime);
  return {
    id: `w${getFirstNonEmptyText(id, txId, applyTime)}`,
    ts,
    code: toCoinCode(coin),
    kind: 'out',
    qty: parseNonNegativeNumberOrZero(amount),
    fee: parseNonNegativeNumberOrZero(transactionFee),
  };
}

function hasStatus(states: readonly number[], { status }: ResponseRow): boolean {
  return states.includes(parseNumberOrZero(status));
}

/**
 * Combines deposits and withdrawals into one result. If the withdrawals can't be read, the deposits are left out, too,
 * because the portfolio would otherwise keep money that was withdrawn. Corrections of the balance then replace the
 * missing entries.
 */
function combineLists(
  all: readonly AccountTransfer[],
  refused: readonly AccountTransfer[],
  { okIn, okOut }: Pick<DepositsAndWithdrawals, 'okIn' | 'okOut'>,
): DepositsAndWithdrawals {
  return {
    moves: all.filter(({ kind }) => okOut || kind === 'out'),
    refused: [...refused],
    okIn,
    okOut,
    ok: okIn && okOut,
  };
}

/**
 * Fetches the deposits and withdrawals between `since` and `until`. Those more than 89 days before `until` are left
 * out, because Binance limits the time span of a request.
 */
export async function fetchDepositsAndWithdrawalsWithin89Days(
  signedFetch: SignedFetch,
  since: EpochMilliseconds,
  until: EpochMilliseconds,
): Promise<DepositsAndWithdrawals> {
  const from = Math.max(since, until - MAX_REQUEST_SPAN);
  const query = `${buildTimeRangeQuery(from, until)}&limit=1000`;
  const [deposits, withdrawals] = await Promise.all([
    fetchList(signedFetch, '/sapi/v1/capital/deposit/hisrec', query),
    fetchList(signedFetch, '/sapi/v1/capital/withdraw/history', query),
  ]);
  const all = [
    ...(deposits ?? []).filter((row) => hasStatus(CREDITED_STATUSES, row)).map(parseDeposit),
    ...(withdrawals ?? []).filter((row) => !hasStatus(REFUSED_STATUSES, row)).map(parseWithdrawal),
  ];
  const refused = (withdrawals ?? []).filter((row) => hasStatus(REFUSED_STATUSES, row)).map(parseWithdrawal);
  return combineLists(selectValidTransfers(all, from, until), selectValidTransfers(refused, from, until), {
    okIn: deposits !== null,
    okOut: withdrawals !== null,
  });
}

/**
 * Fetches the deposits and withdrawals of about a year before `until`. The result's `from` is the beginning of this
 * time.
 */
export async function fetchYearOfDepositsAndWithdrawals(
  signedFetch: SignedFetch,
  until: EpochMilliseconds,
): Promise<DepositsAndWithdrawals & { from: EpochMilliseconds }> {
  const read: DepositsAndWithdrawals[] = [];
  for (let k = 0; k < REQUEST_COUNT; k++) {
    const part = await fetchDepositsAndWithdrawalsWithin89Days(
      signedFetch,
      until - (k + 1) * MAX_REQUEST_SPAN,
      until - k * MAX_REQUEST_SPAN,
    );
    read.push(part);
    if (k === 0 && !part.okIn && !part.okOut) break;
  }
  const from = until - REQUEST_COUNT * MAX_REQUEST_SPAN;
  const whole = (list: (part: DepositsAndWithdrawals) => AccountTransfer[]): AccountTransfer[] =>
    selectValidTransfers(read.flatMap(list), from, until);
  return {
    ...combineLists(
      whole((part) => part.moves),
      whole((part) => part.refused),
      { okIn: read.every(({ okIn }) => okIn), okOut: read.every(({ okOut }) => okOut) },
    ),
    from,
  };
}
