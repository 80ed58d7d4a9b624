/**
 * Fetches transfers between the Binance spot wallet and the user's other wallets on Binance. If the account belongs to
 * a broker, also fetches transfers between it and the broker's other accounts.
 */
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { DAY } from '../../foundation/time/durations';
import { recordOrEmpty } from '../../foundation/type-guards';
import { getExchangeErrorCode, isPermanentExchangeRefusal } from '../connection/errors';
import {
  toCoinCode,
  parseNonNegativeNumberOrZero,
  type ResponseRow,
  parseResponseRowsOrEmpty,
  getFirstNonEmptyText,
} from '../connection/parse-fields';
import { runJobsUntilFailure } from '../connection/rate-limit';
import type { AccountTransfer, SignedFetch } from '../connection/types';
import { fetchFromBinance } from './binance-client';
import { buildTimeRangeQuery, parseUtcTime, selectValidTransfers } from './deposits-withdrawals';

const MAX_SPAN_DAYS = 30;
const MAX_SPANS = 24;
/** Older transfers between wallets aren't requested, because Binance returns only those of the last half year. */
const MAX_WALLET_TRANSFER_AGE = 179 * DAY;
const PAGE = 100;
const MAX_PAGES = 10;

type Kind = AccountTransfer['kind'];

const WALLET_TRANSFER_TYPES: readonly (readonly [type: string, kind: Kind, note: string])[] = [
  ['MAIN_UMFUTURE', 'out', 'Перевод на фьючерсы'],
  ['UMFUTURE_MAIN', 'in', 'Перевод с фьючерсов'],
  ['MAIN_CMFUTURE', 'out', 'Перевод на фьючерсы'],
  ['CMFUTURE_MAIN', 'in', 'Перевод с фьючерсов'],
  ['MAIN_FUNDING', 'out', 'Перевод в кошелёк Funding'],
  ['FUNDING_MAIN', 'in', 'Перевод из кошелька Funding'],
  ['MAIN_MARGIN', 'out', 'Перевод на маржинальный счёт'],
  ['MARGIN_MAIN', 'in', 'Перевод с маржинального счёта'],
];

const BROKER_TRANSFERS = {
  out: {
    type: 2,
    side: 'fromAccountType',
    master: 'Перевод на основной счёт брокера',
    other: 'Перевод на другой субсчёт',
  },
  in: {
    type: 1,
    side: 'toAccountType',
    master: 'Перевод с основного счёта брокера',
    other: 'Перевод с другого субсчёта',
  },
} as const;

/**
 * For each list of transfers, the time at which it was refused. A refused list isn't requested again for a day. "sub"
 * are the transfers between accounts, "uni" those between wallets.
 */
export type RefusedLists = Partial<Record<'sub' | 'uni', EpochMilliseconds>>;

/**
 * Splits a time span into spans that are short enough for a single request. Returns their query parameters, newest
 * first, for at most about two years.
 */
function createTimeRangeQueries(since: EpochMilliseconds, until: EpochMilliseconds): string[] {
  const spans: string[] = [];
  for (let to = until; to > since && spans.length < MAX_SPANS; to -= MAX_SPAN_DAYS * DAY)
    spans.push(buildTimeRangeQuery(Math.max(since, to - MAX_SPAN_DAYS * DAY), to));
  return spans;
}

async function fetchBrokerTransfers(signedFetch: SignedFetch, kind: Kind, span: string): Promise<AccountTransfer[]> {
  const { type, side, master, other } = BROKER_TRANSFERS[kind];
  const rows = parseResponseRowsOrEmpty(
    await fetchFromBinance(
      signedFetch,
      '/sapi/v1/sub-account/transfer/subUserHistory',
      `type=${type}&${span}&limit=500`,
    ),
  );
  return rows
    .filter(
      (row) =>
        getFirstNonEmptyText(row['status'], 'SUCCESS') === 'SUCCESS' &&
        getFirstNonEmptyText(row[side], 'SPOT') === 'SPOT',
    )
    .map(({ tranId, time, asset, qty, counterParty }) => ({
      id: `s${getFirstNonEmptyText(tranId, time)}`,
      ts: parseUtcTime(time),
      code: toCoinCode(asset),
      kind,
      qty: parseNonNegativeNumberOrZero(qty),
      fee: 0,
      note: getFirstNonEmptyText(counterParty, 'master') === 'master' ? master : other,
    }));
}

async function fetchWalletTransfers(
  signedFetch: SignedFetch,
  [type, kind, note]: (typeof WALLET_TRANSFER_TYPES)[number],
  span: string,
): Promise<AccountTransfer[]> {
  const rows: ResponseRow[] = [];
  for (let page = 1; page <= MAX_PAGES && rows.length === (page - 1) * PAGE; page++) {
    const body = await fetchFromBinance(
      signedFetch,
      '/sapi/v1/asset/transfer',
      `type=${type}&${span}&size=${PAGE}&current=${page}`,
    );
    rows.push(...parseResponseRowsOrEmpty(recordOrEmpty(body)['rows']));
  }
  return rows
    .filter(({ status }) => getFirstNonEmptyText(status, 'CONFIRMED') === 'CONFIRMED')
    .map(({ tranId, timestamp, asset, amount }) => ({
      id: `u${getFirstNonEmptyText(tranId, timestamp)}`,
      ts: parseUtcTime(timestamp),
      code: toCoinCode(asset),
      kind,
      qty: parseNonNegativeNumberOrZero(amount),
      fee: 0,
      note,
    }));
}

/**
 * Fetches the transfers between accounts and those between wallets. In the result, `okSub` is false if the transfers
 * between accounts can't be read, and `okUni` if those between wallets can't. Temporary failures are thrown.
 */
export async function fetchInternalTransfers(
  signedFetch: SignedFetch,
  since: EpochMilliseconds,
  until: EpochMilliseconds,
  refusedLists: RefusedLists = {},
) {
  const found: AccountTransfer[] = [];

  /**
   * Requests a list of transfers and adds them to `found`. Returns false if Binance refuses access to the list, or has
   * refused it within the last day.
   */
  async function readList(
    list: keyof RefusedLists,
    from: EpochMilliseconds,
    read: (span: string) => Promise<AccountTransfer[]>,
  ): Promise<boolean> {
    if (!isOlderThan(refusedLists[list], DAY)) return false;
    try {
      for (const span of createTimeRangeQueries(from, until)) found.push(...(await read(span)));
      return true;
    } catch (error) {
      if (!isPermanentExchangeRefusal(error) && getExchangeErrorCode(error) !== 'denied') throw error;
      refusedLists[list] = Date.now();
      return false;
    }
  }

  // Incoming transfers are only used if the outgoing ones can be read too.
  const okSub =
    (await readList('sub', since, (span) => fetchBrokerTransfers(signedFetch, 'out', span))) &&
    (await readList('sub', since, (span) => fetchBrokerTransfers(signedFetch, 'in', span)));
  const earliest = Math.max(since, until - MAX_WALLET_TRANSFER_AGE);
  const types = await runJobsUntilFailure(WALLET_TRANSFER_TYPES, 2, (type) =>
    readList('uni', earliest, (span) => fetchWalletTransfers(signedFetch, type, span)),
  );
  const okUni = types.every(Boolean);
  return {
    moves: selectValidTransfers(found, since, until).toSorted((a, b) => a.ts - b.ts),
    okSub,
    okUni,
    ok: okSub && okUni,
  };
}
