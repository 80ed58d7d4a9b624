/** Two devices read one account over an unreliable connection and merge their diaries. */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { createTestBackup } from '../account/merge/fixture';
import { mergeBackups } from '../account/merge/merge';
import { deepCopy } from '../foundation/helpers';
import { DAY, HOUR } from '../foundation/time/durations';
import { fetchBinanceSnapshot } from './binance/snapshot';
import {
  getNoonOfDay,
  createFakeExchange,
  computeLedger,
  createLinkedDiary,
  type LinkedDiary,
  createFakeOkx,
  type Reply,
} from './fixture';
import { applyAccountSnapshot } from './history/apply-snapshot';
import { ExchangeAccountError } from './connection/errors';
import { hasMixedHistoryReadings, shouldReadWholeHistory } from './connection/account-connection';
import type { SignedFetch } from './connection/types';
import { fetchOkxSnapshot } from './okx/okx-snapshot';

const PAIRS = [
  ['BTC', 'USDT', 100],
  ['ETH', 'USDT', 10],
  ['ETH', 'BTC', 0.1],
] as const;
const prices = new Map(PAIRS.map(([base, quote, px]) => [base + quote, px]));

/** A simulated exchange account. Each trade, deposit and withdrawal changes its balances. */
class Account {
  now = getNoonOfDay(0);
  readonly units: Record<string, number> = { USDT: 500, BTC: 2, ETH: 5 };
  readonly trades: {
    id: number;
    ts: number;
    base: string;
    quote: string;
    buy: boolean;
    qty: number;
    px: number;
    fee: number;
  }[] = [];
  readonly moves: { id: number; ts: number; coin: string; amount: number; fee: number }[] = [];
  private made = 0;

  add(code: string, change: number): void {
    this.units[code] = (this.units[code] ?? 0) + change;
  }

  /**
   * Returns the quantity for the next event, which is about `share` of the coin's balance. Each event has a different
   * quantity, so that two wrongly recorded events can't cancel each other out.
   */
  private part(code: string, share: number): number {
    return (this.units[code] ?? 0) * (share + ++this.made / 9973);
  }

  trade([base, quote, px]: (typeof PAIRS)[number], buy: boolean, share: number): void {
    const qty = buy ? this.part(quote, share) / px : this.part(base, share);
    const fee = qty * px * 0.001;
    this.add(base, buy ? qty : -qty);
    this.add(quote, (buy ? -qty : qty) * px - fee);
    this.trades.push({ id: this.made, ts: this.now, base, quote, buy, qty, px, fee });
  }

  move(coin: string, share: number): void {
    const amount = this.part(coin, Math.abs(share)) * Math.sign(share);
    const fee = amount < 0 ? -amount / 100 : 0;
    this.add(coin, amount - fee);
    this.moves.push({ id: this.made, ts: this.now, coin, amount, fee });
  }

  asOkx(): SignedFetch {
    const moves =
      (sign: number): Reply =>
      () =>
        this.moves
          .filter(({ amount }) => amount * sign > 0)
          .toReversed()
          .map(({ id, ts, coin, amount, fee }) => ({
            txId: id,
            ts,
            ccy: coin,
            amt: amount * sign,
            fee,
            state: '2',
          }));
    const fills: Reply = () =>
      this.trades.toReversed().map(({ id, ts, base, quote, buy, qty, px, fee }) => ({
        tradeId: id,
        ts,
        instId: `${base}-${quote}`,
        side: buy ? 'buy' : 'sell',
        fillSz: qty,
        fillPx: px,
        fee: -fee,
        feeCcy: quote,
      }));
    const details = () => [{ details: Object.entries(this.units).map(([ccy, eq]) => ({ ccy, eq })) }];
    return createFakeOkx({
      'account/balance': details,
      fills,
      'fills-history': fills,
      'deposit-history': moves(1),
      'withdrawal-history': moves(-1),
    }).ask;
  }

  asBinance(): SignedFetch {
    const moves =
      (sign: number): Reply =>
      () =>
        this.moves
          .filter(({ amount }) => amount * sign > 0)
          .map(({ id, ts, coin, amount, fee }) => ({
            id,
            insertTime: ts,
            applyTime: ts,
            coin,
            amount: amount * sign,
            transactionFee: fee,
            status: 6,
          }));
    return createFakeExchange({
      'v3/account': () => ({ balances: Object.entries(this.units).map(([asset, free]) => ({ asset, free })) }),
      myTrades: (query) =>
        this.trades
          .filter(({ id, base, quote }) => base + quote === query.get('symbol') && id >= Number(query.get('fromId')))
          .map(({ id, ts, quote, buy, qty, px, fee }) => ({
            id,
            time: ts,
            isBuyer: buy,
            qty,
            price: px,
            commission: fee,
            commissionAsset: quote,
          })),
      hisrec: moves(1),
      'withdraw/history': moves(-1),
    }).ask;
  }
}

/**
 * Reads the account and applies the result to the diary. `history` requests the whole history. The request with the
 * index `failing` times out.
 */
async function sync(doc: LinkedDiary, account: Account, history = false, failing = -1): Promise<void> {
  const { api: connection } = doc;
  const answer = connection.ex === 'okx' ? account.asOkx() : account.asBinance();
  let asked = 0;
  const signedFetch: SignedFetch = (request) =>
    asked++ === failing ? Promise.reject(new ExchangeAccountError('', 'timeout')) : answer(request);
  const deep = history || shouldReadWholeHistory(connection) || hasMixedHistoryReadings(doc, connection);
  const at = ++account.now;
  const reading =
    connection.ex === 'okx'
      ? fetchOkxSnapshot(signedFetch, at, deep, connection)
      : fetchBinanceSnapshot({ signedFetch, prices }, connection, at, deep);
  const snapshot = await reading.catch((error: unknown) =>
    error instanceof ExchangeAccountError ? null : Promise.reject(error),
  );
  if (!snapshot) return;
  applyAccountSnapshot(doc, connection, snapshot);
  snapshot.commit?.(connection);
  connection.lastOk = at;
}

const share = fc.integer({ min: 1, max: 8 }).map((tenths) => tenths / 10);
const coin = fc.constantFrom('USDT', 'BTC', 'ETH');
const device = fc.constantFrom(0, 1);
const step = fc.record({
  wait: fc.constantFrom(1, HOUR, 2 * DAY + HOUR),
  what: fc.oneof(
    fc.record({ is: fc.constant('trade'), pair: fc.constantFrom(...PAIRS), buy: fc.boolean(), share }),
    fc.record({ is: fc.constant('move'), coin, out: fc.boolean(), share }),
    fc.record({ is: fc.constant('unseen'), coin, out: fc.boolean() }),
    fc.record({
      is: fc.constant('sync'),
      device,
      history: fc.constantFrom(false, false, true),
      failing: fc.integer({ min: -12, max: 12 }),
    }),
    fc.record({ is: fc.constant('merge'), device }),
  ),
});

test.each(['okx', 'binance'])(
  '%s: the diary ends with the account’s quantities and has each event once',
  async (ex) => {
    await fc.assert(
      fc.asyncProperty(fc.array(step, { minLength: 8, maxLength: 30 }), async (steps) => {
        const account = new Account();
        let agreed = { ...createLinkedDiary(ex), pfId: 'main' } as LinkedDiary;
        let devices = [deepCopy(agreed), deepCopy(agreed)] as const;
        const meet = (first: 0 | 1): void => {
          agreed = deepCopy(
            mergeBackups(
              createTestBackup(agreed),
              createTestBackup(devices[first]),
              createTestBackup(devices[first ? 0 : 1]),
            ).db,
          ) as LinkedDiary;
          devices = [deepCopy(agreed), deepCopy(agreed)];
        };

        for (const { wait, what } of steps) {
          account.now += wait;
          if (what.is === 'trade') account.trade(what.pair, what.buy, what.share);
          else if (what.is === 'move') account.move(what.coin, what.out ? -what.share : what.share);
          else if (what.is === 'unseen')
            account.add(what.coin, (account.units[what.coin] ?? 0) * (what.out ? -0.03 : 0.02));
          else if (what.is === 'sync') await sync(devices[what.device], account, what.history, what.failing);
          else meet(what.device);
        }
        meet(0);
        const [doc] = devices;
        await sync(doc, account);

        const { q } = computeLedger(doc).finalState;
        // Differences below half a cent aren't corrected.
        for (const [code, units] of Object.entries(account.units))
          expect(Math.abs((q[code] ?? 0) - units) * (prices.get(`${code}USDT`) ?? 1)).toBeLessThan(0.005);
        const count = (tag: string): number => doc.ops.filter(({ api }) => api === tag).length;
        expect([count('trade'), count('move'), new Set(doc.ops.map(({ id }) => id)).size]).toEqual([
          account.trades.length,
          account.moves.length,
          doc.ops.length,
        ]);
      }),
      { numRuns: 150 },
    );
  },
);
