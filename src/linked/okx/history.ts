/** Reads an OKX account: its holdings, spot trades, conversions, deposits and withdrawals. */
import type { EpochMilliseconds } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { pause } from '../../foundation/time/waiting';
import { toCoinCode, parseNumberOrZero, parseNonNegativeNumber, type ResponseRow, toText } from '../link/parse-fields';
import { MAX_TRANSIT_TIME } from '../link/link';
import type { AccountMove, SignedFetch, LinkedAccountSnapshot, Trade } from '../link/types';
import { holdings } from './account';
import { parseBill } from './bills';
import { get, fallbackIfRefused } from './get';

/** How far back OKX returns spot trades. */
export const SPAN = 90 * DAY;
/** More recent trades have a faster endpoint. */
const RECENT = 2.5 * DAY;
const PAGE = 100;
const GAP_MS = 220;

interface List {
  path: string;
  /** The field whose value identifies the next page. */
  cursor: string;
  /** How many pages are fetched without a delay, and how many at most. */
  quick: number;
  most: number;
}

interface Pages {
  rows: ResponseRow[];
  /** Set if there are more pages than the limit: the list is only complete from this time on. */
  cutAt?: EpochMilliseconds;
}

const momentOf = (row: ResponseRow): EpochMilliseconds => parseNumberOrZero(row['ts']);
const sideOf = (row: ResponseRow): Trade['side'] => (row['side'] === 'sell' ? 'sell' : 'buy');

/** Fetches the entries since a moment, newest first. */
async function pagesDown(
  signedFetch: SignedFetch,
  { path, cursor, quick: pagesWithoutDelay, most: maxPages }: List,
  since: EpochMilliseconds,
): Promise<Pages> {
  const rows: ResponseRow[] = [];
  for (let read = 1, after = ''; ; read++) {
    const page = await get(signedFetch, path + after);
    const kept = page.filter((row) => momentOf(row) > since);
    rows.push(...kept);
    const last = page.at(-1);
    if (!last || page.length < PAGE || kept.length < page.length) return { rows };
    if (read >= maxPages) return { rows, cutAt: momentOf(last) };
    after = `&after=${encodeURIComponent(toText(last[cursor]))}`;
    if (read >= pagesWithoutDelay) await pause(GAP_MS);
  }
}

function fill(row: ResponseRow): Trade[] {
  const [base, quote, ...derivative] = toText(row['instId']).split('-');
  const [qty, px] = [parseNonNegativeNumber(row['fillSz']), parseNonNegativeNumber(row['fillPx'])];
  if (!base || !quote || derivative.length > 0 || !qty || !px) return [];
  const id = `f${toText(row['tradeId'], row['billId'])}-${base}${quote}`;
  // OKX reports fees as negative amounts.
  const fee = 0 - parseNumberOrZero(row['fee']);
  return [{ id, ts: momentOf(row), base, quote, side: sideOf(row), qty, px, fee, feeCcy: toCoinCode(row['feeCcy']) }];
}

function conversion(row: ResponseRow): Trade[] {
  const [base, quote] = [toCoinCode(row['baseCcy']), toCoinCode(row['quoteCcy'])];
  const [qty, paid] = [parseNonNegativeNumber(row['fillBaseSz']), parseNonNegativeNumber(row['fillQuoteSz'])];
  if (toText(row['state'], 'fullyFilled') !== 'fullyFilled' || !base || !quote || !qty || !paid) return [];
  const id = `c${toText(row['tradeId'])}`;
  return [
    { id, ts: momentOf(row), base, quote, side: sideOf(row), qty, px: paid / qty, fee: 0, feeCcy: '', convert: true },
  ];
}

/** OKX credits deposits before their final state. */
const CREDITED = new Set(['1', '2']);
/**
 * States of withdrawals that were cancelled or failed, so that the money is back. All other withdrawals are deducted as
 * soon as they are requested.
 */
const REFUSED = new Set(['-1', '-2']);

const isIn = (states: ReadonlySet<string>, row: ResponseRow): boolean => states.has(toText(row['state']));

function move(row: ResponseRow, kind: AccountMove['kind']): AccountMove[] {
  const code = toCoinCode(row['ccy']);
  const qty = parseNonNegativeNumber(row['amt']);
  if (!code || !qty) return [];
  const [letter, own, fee] =
    kind === 'in' ? ['d', row['depId'], 0] : ['w', row['wdId'], parseNonNegativeNumber(row['fee'])];
  return [{ id: letter + toText(own, row['txId'], row['ts']), ts: momentOf(row), code, kind, qty, fee }];
}

type Events = Pick<LinkedAccountSnapshot, 'trades' | 'moves' | 'refused'>;

/** Fetches the events since a moment. `from` is later than that if a list was too long to be read completely. */
async function history(
  signedFetch: SignedFetch,
  since: EpochMilliseconds,
  isWholeHistory: boolean,
): Promise<Events & { from: EpochMilliseconds }> {
  const start = Math.floor(since);
  const fillsPath = Date.now() - since < RECENT ? 'fills' : 'fills-history';
  // Late deposits and refused withdrawals have the time at which they were requested, so the span begins earlier.
  const sent = isWholeHistory ? since : since - MAX_TRANSIT_TIME;
  const ofAssets = (name: string, from = since): Promise<Pages> =>
    pagesDown(
      signedFetch,
      {
        path: `/api/v5/asset/${name}?limit=${PAGE}&before=${Math.floor(from)}`,
        cursor: 'ts',
        quick: isWholeHistory ? 0 : 5,
        most: 50,
      },
      from,
    );
  const lists = await Promise.all([
    pagesDown(
      signedFetch,
      {
        path: `/api/v5/trade/${fillsPath}?instType=SPOT&limit=${PAGE}&begin=${start}`,
        cursor: 'billId',
        quick: isWholeHistory ? 0 : 20,
        most: 100,
      },
      since,
    ),
    ofAssets('convert/history').catch(fallbackIfRefused<Pages>({ rows: [] })),
    ofAssets('deposit-history', sent),
    ofAssets('withdrawal-history', sent),
  ]);
  // OKX keeps bills for a month, and some native hosts don't allow the request. Without them, the changes are recorded
  // as corrections.
  const bills = await ofAssets('bills').catch(fallbackIfRefused<Pages>({ rows: [] }));
  const [fills, conversions, deposits, withdrawals] = lists;
  return {
    trades: [...fills.rows.flatMap(fill), ...conversions.rows.flatMap(conversion)],
    moves: [
      ...deposits.rows.filter((row) => isIn(CREDITED, row)).flatMap((row) => move(row, 'in')),
      ...withdrawals.rows.filter((row) => !isIn(REFUSED, row)).flatMap((row) => move(row, 'out')),
      ...bills.rows.flatMap(parseBill),
    ],
    refused: withdrawals.rows.filter((row) => isIn(REFUSED, row)).flatMap((row) => move(row, 'out')),
    from: Math.max(...lists.map(({ cutAt = since }) => cutAt)),
  };
}

/**
 * Moves events from the future to the time of the reading. They are already in the balances; the device's clock may be
 * slow.
 */
function upTo<Event extends { ts: EpochMilliseconds }>(at: EpochMilliseconds, events: readonly Event[] = []): Event[] {
  return events.map((event) => (event.ts > at ? { ...event, ts: at } : event));
}

export async function snapshot(
  signedFetch: SignedFetch,
  at: EpochMilliseconds,
  isWholeHistory: boolean,
  since: EpochMilliseconds,
): Promise<LinkedAccountSnapshot> {
  const start = isWholeHistory ? at - SPAN : since;
  // The balances are read first, because a trade made in between would otherwise be in the balances but not in the
  // history.
  const held = await holdings(signedFetch);
  const events = start > 0 ? await history(signedFetch, start, isWholeHistory) : null;
  const read = {
    at,
    holdings: held,
    trades: upTo(at, events?.trades),
    moves: upTo(at, events?.moves),
    refused: events?.refused ?? [],
  };
  return isWholeHistory ? { ...read, deep: isWholeHistory, from: events?.from, movesOk: true } : read;
}
