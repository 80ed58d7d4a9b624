/** Reads an OKX account: its holdings, spot trades, conversions, deposits and withdrawals. */
import type { AccountConnection, EpochMilliseconds } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { sleep } from '../../foundation/time/waiting';
import {
  toCoinCode,
  parseNumberOrZero,
  parseNonNegativeNumberOrZero,
  type ResponseRow,
  getFirstNonEmptyText,
} from '../connection/parse-fields';
import { getNextSyncPeriodStart, MAX_TRANSIT_TIME } from '../connection/account-connection';
import type { AccountTransfer, SignedFetch, LinkedAccountSnapshot, Trade } from '../connection/types';
import { fetchOkxHoldings } from './account';
import { parseFundingAccountBills } from './bills';
import { fetchFromOkx, createUnavailableProductHandler } from './okx-client';

/** How far back OKX returns spot trades. */
export const OKX_TRADES_MAX_AGE = 90 * DAY;
/** Trades that are more recent than this can be fetched from a faster endpoint. */
const RECENT_TRADES_SPAN = 2.5 * DAY;
const PAGE = 100;
/**
 * The time between two pages of a list. OKX allows 5 requests per second for the list of older trades, and 6 for each
 * list of the funding account.
 */
const PAGE_DELAY = 220;
/** For the list of recent trades, OKX allows 30 requests per second. */
const RECENT_TRADES_PAGE_DELAY = 40;

interface OkxList {
  path: string;
  /** The field whose value identifies the next page. */
  cursor: string;
  maxPages: number;
  /** The delay before each further page, in milliseconds. */
  pageDelay: number;
}

interface LoadedPages {
  rows: ResponseRow[];
  /**
   * The time from which the list is complete, if the maximum number of pages was reached. Undefined if nothing is
   * missing.
   */
  cutAt?: EpochMilliseconds;
}

const getTime = (row: ResponseRow): EpochMilliseconds => parseNumberOrZero(row['ts']);
const getSide = (row: ResponseRow): Trade['side'] => (row['side'] === 'sell' ? 'sell' : 'buy');

/** Fetches the entries of a list since a moment, newest first, but at most `maxPages` pages. */
async function fetchPages(
  signedFetch: SignedFetch,
  { path, cursor, maxPages, pageDelay }: OkxList,
  since: EpochMilliseconds,
): Promise<LoadedPages> {
  const rows: ResponseRow[] = [];
  for (let read = 1, after = ''; ; read++) {
    const page = await fetchFromOkx(signedFetch, path + after);
    const kept = page.filter((row) => getTime(row) > since);
    rows.push(...kept);
    const last = page.at(-1);
    if (!last || page.length < PAGE || kept.length < page.length) return { rows };
    if (read >= maxPages) return { rows, cutAt: getTime(last) };
    after = `&after=${encodeURIComponent(getFirstNonEmptyText(last[cursor]))}`;
    await sleep(pageDelay);
  }
}

function parseFill(row: ResponseRow): Trade[] {
  const [base, quote, ...derivative] = getFirstNonEmptyText(row['instId']).split('-');
  const [qty, px] = [parseNonNegativeNumberOrZero(row['fillSz']), parseNonNegativeNumberOrZero(row['fillPx'])];
  if (!base || !quote || derivative.length > 0 || !qty || !px) return [];
  const id = `f${getFirstNonEmptyText(row['tradeId'], row['billId'])}-${base}${quote}`;
  // OKX reports fees as negative amounts.
  const fee = 0 - parseNumberOrZero(row['fee']);
  return [{ id, ts: getTime(row), base, quote, side: getSide(row), qty, px, fee, feeCcy: toCoinCode(row['feeCcy']) }];
}

function parseConversion(row: ResponseRow): Trade[] {
  const [base, quote] = [toCoinCode(row['baseCcy']), toCoinCode(row['quoteCcy'])];
  const [qty, paid] = [
    parseNonNegativeNumberOrZero(row['fillBaseSz']),
    parseNonNegativeNumberOrZero(row['fillQuoteSz']),
  ];
  if (getFirstNonEmptyText(row['state'], 'fullyFilled') !== 'fullyFilled' || !base || !quote || !qty || !paid)
    return [];
  const id = `c${getFirstNonEmptyText(row['tradeId'])}`;
  return [
    { id, ts: getTime(row), base, quote, side: getSide(row), qty, px: paid / qty, fee: 0, feeCcy: '', convert: true },
  ];
}

/** The states of credited deposits. OKX credits a deposit before it reaches its final state, "2". */
const CREDITED_STATES = new Set(['1', '2']);
/**
 * States of withdrawals that were cancelled or failed, so that the money is back. All other withdrawals are deducted as
 * soon as they are requested.
 */
const REFUSED_STATES = new Set(['-1', '-2']);

const hasState = (states: ReadonlySet<string>, row: ResponseRow): boolean =>
  states.has(getFirstNonEmptyText(row['state']));

function parseMove(row: ResponseRow, kind: AccountTransfer['kind']): AccountTransfer[] {
  const code = toCoinCode(row['ccy']);
  const qty = parseNonNegativeNumberOrZero(row['amt']);
  if (!code || !qty) return [];
  const [letter, own, fee] =
    kind === 'in' ? ['d', row['depId'], 0] : ['w', row['wdId'], parseNonNegativeNumberOrZero(row['fee'])];
  return [{ id: letter + getFirstNonEmptyText(own, row['txId'], row['ts']), ts: getTime(row), code, kind, qty, fee }];
}

type Events = Pick<LinkedAccountSnapshot, 'trades' | 'moves' | 'refused'>;

/**
 * Fetches the account's trades, deposits and withdrawals since a moment. `lastWholeReading` is when the whole history
 * was last read, or 0 if it is being read now. The result's `from` is later than `since` if one of the lists was too
 * long to be read completely.
 */
async function fetchHistory(
  signedFetch: SignedFetch,
  since: EpochMilliseconds,
  lastWholeReading: EpochMilliseconds,
): Promise<Events & { from: EpochMilliseconds }> {
  const start = Math.floor(since);
  const fillsPath = Date.now() - since < RECENT_TRADES_SPAN ? 'fills' : 'fills-history';
  // Late deposits and refused withdrawals have the time at which they were requested, so the span begins earlier.
  const sent = lastWholeReading ? since - MAX_TRANSIT_TIME : since;
  const ofAssets = (name: string, from = since): Promise<LoadedPages> =>
    fetchPages(
      signedFetch,
      {
        path: `/api/v5/asset/${name}?limit=${PAGE}&before=${Math.floor(from)}`,
        cursor: 'ts',
        maxPages: 50,
        pageDelay: PAGE_DELAY,
      },
      from,
    );
  const lists = await Promise.all([
    fetchPages(
      signedFetch,
      {
        path: `/api/v5/trade/${fillsPath}?instType=SPOT&limit=${PAGE}&begin=${start}`,
        cursor: 'billId',
        maxPages: 100,
        pageDelay: fillsPath === 'fills' ? RECENT_TRADES_PAGE_DELAY : PAGE_DELAY,
      },
      since,
    ),
    ofAssets('convert/history').catch(createUnavailableProductHandler<LoadedPages>({ rows: [] })),
    ofAssets('deposit-history', sent),
    ofAssets('withdrawal-history', sent),
  ]);
  // OKX keeps bills for a month, and some native hosts don't allow the request. Without them, the changes are recorded
  // as corrections. An earlier version of the app or of the host may have done so this month, so these bills are read
  // again. Those from before the last reading of the whole history are left out, because its balances include them.
  const billed = Math.max(sent, Math.min(since, lastWholeReading));
  const bills = await ofAssets('bills', billed).catch(createUnavailableProductHandler<LoadedPages>({ rows: [] }));
  const [fills, conversions, deposits, withdrawals] = lists;
  const moves = [
    ...deposits.rows.filter((row) => hasState(CREDITED_STATES, row)).flatMap((row) => parseMove(row, 'in')),
    ...withdrawals.rows.filter((row) => !hasState(REFUSED_STATES, row)).flatMap((row) => parseMove(row, 'out')),
  ];
  return {
    trades: [...fills.rows.flatMap(parseFill), ...conversions.rows.flatMap(parseConversion)],
    moves: [...moves, ...parseFundingAccountBills(bills.rows, moves)],
    refused: withdrawals.rows.filter((row) => hasState(REFUSED_STATES, row)).flatMap((row) => parseMove(row, 'out')),
    from: Math.max(...lists.map(({ cutAt = since }) => cutAt)),
  };
}

/**
 * Replaces event times later than `at`, the time at which the reading of the account began, by `at`. Such times occur
 * when the device's clock is slow, or when something happens during the reading. The events can't be left out, because
 * the balances may already include them.
 */
function limitToTime<Event extends { ts: EpochMilliseconds }>(
  at: EpochMilliseconds,
  events: readonly Event[] = [],
): Event[] {
  return events.map((event) => (event.ts > at ? { ...event, ts: at } : event));
}

export async function fetchOkxSnapshot(
  signedFetch: SignedFetch,
  readAt: EpochMilliseconds,
  isWholeHistory: boolean,
  connection: AccountConnection,
): Promise<LinkedAccountSnapshot> {
  const lastWholeReading = isWholeHistory ? 0 : parseNonNegativeNumberOrZero(connection.since);
  const start = isWholeHistory ? readAt - OKX_TRADES_MAX_AGE : getNextSyncPeriodStart(connection);
  // The balances are read first, because a trade made in between would otherwise be in the balances but not in the
  // history.
  const held = await fetchOkxHoldings(signedFetch);
  const events = start > 0 ? await fetchHistory(signedFetch, start, lastWholeReading) : null;
  const read = {
    at: readAt,
    holdings: held,
    trades: limitToTime(readAt, events?.trades),
    moves: limitToTime(readAt, events?.moves),
    refused: events?.refused ?? [],
  };
  return isWholeHistory ? { ...read, deep: isWholeHistory, from: events?.from, movesOk: true } : read;
}
