/** The spot trades, conversions, deposits and withdrawals of an OKX account. */
import type { Ms } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { pause } from '../../foundation/time/waiting';
import { codeOf, numberOf, positive, type Row, textOf } from '../link/fields';
import { LONGEST_TRANSIT } from '../link/link';
import type { AccountMove, SignedFetch, Snapshot, Trade } from '../link/types';
import { holdings } from './account';
import { ofBill } from './bills';
import { get, orNone } from './get';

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
  rows: Row[];
  /** The list goes on beyond the last page that was read: it is whole only from this moment on. */
  cutAt?: Ms;
}

const momentOf = (row: Row): Ms => numberOf(row['ts']);
const sideOf = (row: Row): Trade['side'] => (row['side'] === 'sell' ? 'sell' : 'buy');

/** The newest first, down to `since`. */
async function pagesDown(ask: SignedFetch, { path, cursor, quick, most }: List, since: Ms): Promise<Pages> {
  const rows: Row[] = [];
  for (let read = 1, after = ''; ; read++) {
    const page = await get(ask, path + after);
    const kept = page.filter((row) => momentOf(row) > since);
    rows.push(...kept);
    const last = page.at(-1);
    if (!last || page.length < PAGE || kept.length < page.length) return { rows };
    if (read >= most) return { rows, cutAt: momentOf(last) };
    after = `&after=${encodeURIComponent(textOf(last[cursor]))}`;
    if (read >= quick) await pause(GAP_MS);
  }
}

function fill(row: Row): Trade[] {
  const [base, quote, ...derivative] = textOf(row['instId']).split('-');
  const [qty, px] = [positive(row['fillSz']), positive(row['fillPx'])];
  if (!base || !quote || derivative.length > 0 || !qty || !px) return [];
  const id = `f${textOf(row['tradeId'], row['billId'])}-${base}${quote}`;
  // A fee that was charged is told as an amount below zero.
  const fee = 0 - numberOf(row['fee']);
  return [{ id, ts: momentOf(row), base, quote, side: sideOf(row), qty, px, fee, feeCcy: codeOf(row['feeCcy']) }];
}

function conversion(row: Row): Trade[] {
  const [base, quote] = [codeOf(row['baseCcy']), codeOf(row['quoteCcy'])];
  const [qty, paid] = [positive(row['fillBaseSz']), positive(row['fillQuoteSz'])];
  if (textOf(row['state'], 'fullyFilled') !== 'fullyFilled' || !base || !quote || !qty || !paid) return [];
  const id = `c${textOf(row['tradeId'])}`;
  return [
    { id, ts: momentOf(row), base, quote, side: sideOf(row), qty, px: paid / qty, fee: 0, feeCcy: '', convert: true },
  ];
}

/** OKX credits a deposit before it calls it successful. */
const CREDITED = new Set(['1', '2']);
/** A withdrawal has left the balance as soon as it is asked for. Cancelled or failed, its money is back. */
const REFUSED = new Set(['-1', '-2']);

const isIn = (states: ReadonlySet<string>, row: Row): boolean => states.has(textOf(row['state']));

function move(row: Row, kind: AccountMove['kind']): AccountMove[] {
  const code = codeOf(row['ccy']);
  const qty = positive(row['amt']);
  if (!code || !qty) return [];
  const [letter, own, fee] = kind === 'in' ? ['d', row['depId'], 0] : ['w', row['wdId'], positive(row['fee'])];
  return [{ id: letter + textOf(own, row['txId'], row['ts']), ts: momentOf(row), code, kind, qty, fee }];
}

type Events = Pick<Snapshot, 'trades' | 'moves' | 'refused'>;

/** `from` is `since`, unless a list was too long to be read back to it. */
async function history(ask: SignedFetch, since: Ms, deep: boolean): Promise<Events & { from: Ms }> {
  const start = Math.floor(since);
  const fillsPath = Date.now() - since < RECENT ? 'fills' : 'fills-history';
  // A deposit that has waited, or a withdrawal that is refused at last, stands at the moment when it was sent.
  const sent = deep ? since : since - LONGEST_TRANSIT;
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
    ofAssets('convert/history').catch(orNone<Pages>({ rows: [] })),
    ofAssets('deposit-history', sent),
    ofAssets('withdrawal-history', sent),
  ]);
  // OKX keeps these for a month, and some hosts don't ask for them: they only tell what a change was.
  const bills = await ofAssets('bills').catch(orNone<Pages>({ rows: [] }));
  const [fills, conversions, deposits, withdrawals] = lists;
  return {
    trades: [...fills.rows.flatMap(fill), ...conversions.rows.flatMap(conversion)],
    moves: [
      ...deposits.rows.filter((row) => isIn(CREDITED, row)).flatMap((row) => move(row, 'in')),
      ...withdrawals.rows.filter((row) => !isIn(REFUSED, row)).flatMap((row) => move(row, 'out')),
      ...bills.rows.flatMap(ofBill),
    ],
    refused: withdrawals.rows.filter((row) => isIn(REFUSED, row)).flatMap((row) => move(row, 'out')),
    from: Math.max(...lists.map(({ cutAt = since }) => cutAt)),
  };
}

/** The balances hold what has happened by now, also when the device's clock is behind and calls it the future. */
function upTo<Event extends { ts: Ms }>(at: Ms, events: readonly Event[] = []): Event[] {
  return events.map((event) => (event.ts > at ? { ...event, ts: at } : event));
}

export async function snapshot(ask: SignedFetch, at: Ms, deep: boolean, since: Ms): Promise<Snapshot> {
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
