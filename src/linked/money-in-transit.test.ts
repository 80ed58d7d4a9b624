/**
 * Tests random histories of an exchange account with pending deposits, refused withdrawals, gains and losses. One or
 * two devices read the account, sometimes with its whole history. Each day's inflow and result must equal those of an
 * independent calculation.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { createTestBackup } from '../account/merge/fixture';
import { mergeBackups } from '../account/merge/merge';
import { deepCopy } from '../foundation/helpers';
import { getDayOfMoment } from '../foundation/time/clock';
import { sum } from '../foundation/lists';
import { DAY, HOUR, MINUTE } from '../foundation/time/durations';
import type { AccountConnection } from '../diary/types';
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
import { hasMixedHistoryReadings, shouldReadWholeHistory } from './connection/account-connection';
import type { SignedFetch, LinkedAccountSnapshot } from './connection/types';
import { fetchOkxSnapshot } from './okx/okx-snapshot';

const PRICES: Readonly<Record<string, number>> = { USDT: 1, BTC: 100 };
const worth = (coin: string, units: number): number => units * (PRICES[coin] ?? 0);

/** An event that changes the balance. */
interface Event {
  is: 'deposit' | 'withdrawal' | 'earned' | 'p2p' | 'trade';
  id: number;
  coin: string;
  units: number;
  ts: number;
  /**
   * The time at which a deposit is credited, or a withdrawal succeeds or is refused. The exchange reports a deposit as
   * "successful" only an hour after crediting it.
   */
  ends: number;
  refused: boolean;
}

interface Happening extends Pick<Event, 'is' | 'coin' | 'refused'> {
  /** The part of the holding that the event moves. */
  share: number;
  takes: number;
}

const FEE = 0.01;
const OPENING = { USDT: 500, BTC: 4 };
/** The key of the opening balance in `Days`, where all other keys are dates. */
const OPENED = '';
const BILLS_KEPT = 31 * DAY;

class Account {
  now = getNoonOfDay(0);
  readonly events: Event[] = [];
  readonly readings: number[] = [];
  private lastWhole = 0;
  private made = 0;

  constructor(
    private readonly ex: 'okx' | 'binance',
    /**
     * Two factors for the amounts of "earned" events: the first for events with an even id, the second for those with
     * an odd one. A negative factor causes a loss.
     */
    private readonly luck: readonly number[],
  ) {}

  get units(): Record<string, number> {
    const held: Record<string, number> = { ...OPENING };
    const add = (coin: string, units: number): void => void (held[coin] = (held[coin] ?? 0) + units);
    for (const { is, coin, units, ends, refused } of this.events) {
      if (is === 'withdrawal') add(coin, refused && ends <= this.now ? 0 : -units * (1 + FEE));
      else if (is === 'trade') add('USDT', -worth(coin, units));
      if (is !== 'withdrawal' && ends <= this.now) add(coin, units);
    }
    return held;
  }

  /**
   * Whether a deposit that was pending when the whole history was last read wasn't credited yet at the latest reading.
   * A gain or loss in this time could be mistaken for a part of that deposit, so `happen` creates none.
   */
  private get isVague(): boolean {
    const [whole, last = 0] = [this.lastWhole, this.readings.at(-1)];
    return this.events.some(({ is, ts, ends }) => is === 'deposit' && ts <= whole && last < ends);
  }

  /**
   * Adds an event to the account. Each event has a different amount, so that two wrongly recorded events can't cancel
   * each other out.
   */
  happen({ is: wanted, coin, share, takes, refused }: Happening): void {
    // The app doesn't read P2P orders from Binance, so the test uses a deposit instead.
    const isDeposit = wanted === 'p2p' ? this.ex === 'binance' : wanted === 'earned' && this.isVague;
    const is = isDeposit ? 'deposit' : wanted;
    const id = ++this.made;
    const part = (this.units[coin] ?? 0) * (share + id / 499) * (is === 'earned' ? (this.luck[id % 2] ?? 0) : 1);
    const [paid, sign] = id % 2 ? (['USDT', 1] as const) : (['BTC', -1] as const);
    const units = is === 'trade' ? (sign * Math.min(worth(paid, this.units[paid] ?? 0), 100)) / 250 : part;
    const waits = is === 'deposit' || is === 'withdrawal' ? takes : 0;
    const ends = this.now + waits;
    const connection = is === 'trade' ? 'BTC' : coin;
    this.events.push({ is, id, coin: connection, units, ts: this.now, ends, refused: refused && is === 'withdrawal' });
  }

  private listed(kind: Event['is'], row: (event: Event) => object, kept = Infinity): Reply {
    return (query) => {
      const since = Number(query.get('before') ?? query.get('begin') ?? query.get('startTime') ?? 0);
      return this.events
        .filter(({ is, ts }) => is === kind && ts > Math.max(since, this.now - kept))
        .toReversed()
        .map((event) => ({ ...row(event), ts: event.ts, insertTime: event.ts, applyTime: event.ts }));
    };
  }

  /**
   * Returns the exchange's code for the present state of a deposit or withdrawal. A credited deposit counts as
   * "successful" (`done`) after an hour.
   */
  private state<State>({ ends, refused }: Event, waits: State, credited: State, done: State, failed: State): State {
    if (this.now < ends) return waits;
    return refused ? failed : this.now < ends + HOUR ? credited : done;
  }

  private asOkx(): SignedFetch {
    const move = (event: Event) => ({
      ccy: event.coin,
      amt: event.units,
      state: this.state(event, '0', '1', '2', '-1'),
    });
    const fills = this.listed('trade', ({ id, units }) => ({
      tradeId: id,
      instId: 'BTC-USDT',
      side: units > 0 ? 'buy' : 'sell',
      fillSz: Math.abs(units),
      fillPx: PRICES['BTC'],
    }));
    const details = () => Object.entries(this.units).map(([ccy, eq]) => ({ ccy, eq, eqUsd: worth(ccy, eq) }));
    return createFakeOkx({
      'account/balance': () => [{ details: details() }],
      fills,
      'fills-history': fills,
      'deposit-history': this.listed('deposit', (event) => ({ ...move(event), depId: event.id })),
      'withdrawal-history': this.listed('withdrawal', (event) => ({
        ...move(event),
        wdId: event.id,
        fee: event.units * FEE,
      })),
      'asset/bills': this.listed(
        'p2p',
        ({ id, coin, units }) => ({ billId: id, ccy: coin, type: '117', balChg: units }),
        BILLS_KEPT,
      ),
    }).ask;
  }

  private asBinance(): SignedFetch {
    const trades = this.listed('trade', ({ id, ts, units }) => ({
      id,
      time: ts,
      isBuyer: units > 0,
      qty: Math.abs(units),
      price: PRICES['BTC'],
    }));
    return createFakeExchange({
      'v3/account': () => ({ balances: Object.entries(this.units).map(([asset, free]) => ({ asset, free })) }),
      myTrades: (query) =>
        (trades(query) as { id: number }[]).filter(
          ({ id }) => query.get('symbol') === 'BTCUSDT' && id >= Number(query.get('fromId')),
        ),
      hisrec: this.listed('deposit', (event) => ({
        id: event.id,
        coin: event.coin,
        amount: event.units,
        status: this.state(event, 0, 6, 1, 0),
      })),
      'withdraw/history': this.listed('withdrawal', (event) => ({
        id: event.id,
        coin: event.coin,
        amount: event.units,
        transactionFee: event.units * FEE,
        status: this.state(event, 4, 6, 6, 5),
      })),
    }).ask;
  }

  async read(connection: AccountConnection, whole: boolean): Promise<LinkedAccountSnapshot> {
    this.now += 1000;
    this.readings.push(this.now);
    const deep = whole || shouldReadWholeHistory(connection);
    if (deep) this.lastWhole = this.now;
    if (connection.ex === 'okx') return fetchOkxSnapshot(this.asOkx(), this.now, deep, connection);
    return fetchBinanceSnapshot(
      { signedFetch: this.asBinance(), prices: new Map([['BTCUSDT', 100]]) },
      connection,
      this.now,
      deep,
    );
  }

  /**
   * Calculates each day's inflow and result directly from the account's events, without the code that is being tested.
   * Leaves out what the app can't know from its readings so far.
   */
  reckoned(): Days {
    const days = new Days();
    days.add(
      OPENED,
      sum(Object.entries(OPENING), ([coin, units]) => worth(coin, units)),
      0,
    );
    const [first = 0] = this.readings;
    for (const { is, coin, units, ts, ends, refused } of this.events) {
      if (ends <= this.now ? refused : is === 'deposit') continue;
      const seen = this.readings.find((reading) => reading >= ts) ?? Infinity;
      const isForgotten = is === 'p2p' && seen >= ts + BILLS_KEPT;
      if (is === 'deposit' || (is === 'p2p' && !isForgotten)) days.add(getDayOfMoment(ts), worth(coin, units), 0);
      if (is === 'withdrawal') days.add(getDayOfMoment(ts), -worth(coin, units), -worth(coin, units * FEE));
      // Only earned coins, and P2P orders that were no longer listed at the first reading after them, are dated by this
      // reading.
      if (is !== 'earned' && !isForgotten) continue;
      const dollars = worth(coin, units);
      if (seen <= first) days.add(OPENED, dollars, 0);
      else if (this.ex === 'binance') days.add(getDayOfMoment(seen), dollars, 0);
      else days.add(getDayOfMoment(seen), 0, dollars);
    }
    return days;
  }
}

/**
 * The tolerance when figures of a day are compared, in dollars. The app doesn't correct a difference below half a cent
 * until it has grown with later ones.
 */
const LEFT_ALONE = 0.02;

class Days {
  private readonly sums = new Map<string, [flow: number, result: number]>();

  add(d: string, flow: number, result: number): void {
    const [flows, results] = this.of(d);
    this.sums.set(d, [flows + flow, results + result]);
  }

  private of(d: string): [flow: number, result: number] {
    return this.sums.get(d) ?? [0, 0];
  }

  /** Returns the days whose figures differ, with both figures. */
  unlike(other: Days): unknown[] {
    const days = [...new Set([...this.sums.keys(), ...other.sums.keys()])].toSorted();
    return days.flatMap((d) => {
      const [one, two] = [this.of(d), other.of(d)];
      return one.some((dollars, i) => Math.abs(dollars - (two[i] ?? 0)) > LEFT_ALONE) ? [[d, one, two]] : [];
    });
  }
}

function kept(doc: LinkedDiary): Days {
  const days = new Days();
  for (const { d, entries } of computeLedger(doc).steps) {
    for (const { op, flow, moves } of entries) {
      const change = moves.reduce((all, { id, units, to }) => all + worth(id, to === null ? -units : units), 0);
      days.add(op.api === 'open' ? OPENED : d, flow, change - flow);
    }
  }
  return days;
}

async function sync(doc: LinkedDiary, account: Account, history = false): Promise<void> {
  const { api: connection } = doc;
  const read = await account.read(connection, history || hasMixedHistoryReadings(doc, connection));
  applyAccountSnapshot(doc, connection, read);
  read.commit?.(connection);
  connection.lastOk = account.now;
  account.now++;
}

const wait = fc.constantFrom(HOUR, 7 * HOUR, DAY, 2 * DAY, 12 * DAY);
const happening = fc.record({
  is: fc.constantFrom<Event['is'][]>('deposit', 'deposit', 'withdrawal', 'withdrawal', 'earned', 'p2p', 'trade'),
  coin: fc.constantFrom('USDT', 'BTC'),
  share: fc.integer({ min: 1, max: 6 }).map((tenths) => tenths / 10),
  takes: fc.constantFrom(MINUTE, 5 * HOUR, 20 * HOUR, 3 * DAY, 6 * DAY),
  refused: fc.boolean(),
});
const device = fc.constantFrom(0, 1);
const reading = fc.record({ device, history: fc.constantFrom(false, false, false, false, true) });
const before = fc.array(fc.record({ wait, event: happening }), { maxLength: 4 });
const after = fc.array(
  fc.record({ wait, what: fc.oneof(happening, happening, reading, reading, fc.record({ device })) }),
  { minLength: 4, maxLength: 24 },
);

test.each([
  ['okx', 'one device', false],
  ['okx', 'two devices', true],
  ['binance', 'one device', false],
  ['binance', 'two devices', true],
] as const)(
  '%s on %s: money in transit is no profit or loss, and real profits and losses are kept',
  async (ex, _, areTwo) => {
    await fc.assert(
      fc.asyncProperty(before, after, async (earlier, steps) => {
        // With two devices, profits and losses are small. After a merge, one as large as a deposit could be taken for a
        // deposit that the other device didn't know.
        const account = new Account(ex, areTwo ? [0.002, 0.002] : [0.08, -0.08]);
        // Binance's transfers are read only when a balance has changed, so a device never learns of a refusal that
        // another one had to record.
        const mayRefuse = ex === 'okx' || !areTwo;
        const happen = (one: Happening): void => account.happen({ ...one, refused: one.refused && mayRefuse });
        for (const { wait: ms, event } of earlier) {
          account.now += ms;
          happen(event);
        }
        let agreed = { ...createLinkedDiary(ex), pfId: 'main' } as LinkedDiary;
        await sync(agreed, account);
        let devices = [deepCopy(agreed), deepCopy(agreed)] as const;
        let met = account.now;
        const meet = (first: number): void => {
          met = account.now;
          const [one, other] = first ? devices.toReversed() : devices;
          agreed = deepCopy(
            mergeBackups(createTestBackup(agreed), createTestBackup(one ?? agreed), createTestBackup(other ?? agreed))
              .db,
          ) as LinkedDiary;
          devices = [deepCopy(agreed), deepCopy(agreed)];
        };
        const read = async (on: number, history = false): Promise<void> => {
          const doc = devices[areTwo && on ? 1 : 0];
          await sync(doc, account, history);
          // With two devices a single diary isn't checked, because only the merged diary has everything that each
          // device has read.
          expect(areTwo ? [] : kept(doc).unlike(account.reckoned())).toEqual([]);
        };

        for (const { wait: ms, what } of steps) {
          account.now += ms;
          // The account is read, and the devices merge, at least every two weeks.
          if (account.now - (account.readings.at(-1) ?? 0) > 14 * DAY) await read(0);
          if (account.now - met > 14 * DAY) meet(0);
          if ('is' in what) happen(what);
          else if ('history' in what) await read(what.device, what.history);
          else meet(what.device);
        }
        meet(0);
        account.now += 7 * DAY;
        await read(0);
        expect(kept(devices[0]).unlike(account.reckoned())).toEqual([]);
      }),
      { numRuns: 150 },
    );
  },
);
