/** Somebody's account at an exchange. While nobody looks they trade there, bring money and take some out. */
import { Account } from '../../server/simulated/accounts/account';
import { okxDesk } from '../../server/simulated/accounts/okx';
import type { AskExchange } from '../device/host';
import type { Chance } from '../life/chance';
import { dayOf } from '../truth/days';
import type { Entry, Move } from '../truth/ledger';

const HOUR = 3_600_000;
const MONEY = 'USDT';
const FIRST = 5000;
/** The app puts dollars into the category that pays, and coins into one of the exchange's name. */
export const PAYING = 'Валютный фонд';
const COINS = 'OKX';

export class ExchangeAccount {
  private readonly account = new Account('okx');
  /** Of each event, by the calendar of where its owner was when the app first told of it. */
  private readonly days = new Map<number, string>();
  private next: number;

  constructor(
    private readonly chance: Chance,
    private readonly now: () => number,
    opened: number,
  ) {
    this.account.move({ kind: 'deposit', code: MONEY, qty: FIRST, fee: 0 }, opened);
    this.next = opened + HOUR;
  }

  readonly ask: AskExchange = ({ params, ...request }) => {
    const { account, now } = this;
    const { status, body } = okxDesk({ ...request, account, params: new URLSearchParams(params), now: now() });
    return { status, text: String(body) };
  };

  /** Lives on until now. */
  live(coins: readonly string[]): void {
    for (; this.next < this.now(); this.next += this.chance.between(5, 60) * HOUR) this.act(coins, this.next);
  }

  private act(coins: readonly string[], ts: number): void {
    const { account, chance } = this;
    const [what, dollars] = [chance.next(), Math.round(chance.between(50, 900))];
    const there = account.free(MONEY);
    if (what < 0.15 || there < 1000) account.move({ kind: 'deposit', code: MONEY, qty: 2 * dollars, fee: 0 }, ts);
    else if (what < 0.25) account.move({ kind: 'withdrawal', code: MONEY, qty: dollars, fee: 1 }, ts);
    else {
      const code = chance.of(coins);
      const qty = Number((dollars / account.usd(code, ts)).toPrecision(3));
      const side = chance.is(0.5) && account.free(code) > qty ? 'sell' : 'buy';
      account.place({ pair: account.pairOf(code), side, qty }, ts, chance.is(0.2) ? 'convert' : 'fill');
    }
  }

  /** `units` of its dollars came or went, with some coins for them or with money from outside. */
  private entry(at: number, units: number, money: number, ...coins: Move[]): Entry {
    const day = this.days.get(at) ?? dayOf(at);
    this.days.set(at, day);
    return { day, at, moves: [{ asset: MONEY, cat: PAYING, units }, ...coins], money };
  }

  /** What really happened. */
  entries(): Entry[] {
    const { deals, moves } = this.account;
    return [
      ...deals.map(({ ts, pair, side, qty, px, fee }) =>
        side === 'buy'
          ? this.entry(ts, -qty * px, 0, { asset: pair.base, cat: COINS, units: qty - fee })
          : this.entry(ts, qty * px - fee, 0, { asset: pair.base, cat: COINS, units: -qty }),
      ),
      ...moves.map(({ ts, kind, qty, fee }) =>
        kind === 'deposit' ? this.entry(ts, qty, qty) : this.entry(ts, -qty - fee, -qty),
      ),
    ];
  }
}
