/** Test data for linked portfolios: snapshots of accounts, and fake exchanges with prepared responses. */
import { createEmptyDiary } from '../diary/document/document';
import { computeDiaryOn } from '../diary/fixture';
import type { AccountConnection, Diary } from '../diary/types';
import { DAY } from '../foundation/time/durations';
import { createHolding } from './connection/coins';
import type {
  AccountTransfer,
  ExchangeResponse,
  SignedFetch,
  Holding,
  LinkedAccountSnapshot,
  Trade,
} from './connection/types';

/** Returns noon in the device's time zone, `n` days after 1 January 2026, in milliseconds since 1970. */
export const getNoonOfDay = (n: number): number => new Date(2026, 0, 1, 12).getTime() + n * DAY;

export type LinkedDiary = Diary & { api: AccountConnection };

export function createLinkedDiary(ex: string, connection: Partial<AccountConnection> = {}): LinkedDiary {
  const doc = createEmptyDiary();
  return { ...doc, settings: { ...doc.settings, pfKind: 'api' }, api: { ex, hint: 'ab…cd', ...connection } };
}

const PRICES: Readonly<Record<string, number>> = { BTC: 100, ETH: 10, OKB: 50 };

function createHoldings(units: Readonly<Record<string, number>>): Holding[] {
  return Object.entries(units).map(([code, qty]) => {
    const holding = createHolding(code, qty, `${code}USDT`);
    return { ...holding, px: holding.px ?? PRICES[code] ?? null };
  });
}

export function createTrade(id: string, ts: number, more: Partial<Trade> = {}): Trade {
  return { id, ts, base: 'BTC', quote: 'USDT', side: 'buy', qty: 1, px: 80, fee: 0, feeCcy: '', ...more };
}

export function createMove(id: string, ts: number, code: string, qty: number, fee = 0): AccountTransfer {
  return { id, ts, code, kind: qty > 0 ? 'in' : 'out', qty: Math.abs(qty), fee };
}

export function createSnapshot(
  at: number,
  units: Record<string, number>,
  more: Partial<LinkedAccountSnapshot> = {},
): LinkedAccountSnapshot {
  return { at, holdings: createHoldings(units), trades: [], moves: [], ...more };
}

export function createFullSnapshot(
  at: number,
  units: Record<string, number>,
  more: Partial<LinkedAccountSnapshot> = {},
): LinkedAccountSnapshot {
  return createSnapshot(at, units, { deep: true, from: at - 90 * DAY, movesOk: true, ...more });
}

export const computeLedger = (doc: Diary) => computeDiaryOn(doc, '2030-01-01').ledger;

export type Reply = (query: URLSearchParams) => unknown;

export class HttpReply {
  constructor(
    readonly status: number,
    readonly json: unknown = null,
  ) {}
}

/**
 * Creates a fake exchange whose responses are chosen by the end of the request's path. An `HttpReply` is returned with
 * its status, and an error is thrown.
 */
export function createFakeExchange(
  replies: Readonly<Record<string, Reply>>,
  wrap: (body: unknown) => unknown = (body) => body,
) {
  const asked: string[] = [];
  const signedFetch: SignedFetch = async ({ path: full, query = '' }): Promise<ExchangeResponse> => {
    const [path = '', own = query] = full.split('?');
    asked.push(`${path}?${own}`);
    const reply = Object.entries(replies).find(([end]) => path.endsWith(end))?.[1];
    const body = reply ? reply(new URLSearchParams(own)) : [];
    if (body instanceof Error) throw body;
    return body instanceof HttpReply ? body : { status: 200, json: wrap(body) };
  };
  return { ask: signedFetch, asked: (part: string) => asked.filter((request) => request.includes(part)) };
}

export const createFakeOkx = (replies: Readonly<Record<string, Reply>>) =>
  createFakeExchange({ 'account/balance': () => [{ details: [] }], ...replies }, (data) => ({ code: '0', data }));
