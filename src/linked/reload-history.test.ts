/**
 * Tests random Binance accounts whose owner also uses Convert, a kind of trade that is missing in the lists that the
 * app reads. Reading the whole history again must give the same figures for every day as regular readings, also when
 * two devices do so and merge.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { createTestBackup } from '../account/merge/fixture';
import { mergeBackups } from '../account/merge/merge';
import { deepCopy } from '../foundation/helpers';
import { sum } from '../foundation/lists';
import { DAY, HOUR } from '../foundation/time/durations';
import { fetchBinanceSnapshot } from './binance/snapshot';
import {
  getNoonOfDay,
  createFakeExchange,
  computeLedger,
  createLinkedDiary,
  type LinkedDiary,
  type Reply,
} from './fixture';
import { applyAccountSnapshot } from './history/apply-snapshot';
import { hasMixedHistoryReadings, shouldReadWholeHistory } from './connection/account-connection';

const PRICES: Readonly<Record<string, number>> = { USDT: 1, BTC: 100, ETH: 10, SOL: 5 };
const price = (coin: string): number => PRICES[coin] ?? 0;

interface Event {
  is: 'trade' | 'convert' | 'deposit' | 'withdrawal';
  coin: string;
  /** Whether the coin is bought or deposited. */
  comes: boolean;
  share: number;
}

class Account {
  now = getNoonOfDay(0);
  /** The current quantity of each coin. The exchange lists no trade or deposit that explains the initial quantities. */
  readonly units: Record<string, number> = { USDT: 1000, ETH: 30 };
  private readonly events: (Event & { id: number; ts: number; units: number })[] = [];

  happen(event: Event): void {
    const { is, coin, share } = event;
    const isSwap = is === 'trade' || is === 'convert';
    const comes = isSwap ? event.comes : is === 'deposit';
    const [connection, paid] = isSwap ? [coin, comes ? 'USDT' : coin] : ['USDT', 'USDT'];
    const dollars = share * (this.units[paid] ?? 0) * price(paid);
    const units = ((comes ? 1 : -1) * dollars) / price(connection);
    if (dollars < 1) return;
    this.units[connection] = (this.units[connection] ?? 0) + units;
    if (isSwap) this.units['USDT'] = (this.units['USDT'] ?? 0) - units * price(connection);
    this.events.push({ ...event, comes, id: this.events.length, ts: this.now, units });
  }

  private listed(kind: Event['is']): Reply {
    return (query) =>
      this.events
        .filter(
          ({ is, ts }) => is === kind && ts >= Number(query.get('startTime')) && ts <= Number(query.get('endTime')),
        )
        .map(({ id, ts, units }) => ({
          id,
          coin: 'USDT',
          amount: Math.abs(units),
          status: kind === 'deposit' ? 1 : 6,
          insertTime: ts,
          applyTime: ts,
        }));
  }

  async read(doc: LinkedDiary, anew = false): Promise<void> {
    const { api: connection } = doc;
    const { ask: signedFetch } = createFakeExchange({
      'v3/account': () => ({ balances: Object.entries(this.units).map(([asset, free]) => ({ asset, free })) }),
      hisrec: this.listed('deposit'),
      'withdraw/history': this.listed('withdrawal'),
      myTrades: (query) =>
        this.events
          .filter(
            ({ is, coin, id }) =>
              is === 'trade' && query.get('symbol') === `${coin}USDT` && id >= Number(query.get('fromId')),
          )
          .map(({ id, ts, coin, comes, units }) => ({
            id,
            time: ts,
            isBuyer: comes,
            qty: Math.abs(units),
            price: price(coin),
          })),
    });
    const prices = new Map(['BTC', 'ETH', 'SOL'].map((coin) => [`${coin}USDT`, price(coin)]));
    const hasRested = this.now - (connection.lastOk ?? 0) > 80 * DAY;
    const isWhole = anew || hasRested || shouldReadWholeHistory(connection) || hasMixedHistoryReadings(doc, connection);
    const read = await fetchBinanceSnapshot({ signedFetch, prices }, connection, this.now, isWhole);
    applyAccountSnapshot(doc, connection, read);
    read.commit?.(connection);
    connection.lastOk = this.now;
  }
}

/** Returns the days on which the figures change, with the value in dollars and the total inflow at their end. */
function days(doc: LinkedDiary): [day: string, worth: number, inflow: number][] {
  let [worth, inflow] = [0, 0];
  return computeLedger(doc).steps.flatMap(({ d, entries }) => {
    const before = [worth, inflow].map(Math.round);
    worth += sum(entries, ({ moves }) => sum(moves, ({ id, units, to }) => price(id) * (to === null ? -units : units)));
    inflow += sum(entries, ({ flow }) => flow);
    const [now = 0, given = 0] = [worth, inflow].map(Math.round);
    return now === before[0] && given === before[1] ? [] : [[d, now, given]];
  });
}

const event = fc.record<Event>({
  is: fc.constantFrom('trade', 'trade', 'convert', 'convert', 'deposit', 'withdrawal'),
  coin: fc.constantFrom('BTC', 'ETH', 'SOL'),
  comes: fc.boolean(),
  share: fc.constantFrom(0.2, 0.5, 1),
});
const reading = fc.constantFrom('as ever', 'as ever', 'anew', 'on two devices');
const steps = fc.array(
  fc.tuple(fc.constantFrom(HOUR, 5 * HOUR, DAY, 9 * DAY, 95 * DAY), fc.oneof(event, event, reading)),
  { maxLength: 25 },
);

test('reading the whole history again gives the same figures for every day as regular readings', async () => {
  await fc.assert(
    fc.asyncProperty(steps, async (all) => {
      const account = new Account();
      let doc = { ...createLinkedDiary('binance'), pfId: 'main' } as LinkedDiary;
      await account.read(doc);
      for (const [wait, what] of all) {
        account.now += wait;
        if (typeof what === 'object') {
          account.happen(what);
          continue;
        }
        const [agreed, before, other] = [deepCopy(doc), deepCopy(doc), deepCopy(doc)];
        await account.read(doc, what !== 'as ever');
        if (what === 'as ever') continue;
        await account.read(before);
        expect(days(doc)).toEqual(days(before));
        if (what === 'anew') continue;
        account.now += HOUR;
        await account.read(other, true);
        doc = deepCopy(
          mergeBackups(createTestBackup(agreed), createTestBackup(doc), createTestBackup(other)).db,
        ) as LinkedDiary;
        await account.read(doc);
        expect(days(doc)).toEqual(days(before));
      }
    }),
    { numRuns: 150 },
  );
});
