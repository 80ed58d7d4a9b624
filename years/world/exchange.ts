/** A simulated exchange account: its responses to the app, and its entries for the reference ledger. */
import { Account, type Timestamped, type BalanceChange as AccountMove } from '../../server/simulated/accounts/account';
import { binancePrivateApi } from '../../server/simulated/accounts/binance';
import type { Exchange } from '../../server/simulated/accounts/demo-keys';
import { okxPrivateApi } from '../../server/simulated/accounts/okx';
import type { AskExchange } from '../device/host';
import { SeededRandom } from '../life/seeded-random';
import { dayOf, endOf } from '../truth/days';
import type { Entry, Move } from '../truth/ledger';
import { Outages } from './outages';
import { Owner } from './owner';

/** The app puts the account's dollars into the cash fund and its coins into a category named after the exchange. */
export const PAYING = 'Валютный фонд';
const COINS: Readonly<Record<Exchange, string>> = { okx: 'OKX', binance: 'Binance' };
const MONEY = 'USDT';
const MINUTE = 60_000;
const DAY = 86_400_000;
/** How far back the exchange returns its history. */
const TELLS: Readonly<Record<Exchange, number>> = { okx: 90 * DAY, binance: 356 * DAY };

interface Moved {
  asset: string;
  at: number;
}

interface Left extends Moved {
  units: number;
}

/** Withdrawals of Binance have their time only in whole seconds. */
const nameOf = ({ asset, at }: Moved): string => `${asset} ${Math.floor(at / 1000)}`;

export class ExchangeAccount {
  readonly outages: Outages;
  private readonly doubts: SeededRandom;
  private readonly account: Account;
  private readonly owner: Owner;
  /** The day of each event, in the time zone that the user had when the app first read it. */
  private readonly days = new Map<number, string>();
  /**
   * The dollar price for each deposit or withdrawal: at the moment of the reading if that was on the same day, else at
   * the end of the day.
   */
  private readonly prices = new Map<number, number>();
  /** Transfers without a price in the app. They count at the closing price of their day. */
  private unpriced: ReadonlySet<string> = new Set();
  /** Withdrawals that the app has added because units were missing. */
  private left: readonly Left[] = [];
  /** The time up to which the app has read the account. */
  private read = 0;
  /** Periods whose events the exchange no longer returned when the app read the account at `at`. */
  private readonly untold: { from: number; to: number; at: number }[] = [];

  constructor(
    seed: number,
    private readonly coins: readonly string[],
    private readonly now: () => number,
    opened: number,
  ) {
    // Transfers and outages have random numbers of their own, so that trades stay the same when transfers change.
    const late = new SeededRandom(seed + 0.85);
    this.account = new Account(late.is(0.6) ? 'okx' : 'binance');
    this.owner = new Owner(this.account, new SeededRandom(seed + 0.8), late, opened);
    this.outages = new Outages(this.ex, late);
    this.doubts = new SeededRandom(seed + 0.9);
  }

  /** Whether the user reloads the whole history this time. */
  makesDoubt(): boolean {
    return this.doubts.is(0.2);
  }

  get ex(): Exchange {
    return this.account.ex;
  }

  readonly ask: AskExchange = ({ params, ...request }) => {
    const { account, read, outages, ex } = this;
    const now = this.now();
    // The owner may also trade while the app is reading.
    this.live();
    account.arrive(now);
    const failure = read > 0 && outages.instead(request.signer, now);
    if (failure) return failure;
    const desk = ex === 'okx' ? okxPrivateApi : binancePrivateApi;
    const { status, body } = desk({ ...request, account, params: new URLSearchParams(params), now });
    return { status, text: String(body) };
  };

  /** Simulates the owner's trades and transfers until now. */
  live(): void {
    this.owner.live(this.coins, this.now(), this.read > 0);
  }

  /**
   * Records that the app has read the account at `at`, with the transfers that the app has no price or no exact time
   * for.
   */
  hear(at: number, unpriced: readonly Moved[], left: readonly Left[]): void {
    const { account, owner, days, prices } = this;
    const to = at - TELLS[this.ex];
    if (to > this.read) this.untold.push({ from: this.read, to, at });
    this.read = at;
    this.unpriced = new Set(unpriced.map(nameOf));
    this.left = left;
    owner.hear(at);
    for (const { ts, code } of this.moves()) {
      if (days.has(ts)) continue;
      days.set(ts, dayOf(ts));
      prices.set(ts, account.usd(code, dayOf(ts) === dayOf(at) ? at : endOf(dayOf(ts))));
    }
  }

  /**
   * Deposits that have arrived, and withdrawals including those in transit. A withdrawal has the time at which it was
   * sent.
   */
  private moves(): Timestamped<AccountMove>[] {
    const { account, read } = this;
    return account.moves.filter((move) => {
      const stage = account.stage(move, read);
      return move.ts <= read && stage !== 'refused' && (stage !== 'waits' || move.kind === 'withdrawal');
    });
  }

  private moved(asset: string, units: number): Move {
    return { asset, cat: asset === MONEY ? PAYING : COINS[this.ex], units };
  }

  private entry(at: number, moves: readonly Move[], money = 0): Entry {
    const day = this.days.get(at) ?? dayOf(at);
    this.days.set(at, day);
    return { day, at, moves, money };
  }

  private unpricedEntry({ asset, units, at }: Left): Entry {
    return { ...this.entry(at, [this.moved(asset, units)]), unpriced: { [asset]: units } };
  }

  private cameOrWent({ ts, kind, code, qty, fee }: Timestamped<AccountMove>): Entry {
    const units = kind === 'deposit' || kind === 'returned' ? qty : -qty;
    const moves = [this.moved(code, units - fee)];
    if (this.unpriced.has(nameOf({ asset: code, at: ts })))
      return { ...this.entry(ts, moves), unpriced: { [code]: units } };
    return this.entry(ts, moves, units * (this.prices.get(ts) ?? 1));
  }

  /**
   * What happened, as far as the app can know it. If the exchange no longer returns some events, only their result is
   * known: it counts as a deposit.
   * If there are fewer units of a coin than before, the time of the withdrawal is unknown.
   */
  entries(): Entry[] {
    let all = this.everything();
    for (const { from, to, at } of this.untold) {
      const isLost = (one: Entry): boolean => (from < one.at && one.at < to) || one.at === at;
      const first = Math.min(...all.flatMap((one) => (one.at >= to && !isLost(one) ? one.at : [])));
      const left: Record<string, number> = {};
      for (const { asset, units } of all.filter(isLost).flatMap(({ moves }) => moves))
        left[asset] = (left[asset] ?? 0) + units;
      if (first === Infinity || Object.keys(left).length === 0) continue;
      const made = Object.entries(left).flatMap(([asset, units]) => {
        const thought = this.left.filter((one) => one.asset === asset && from < one.at && one.at <= at);
        const isAll = Math.abs(thought.reduce((rest, one) => rest - one.units, units)) < 1e-6;
        const parts = isAll && thought.length > 0 ? thought : [{ asset, units, at: first - MINUTE }];
        return parts.map((one) => this.unpricedEntry(one));
      });
      all = [...made, ...all.filter((one) => !isLost(one))];
    }
    return all;
  }

  private everything(): Entry[] {
    const deals = this.account.deals.filter(({ ts }) => ts <= this.read);
    return [
      ...deals.map(({ ts, pair: { base }, side, qty, px, fee }) =>
        side === 'buy'
          ? this.entry(ts, [this.moved(MONEY, -qty * px), this.moved(base, qty - fee)])
          : this.entry(ts, [this.moved(MONEY, qty * px - fee), this.moved(base, -qty)]),
      ),
      ...this.moves().map((move) => this.cameOrWent(move)),
      // Changes that Binance doesn't explain count as an inflow.
      ...this.owner
        .earned()
        .map(({ at, units }) => this.entry(at, [this.moved(MONEY, units)], this.ex === 'okx' ? 0 : units)),
    ];
  }
}
