/** The spot trades, conversions, deposits and withdrawals of an OKX account. */
import type { EpochMilliseconds } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { pause } from '../../foundation/time/waiting';
import { toCoinCode, parseNumberOrZero, parseNonNegativeNumber, type ResponseRow, toText } from '../link/parse-fields';
import { MAX_TRANSIT_TIME } from '../link/link';
import type { AccountMove, SignedFetch, LinkedAccountSnapshot, Trade } from '../link/types';
import { holdings } from './account';
import { parseBill } from './bills';
import { get, fallbackIfRefused } from './get';

/** How far back OKX gives spot trades. */
export const SPAN = 90 * DAY;
/** The latest trades have a quicker path of their own. */
const RECENT = 2.5 * DAY;
const PAGE = 100;
const GAP_MS = 220;

interface List {
  path: string;
  /** The field by which the next page is asked for. */
  cursor: string;
  /** So many pages are read without a pause, and so many at all. */
  quick: number;
  most: number;
}

interface Pages {
  rows: ResponseRow[];
  /** The list goes on beyond the last page that was read: it is whole only from this moment on. */
  cutAt?: EpochMilliseconds;
}

const momentOf = (row: ResponseRow): EpochMilliseconds => parseNumberOrZero(row['ts']);
const sideOf = (row: ResponseRow): Trade['side'] => (row['side'] === 'sell' ? 'sell' : 'buy');

/** The newest first, down to `since`. */
async function pagesDown(
  ask: SignedFetch,
  { path, cursor, quick, most }: List,
  since: EpochMilliseconds,
): Promise<Pages> {
  const rows: ResponseRow[] = [];
  for (let read = 1, after = ''; ; read++) {
    const page = await get(ask, path + after);
    const kept = page.filter((row) => momentOf(row) > since);
    rows.push(...kept);
    const last = page.at(-1);
    if (!last || page.length < PAGE || kept.length < page.length) return { rows };
    if (read >= most) return { rows, cutAt: momentOf(last) };
    after = `&after=${encodeURIComponent(toText(last[cursor]))}`;
    if (read >= quick) await pause(GAP_MS);
  }
}

function fill(row: ResponseRow): Trade[] {
  const [base, quote, ...derivative] = toText(row['instId']).split('-');
  const [qty, px] = [parseNonNegativeNumber(row['fillSz']), parseNonNegativeNumber(row['fillPx'])];
  if (!base || !quote || derivative.length > 0 || !qty || !px) return [];
  const id = `f${toText(row['tradeId'], row['billId'])}-${base}${quote}`;
  // A fee that was charged is told as an amount below zero.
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

/** OKX credits a deposit before it calls it successful. */
const CREDITED = new Set(['1', '2']);
/** A withdrawal has left the balance as soon as it is asked for. Cancelled or failed, its money is back. */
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

/** `from` is `since`, unless a list was too long to be read back to it. */
async function history(
  ask: SignedFetch,
  since: EpochMilliseconds,
  deep: boolean,
): Promise<Events & { from: EpochMilliseconds }> {
  const start = Math.floor(since);
  const fillsPath = Date.now() - since < RECENT ? 'fills' : 'fills-history';
  // A deposit that has waited, or a withdrawal that is refused at last, stands at the moment when it was sent.
  const sent = deep ? since : since - MAX_TRANSIT_TIME;
  const ofAssets = (name: string, from = since): Promise<Pages> =>
    pagesDown(
      ask,
      {
        path: `/api/v5/asset/${name}?limit=${PAGE}&before=${Math.floor(from)}`,
        cursor: 'ts',
        quick: deep ? 0 : 5,
        most: 50,
      },
      from,
    );
  const lists = await Promise.all([
    pagesDown(
      ask,
      {
        path: `/api/v5/trade/${fillsPath}?instType=SPOT&limit=${PAGE}&begin=${start}`,
        cursor: 'billId',
        quick: deep ? 0 : 20,
        most: 100,
      },
      since,
    ),
    ofAssets('convert/history').catch(fallbackIfRefused<Pages>({ rows: [] })),
    ofAssets('deposit-history', sent),
    ofAssets('withdrawal-history', sent),
  ]);
  // OKX keeps these for a month, and some hosts don't ask for them: they only tell what a change was.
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

/** The balances hold what has happened by now, also when the device's clock is behind and calls it the future. */
function upTo<Event extends { ts: EpochMilliseconds }>(at: EpochMilliseconds, events: readonly Event[] = []): Event[] {
  return events.map((event) => (event.ts > at ? { ...event, ts: at } : event));
}

export async function snapshot(
  ask: SignedFetch,
  at: EpochMilliseconds,
  deep: boolean,
  since: EpochMilliseconds,
): Promise<LinkedAccountSnapshot> {
  const start = deep ? at - SPAN : since;
  // Not at once: a trade that came between would be in the balances alone.
  const held = await holdings(ask);
  const events = start > 0 ? await history(ask, start, deep) : null;
  const read = {
    at,
    holdings: held,
    trades: upTo(at, events?.trades),
    moves: upTo(at, events?.moves),
    refused: events?.refused ?? [],
  };
  return deep ? { ...read, deep, from: events?.from, movesOk: true } : read;
}
