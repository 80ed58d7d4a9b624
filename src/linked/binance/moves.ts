/**
 * Deposits and withdrawals of the spot wallet. A list that Binance refuses to a key is told by a flag, so that the
 * history can place what it can't see; a failure that passes is thrown.
 */
import type { Ms } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { pause } from '../../foundation/time/waiting';
import { badAnswer, isRefusal, isRateLimited } from '../link/errors';
import { codeOf, numberOf, positive, type Row, rowsOf, textOf } from '../link/fields';
import type { AccountMove, SignedFetch } from '../link/types';
import { get } from './get';

/** The longest span of one request, and how many of them a whole history has. */
const WINDOW = 89 * DAY;
const WINDOWS = 4;
const RETRY_MS = 1500;
const FUNDING_WALLET = 1;

/** A deposit is credited before it may be withdrawn again. */
const CREDITED = [1, 6];
/** A withdrawal has left the balance as soon as it is asked for. Cancelled, rejected or failed, its money is back. */
const REFUSED = [1, 3, 5];

export interface Moves {
  moves: AccountMove[];
  refused: AccountMove[];
  /** The deposits could be read, the withdrawals, and both. */
  okIn: boolean;
  okOut: boolean;
  ok: boolean;
}

/** Binance writes some moments as "2024-03-05 14:30:00", in UTC. 0 for what is none. */
export function utc(value: unknown): Ms {
  const text = textOf(value);
  if (/^\d+$/.test(text)) return Number(text);
  return /^\d{4}-\d\d-\d\d \d\d:\d\d/.test(text) ? Date.parse(`${text.replace(' ', 'T')}Z`) || 0 : 0;
}

export function spanQuery(from: Ms, to: Ms): string {
  return `startTime=${Math.floor(from)}&endTime=${Math.floor(to)}`;
}

/** Each move once, and only what has a coin, an amount and a moment in the span. */
export function within(all: readonly AccountMove[], since: Ms, until: Ms): AccountMove[] {
  const sound = all.filter(({ code, qty, ts }) => code && qty > 0 && ts > 0 && since <= ts && ts <= until);
  return [...new Map(sound.map((move) => [move.kind + move.id, move])).values()];
}

/** Null when it is refused. */
async function list(ask: SignedFetch, path: string, query: string): Promise<Row[] | null> {
  try {
    const body = await get(ask, path, query).catch(async (error: unknown) => {
      if (!isRateLimited(error)) throw error;
      await pause(RETRY_MS);
      return get(ask, path, query);
    });
    if (!Array.isArray(body)) throw badAnswer(200);
    return rowsOf(body).filter(({ walletType }) => numberOf(walletType) !== FUNDING_WALLET);
  } catch (error) {
    if (isRefusal(error)) return null;
    throw error;
  }
}

function deposit({ id, txId, insertTime, coin, amount }: Row): AccountMove {
  return {
    id: `d${textOf(id, txId, insertTime)}`,
    ts: utc(insertTime),
    code: codeOf(coin),
    kind: 'in',
    qty: positive(amount),
    fee: 0,
  };
}

/** It stands where the balance fell, not where the network completed it. */
function withdrawal({ id, txId, applyTime, completeTime, coin, amount, transactionFee }: Row): AccountMove {
  const ts = utc(applyTime) || utc(completeTime);
  return {
    id: `w${textOf(id, txId, applyTime)}`,
    ts,
    code: codeOf(coin),
    kind: 'out',
    qty: positive(amount),
    fee: positive(transactionFee),
  };
}

function isIn(states: readonly number[], { status }: Row): boolean {
  return states.includes(numberOf(status));
}

/** Deposits without their withdrawals would add money that has left unseen: the corrections show both instead. */
function told(
  all: readonly AccountMove[],
  refused: readonly AccountMove[],
  { okIn, okOut }: Pick<Moves, 'okIn' | 'okOut'>,
): Moves {
  return {
    moves: all.filter(({ kind }) => okOut || kind === 'out'),
    refused: [...refused],
    okIn,
    okOut,
    ok: okIn && okOut,
  };
}

export async function moves(ask: SignedFetch, since: Ms, until: Ms): Promise<Moves> {
  const from = Math.max(since, until - WINDOW);
  const query = `${spanQuery(from, until)}&limit=1000`;
  const [deposits, withdrawals] = await Promise.all([
    list(ask, '/sapi/v1/capital/deposit/hisrec', query),
    list(ask, '/sapi/v1/capital/withdraw/history', query),
  ]);
  const all = [
    ...(deposits ?? []).filter((row) => isIn(CREDITED, row)).map(deposit),
    ...(withdrawals ?? []).filter((row) => !isIn(REFUSED, row)).map(withdrawal),
  ];
  const refused = (withdrawals ?? []).filter((row) => isIn(REFUSED, row)).map(withdrawal);
  return told(within(all, from, until), within(refused, from, until), {
    okIn: deposits !== null,
    okOut: withdrawals !== null,
  });
}

export async function movesDeep(ask: SignedFetch, at: Ms): Promise<Moves & { from: Ms }> {
  const read: Moves[] = [];
  for (let k = 0; k < WINDOWS; k++) {
    const part = await moves(ask, at - (k + 1) * WINDOW, at - k * WINDOW);
    read.push(part);
    if (k === 0 && !part.okIn && !part.okOut) break;
  }
  const from = at - WINDOWS * WINDOW;
  const whole = (list: (part: Moves) => AccountMove[]): AccountMove[] => within(read.flatMap(list), from, at);
  return {
    ...told(
      whole((part) => part.moves),
      whole((part) => part.refused),
      { okIn: read.every(({ okIn }) => okIn), okOut: read.every(({ okOut }) => okOut) },
    ),
    from,
  };
}
