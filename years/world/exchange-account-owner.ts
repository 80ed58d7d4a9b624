/** The owner of a simulated exchange account, who trades and transfers money, also while the app is closed. */
import type { SpotAccount } from '../../server/simulated/accounts/account';
import type { SeededRandom } from '../life/seeded-random';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
const STABLECOIN = 'USDT';
const FIRST_DEPOSIT = 5000;

/**
 * Interest that is missing in the exchange's records. It was paid at `since`. The app notices it when it reads the
 * balances, at `at`.
 */
interface Interest {
  units: number;
  since: number;
  at?: number;
}

const roundToFourDigits = (value: number): number => Number(value.toPrecision(4));

export class ExchangeAccountOwner {
  private nextTradeAt: number;
  private nextTransferAt: number;
  private readonly interest: Interest[] = [];
  /** The USDT that the owner has moved to Binance's funding account, which the app doesn't read. */
  private lentUnits = 0;

  /**
   * `chance` provides the random numbers for trades, and `late` those for transfers and savings. The account was opened
   * at `opened`.
   */
  constructor(
    private readonly account: SpotAccount,
    private readonly chance: SeededRandom,
    private readonly late: SeededRandom,
    opened: number,
  ) {
    account.changeBalance({ kind: 'deposit', code: STABLECOIN, qty: FIRST_DEPOSIT, fee: 0 }, opened);
    this.nextTradeAt = opened + HOUR_MS;
    this.nextTransferAt = opened + late.between(10, 100) * HOUR_MS;
  }

  /**
   * Performs the trades and transfers that are due before `now`. `earns` is whether the app has already read the
   * account; until then savings bring no interest, because the app couldn't notice it.
   */
  simulateUntil(coins: readonly string[], now: number, earns: boolean): void {
    for (;;) {
      const ts = Math.min(this.nextTradeAt, this.nextTransferAt);
      if (ts >= now) return;
      this.account.creditPending(ts);
      if (ts === this.nextTradeAt) {
        this.trade(coins, ts);
        this.nextTradeAt += this.chance.between(5, 60) * HOUR_MS;
      } else {
        this.transfer(ts, earns);
        this.nextTransferAt += this.late.between(10, 200) * HOUR_MS;
      }
    }
  }

  private trade(coins: readonly string[], ts: number): void {
    const { account, chance } = this;
    const [what, dollars] = [chance.next(), Math.round(chance.between(50, 900))];
    const there = account.getFreeAmount(STABLECOIN);
    if (what < 0.15 || there < 1000)
      account.changeBalance({ kind: 'deposit', code: STABLECOIN, qty: 2 * dollars, fee: 0 }, ts);
    else if (what < 0.25) account.changeBalance({ kind: 'withdrawal', code: STABLECOIN, qty: dollars, fee: 1 }, ts);
    else {
      const code = chance.pick(coins);
      const qty = Number((dollars / account.getPriceInDollars(code, ts)).toPrecision(3));
      const side = chance.is(0.5) && account.getFreeAmount(code) > qty ? 'sell' : 'buy';
      account.placeOrder({ pair: account.findTetherPair(code), side, qty }, ts, chance.is(0.2) ? 'convert' : 'fill');
    }
  }

  private transfer(ts: number, earns: boolean): void {
    const what = this.late.next();
    // If interest that the app hasn't noticed were withdrawn, the app would see a negative balance.
    if (what < 0.05 && this.interest.every(({ at }) => at)) this.withdrawAll(ts);
    else if (what < 0.6) this.send(ts);
    else if (what < 0.75) this.moveBetweenAccounts(ts, earns);
    else this.useSavings(ts, earns);
  }

  /** Starts a deposit or withdrawal, which is in transit for up to 90 hours. Some withdrawals are refused. */
  private send(ts: number): void {
    const { account, late } = this;
    const held = [...account.spot].filter(
      ([code]) => account.getFreeAmount(code) * account.getPriceInDollars(code, ts) > 50,
    );
    const [code] = late.is(0.5) || held.length === 0 ? [STABLECOIN] : late.pick(held);
    const price = account.getPriceInDollars(code, ts);
    const takes = Math.round((late.is(0.5) ? late.between(0, 3) : late.between(3, 90)) * HOUR_MS);
    const isDeposit = late.is(0.4);
    const qty = roundToFourDigits(
      isDeposit ? late.between(50, 2000) / price : account.getFreeAmount(code) * late.between(0.1, 0.9),
    );
    if (isDeposit) return account.changeBalance({ kind: 'deposit', code, qty, fee: 0, takes }, ts);
    const fee = Number((1 / price).toPrecision(2));
    const refused = late.is(0.4);
    if (qty + fee <= account.getFreeAmount(code))
      account.changeBalance({ kind: 'withdrawal', code, qty, fee, takes, refused }, ts);
  }

  /**
   * Withdraws everything except savings from the exchange account, and stops trades and transfers for about a month.
   */
  private withdrawAll(ts: number): void {
    const { account } = this;
    for (const [code, qty] of account.spot)
      if (qty > 1e-9) account.changeBalance({ kind: 'withdrawal', code, qty, fee: 0 }, ts);
    this.nextTradeAt = ts + 30 * DAY_MS;
    this.nextTransferAt = ts + 25 * DAY_MS;
  }

  /**
   * Moves money between the trading account and the funding account. On OKX the app reads both. On Binance it reads
   * only the trading account and the transfers of the last half year, so nothing is moved there before the app has read
   * the account.
   */
  private moveBetweenAccounts(ts: number, isRead: boolean): void {
    const { account, late } = this;
    const share = late.next();
    if (account.exchange === 'okx') {
      for (const code of account.spot.keys())
        if (late.is(0.5)) account.fundingShares.set(code, late.is(0.3) ? 1 : share);
      return;
    }
    const qty = this.lentUnits || Math.floor(account.getFreeAmount(STABLECOIN) * share);
    if (qty <= 0 || !isRead) return;
    account.changeBalance({ kind: this.lentUnits ? 'returned' : 'lent', code: STABLECOIN, qty, fee: 0 }, ts);
    this.lentUnits = this.lentUnits ? 0 : qty;
  }

  /**
   * Moves USDT into savings, or takes half or all of them out again. Interest is paid only if `earns` is true. Savings
   * remain a part of the exchange account.
   */
  private useSavings(ts: number, earns: boolean): void {
    const { account, late } = this;
    const [lent] = account.positions;
    const share = late.between(0.1, 0.6);
    if (!lent) {
      const qty = Math.floor(account.getFreeAmount(STABLECOIN) * share);
      if (qty > 0) account.subscribe({ id: 'USDT001', code: STABLECOIN, qty });
      return;
    }
    const interest = Number((lent.qty * share * 0.005).toFixed(4));
    // The app ignores amounts below half a cent.
    const units = earns && interest > 0.005 ? interest : 0;
    lent.qty += units;
    if (units > 0) this.interest.push({ units, since: ts });
    account.redeem(lent, late.is(0.5) ? lent.qty : lent.qty / 2);
  }

  recordReading(now: number): void {
    for (const one of this.interest) if (one.since <= now) one.at ??= now;
  }

  listKnownInterest(): Required<Interest>[] {
    return this.interest.flatMap(({ at, ...one }) => (at ? { ...one, at } : []));
  }
}
