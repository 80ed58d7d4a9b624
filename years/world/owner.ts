/** The owner of a simulated exchange account, who trades and transfers money, also while the app is closed. */
import type { Account } from '../../server/simulated/accounts/account';
import type { SeededRandom } from '../life/seeded-random';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const MONEY = 'USDT';
const FIRST = 5000;

/** Interest that isn't in the exchange's records. The app notices it at `at`, when it reads the balances. */
interface Earned {
  units: number;
  since: number;
  at?: number;
}

const digits = (value: number): number => Number(value.toPrecision(4));

export class Owner {
  private next: number;
  private nextErrand: number;
  private readonly interest: Earned[] = [];
  /** Dollars in Binance's funding account. */
  private away = 0;

  /** `late` has the random numbers for transfers and interest. */
  constructor(
    private readonly account: Account,
    private readonly chance: SeededRandom,
    private readonly late: SeededRandom,
    opened: number,
  ) {
    account.move({ kind: 'deposit', code: MONEY, qty: FIRST, fee: 0 }, opened);
    this.next = opened + HOUR;
    this.nextErrand = opened + late.between(10, 100) * HOUR;
  }

  /** Simulates the time until `now`. `earns` allows interest, which only makes sense once the app reads the account. */
  live(coins: readonly string[], now: number, earns: boolean): void {
    for (;;) {
      const ts = Math.min(this.next, this.nextErrand);
      if (ts >= now) return;
      this.account.arrive(ts);
      if (ts === this.next) {
        this.act(coins, ts);
        this.next += this.chance.between(5, 60) * HOUR;
      } else {
        this.errand(ts, earns);
        this.nextErrand += this.late.between(10, 200) * HOUR;
      }
    }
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

  private errand(ts: number, earns: boolean): void {
    const what = this.late.next();
    // If interest that the app hasn't noticed were withdrawn, the app would see a negative balance.
    if (what < 0.05 && this.interest.every(({ at }) => at)) this.leave(ts);
    else if (what < 0.6) this.send(ts);
    else if (what < 0.75) this.shift(ts, earns);
    else this.lend(ts, earns);
  }

  /** A deposit or withdrawal that is in transit for hours or days. Some withdrawals are refused. */
  private send(ts: number): void {
    const { account, late } = this;
    const held = [...account.spot].filter(([code]) => account.free(code) * account.usd(code, ts) > 50);
    const [code] = late.is(0.5) || held.length === 0 ? [MONEY] : late.of(held);
    const price = account.usd(code, ts);
    const takes = Math.round((late.is(0.5) ? late.between(0, 3) : late.between(3, 90)) * HOUR);
    const isDeposit = late.is(0.4);
    const qty = digits(isDeposit ? late.between(50, 2000) / price : account.free(code) * late.between(0.1, 0.9));
    if (isDeposit) return account.move({ kind: 'deposit', code, qty, fee: 0, takes }, ts);
    const fee = Number((1 / price).toPrecision(2));
    const refused = late.is(0.4);
    if (qty + fee <= account.free(code)) account.move({ kind: 'withdrawal', code, qty, fee, takes, refused }, ts);
  }

  /** Withdraws everything and does nothing for a month. */
  private leave(ts: number): void {
    const { account } = this;
    for (const [code, qty] of account.spot) if (qty > 1e-9) account.move({ kind: 'withdrawal', code, qty, fee: 0 }, ts);
    this.next = ts + 30 * DAY;
    this.nextErrand = ts + 25 * DAY;
  }

  /**
   * Moves money between the trading account and the funding account. The app reads both on OKX.
   * On Binance it reads only the trading account, whose transfers are available for half a year, so nothing is moved
   * before the app reads the account.
   */
  private shift(ts: number, isRead: boolean): void {
    const { account, late } = this;
    const share = late.next();
    if (account.ex === 'okx') {
      for (const code of account.spot.keys())
        if (late.is(0.5)) account.fundingShares.set(code, late.is(0.3) ? 1 : share);
      return;
    }
    const qty = this.away || Math.floor(account.free(MONEY) * share);
    if (qty <= 0 || !isRead) return;
    account.move({ kind: this.away ? 'returned' : 'lent', code: MONEY, qty, fee: 0 }, ts);
    this.away = this.away ? 0 : qty;
  }

  /** Moves money into savings, or out of them with interest. It stays in the account. */
  private lend(ts: number, earns: boolean): void {
    const { account, late } = this;
    const [lent] = account.positions;
    const share = late.between(0.1, 0.6);
    if (!lent) {
      const qty = Math.floor(account.free(MONEY) * share);
      if (qty > 0) account.subscribe({ id: 'USDT001', code: MONEY, qty });
      return;
    }
    const interest = Number((lent.qty * share * 0.005).toFixed(4));
    // The app ignores amounts below half a cent.
    const units = earns && interest > 0.005 ? interest : 0;
    lent.qty += units;
    if (units > 0) this.interest.push({ units, since: ts });
    account.redeem(lent, late.is(0.5) ? lent.qty : lent.qty / 2);
  }

  hear(now: number): void {
    for (const one of this.interest) if (one.since <= now) one.at ??= now;
  }

  earned(): Required<Earned>[] {
    return this.interest.flatMap(({ at, ...one }) => (at ? { ...one, at } : []));
  }
}
