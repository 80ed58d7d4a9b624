/** Somebody's account at an exchange, as it answers the app, and the truth of it. */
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

/** The app puts dollars into the category that pays, and coins into one of the exchange's name. */
export const PAYING = 'Валютный фонд';
const COINS: Readonly<Record<Exchange, string>> = { okx: 'OKX', binance: 'Binance' };
const MONEY = 'USDT';
const MINUTE = 60_000;
const DAY = 86_400_000;
/** So far back it tells of. */
const TELLS: Readonly<Record<Exchange, number>> = { okx: 90 * DAY, binance: 356 * DAY };

interface Moved {
  asset: string;
  at: number;
}

interface Left extends Moved {
  units: number;
}

/** Binance tells the second of a withdrawal. */
const nameOf = ({ asset, at }: Moved): string => `${asset} ${Math.floor(at / 1000)}`;

export class ExchangeAccount {
  readonly outages: Outages;
  private readonly doubts: SeededRandom;
  private readonly account: Account;
  private readonly owner: Owner;
  /** Of each event, by the calendar of where its owner was when the app first told of it. */
  private readonly days = new Map<number, string>();
  /** Dollars for a unit of what came or went: of that moment when the app heard of it on the same day, else of its day's end. */
  private readonly prices = new Map<number, number>();
  /** Those for which the app has no price: what they count for is known once their day's close is. */
  private unpriced: ReadonlySet<string> = new Set();
  /** What the app thinks that left without a record, and when. */
  private left: readonly Left[] = [];
  /** The app has read all that had happened by then. */
  private read = 0;
  /** Between two readings of the app: what the exchange didn't tell any more at the later one, `at`. */
  private readonly untold: { from: number; to: number; at: number }[] = [];

  constructor(
    seed: number,
    private readonly coins: readonly string[],
    private readonly now: () => number,
    opened: number,
  ) {
    // What takes its time is decided apart from the rest.
    const late = new SeededRandom(seed + 0.85);
    this.account = new Account(late.is(0.6) ? 'okx' : 'binance');
    this.owner = new Owner(this.account, new SeededRandom(seed + 0.8), late, opened);
    this.outages = new Outages(this.ex, late);
    this.doubts = new SeededRandom(seed + 0.9);
  }

  /** Now and then somebody has the whole history read anew. */
  makesDoubt(): boolean {
    return this.doubts.is(0.2);
  }

  get ex(): Exchange {
    return this.account.ex;
  }

  readonly ask: AskExchange = ({ params, ...request }) => {
    const { account, read, outages, ex } = this;
    const now = this.now();
    // Its owner may trade while the app reads.
    this.live();
    account.arrive(now);
    const failure = read > 0 && outages.instead(request.signer, now);
    if (failure) return failure;
    const desk = ex === 'okx' ? okxPrivateApi : binancePrivateApi;
    const { status, body } = desk({ ...request, account, params: new URLSearchParams(params), now });
    return { status, text: String(body) };
  };

  /** Lives on until now. */
  live(): void {
    this.owner.live(this.coins, this.now(), this.read > 0);
  }

  /** The app says that it has read the account at this moment, and of which events it can't tell the price or the moment. */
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

  /** What has come, and what has left or is about to: it stands at the moment when it was sent. */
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
   * What really happened. Of what the exchange doesn't tell any more, only what it had left can be known: that was brought
   * in. Where there is less of a coin than before, nobody knows when it went.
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
      // What Binance doesn't explain counts as money from outside.
      ...this.owner
        .earned()
        .map(({ at, units }) => this.entry(at, [this.moved(MONEY, units)], this.ex === 'okx' ? 0 : units)),
    ];
  }
}
