/** A simulated exchange account: its responses to the app, and its entries for the reference ledger. */
import { SpotAccount, type Timestamped, type BalanceChange } from '../../server/simulated/accounts/account';
import { binancePrivateApi } from '../../server/simulated/accounts/binance';
import type { DemoExchange } from '../../server/simulated/accounts/demo-keys';
import { okxPrivateApi } from '../../server/simulated/accounts/okx';
import type { ExchangeRequestSender } from '../device/windows-host';
import { SeededRandom } from '../life/seeded-random';
import { dayOf, endOf } from '../reference/days';
import type { LedgerEntry, UnitsChange } from '../reference/reference-ledger';
import { ExchangeOutages } from './exchange-outages';
import { ExchangeAccountOwner } from './exchange-account-owner';

/** The app puts the account's dollars into the cash fund and its coins into a category named after the exchange. */
export const CASH_FUND = 'Валютный фонд';
const COIN_CATEGORIES: Readonly<Record<DemoExchange, string>> = { okx: 'OKX', binance: 'Binance' };
const STABLECOIN = 'USDT';
const MINUTE_MS = 60_000;
const DAY_MS = 86_400_000;
/** How far back the exchange returns its history. */
const HISTORY_MS: Readonly<Record<DemoExchange, number>> = { okx: 90 * DAY_MS, binance: 356 * DAY_MS };

interface TransferTime {
  asset: string;
  at: number;
}

interface UnrecordedWithdrawal extends TransferTime {
  units: number;
}

/**
 * Returns a text that identifies a transfer by its asset and its time in whole seconds. Binance gives the time of
 * withdrawals no more exactly.
 */
const getTransferKey = ({ asset, at }: TransferTime): string => `${asset} ${Math.floor(at / 1000)}`;

export class ExchangeAccount {
  readonly outages: ExchangeOutages;
  private readonly reloadChance: SeededRandom;
  private readonly account: SpotAccount;
  private readonly owner: ExchangeAccountOwner;
  /**
   * The day of each event, by the event's timestamp. It is the day in the time zone that the user had when the app
   * first read the event.
   */
  private readonly days = new Map<number, string>();
  /**
   * The dollar price of each deposit or withdrawal, by its timestamp. If the app first read the transfer on the day of
   * the transfer, this is the price at the time of reading, otherwise the price at the end of that day.
   */
  private readonly prices = new Map<number, number>();
  /** The transfers for which the app has no price. They count at the closing price of their day. */
  private unpriced: ReadonlySet<string> = new Set();
  /**
   * Withdrawals that the app has added itself, because units were missing and the exchange returned no record of them.
   */
  private unrecordedWithdrawals: readonly UnrecordedWithdrawal[] = [];
  /** The time up to which the app has read the account. */
  private readUntil = 0;
  /** Periods whose events the exchange no longer returned when the app read the account at `at`. */
  private readonly missedPeriods: { from: number; to: number; at: number }[] = [];

  constructor(
    seed: number,
    private readonly coins: readonly string[],
    private readonly now: () => number,
    opened: number,
  ) {
    // Transfers and outages have random numbers of their own, so that trades stay the same when transfers change.
    const late = new SeededRandom(seed + 0.85);
    this.account = new SpotAccount(late.is(0.6) ? 'okx' : 'binance');
    this.owner = new ExchangeAccountOwner(this.account, new SeededRandom(seed + 0.8), late, opened);
    this.outages = new ExchangeOutages(this.ex, late);
    this.reloadChance = new SeededRandom(seed + 0.9);
  }

  /** Decides at random whether the user reloads the account's whole history now. */
  shouldReloadHistory(): boolean {
    return this.reloadChance.is(0.2);
  }

  get ex(): DemoExchange {
    return this.account.exchange;
  }

  readonly sendRequest: ExchangeRequestSender = ({ params, ...request }) => {
    const { account, readUntil: read, outages, ex } = this;
    const now = this.now();
    // The owner may also trade while the app is reading.
    this.simulateOwner();
    account.creditPending(now);
    const failure = read > 0 && outages.getErrorResponse(request.signer, now);
    if (failure) return failure;
    const desk = ex === 'okx' ? okxPrivateApi : binancePrivateApi;
    const { status, body } = desk({ ...request, account, params: new URLSearchParams(params), now });
    return { status, text: String(body) };
  };

  /** Simulates the owner's trades and transfers until now. */
  simulateOwner(): void {
    this.owner.simulateUntil(this.coins, this.now(), this.readUntil > 0);
  }

  /**
   * Records that the app has read the account at `at`. `unpriced` are the transfers for which the app has no price, and
   * `left` the withdrawals that it has added itself because units were missing.
   */
  recordReading(at: number, unpriced: readonly TransferTime[], left: readonly UnrecordedWithdrawal[]): void {
    const { account, owner, days, prices } = this;
    const to = at - HISTORY_MS[this.ex];
    if (to > this.readUntil) this.missedPeriods.push({ from: this.readUntil, to, at });
    this.readUntil = at;
    this.unpriced = new Set(unpriced.map(getTransferKey));
    this.unrecordedWithdrawals = left;
    owner.recordReading(at);
    for (const { ts, code } of this.listKnownTransfers()) {
      if (days.has(ts)) continue;
      days.set(ts, dayOf(ts));
      prices.set(ts, account.getPriceInDollars(code, dayOf(ts) === dayOf(at) ? at : endOf(dayOf(ts))));
    }
    // Creating the entries stores the days of new events, before the user may travel to another time zone.
    this.listReferenceEntries();
  }

  /**
   * Returns the transfers that the app knows from its last reading: credited deposits, and withdrawals including those
   * in transit, but no refused ones.
   */
  private listKnownTransfers(): Timestamped<BalanceChange>[] {
    const { account, readUntil: read } = this;
    return account.balanceChanges.filter((move) => {
      const stage = account.getTransferStatus(move, read);
      return move.ts <= read && stage !== 'refused' && (stage !== 'waits' || move.kind === 'withdrawal');
    });
  }

  private createChange(asset: string, units: number): UnitsChange {
    return { asset, cat: asset === STABLECOIN ? CASH_FUND : COIN_CATEGORIES[this.ex], units };
  }

  private createEntry(at: number, moves: readonly UnitsChange[], money = 0): LedgerEntry {
    const day = this.days.get(at) ?? dayOf(at);
    this.days.set(at, day);
    return { day, at, moves, money };
  }

  private createUnpricedEntry({ asset, units, at }: UnrecordedWithdrawal): LedgerEntry {
    return { ...this.createEntry(at, [this.createChange(asset, units)]), unpriced: { [asset]: units } };
  }

  private createTransferEntry({ ts, kind, code, qty, fee }: Timestamped<BalanceChange>): LedgerEntry {
    const units = kind === 'deposit' || kind === 'returned' ? qty : -qty;
    const moves = [this.createChange(code, units - fee)];
    if (this.unpriced.has(getTransferKey({ asset: code, at: ts })))
      return { ...this.createEntry(ts, moves), unpriced: { [code]: units } };
    return this.createEntry(ts, moves, units * (this.prices.get(ts) ?? 1));
  }

  /**
   * Returns what happened in the account, as far as the app can know it. Events that the exchange no longer returned
   * are replaced by their sum for each asset, as a deposit or withdrawal without a price. The app chooses the time of
   * such a withdrawal.
   */
  listReferenceEntries(): LedgerEntry[] {
    const { account } = this;
    let all = this.listAllEntries();
    for (const { from, to, at } of this.missedPeriods) {
      // When the app read the account at `from`, it left out the deposits that were still in transit.
      const deposits = account.balanceChanges.filter(({ kind }) => kind === 'deposit');
      const late = new Set(deposits.flatMap((one) => (account.getTransferStatus(one, from) === 'waits' ? one.ts : [])));
      const isLost = (one: LedgerEntry): boolean =>
        (one.at < to && (from < one.at || late.has(one.at))) || one.at === at;
      const first = Math.min(...all.flatMap((one) => (one.at >= to && !isLost(one) ? one.at : [])));
      const left: Record<string, number> = {};
      for (const { asset, units } of all.filter(isLost).flatMap(({ moves }) => moves))
        left[asset] = (left[asset] ?? 0) + units;
      if (first === Infinity || Object.keys(left).length === 0) continue;
      const made = Object.entries(left).flatMap(([asset, units]) => {
        const thought = this.unrecordedWithdrawals.filter(
          (one) => one.asset === asset && from < one.at && one.at <= at,
        );
        const isAll = Math.abs(thought.reduce((rest, one) => rest - one.units, units)) < 1e-6;
        const parts = isAll && thought.length > 0 ? thought : [{ asset, units, at: first - MINUTE_MS }];
        return parts.map((one) => this.createUnpricedEntry(one));
      });
      all = [...made, ...all.filter((one) => !isLost(one))];
    }
    return all;
  }

  private listAllEntries(): LedgerEntry[] {
    const deals = this.account.trades.filter(({ ts }) => ts <= this.readUntil);
    return [
      ...deals.map(({ ts, pair: { base }, side, qty, px, fee }) =>
        side === 'buy'
          ? this.createEntry(ts, [this.createChange(STABLECOIN, -qty * px), this.createChange(base, qty - fee)])
          : this.createEntry(ts, [this.createChange(STABLECOIN, qty * px - fee), this.createChange(base, -qty)]),
      ),
      ...this.listKnownTransfers().map((move) => this.createTransferEntry(move)),
      // On Binance, interest counts as an inflow, because Binance doesn't explain this change.
      ...this.owner
        .listKnownInterest()
        .map(({ at, units }) =>
          this.createEntry(at, [this.createChange(STABLECOIN, units)], this.ex === 'okx' ? 0 : units),
        ),
    ];
  }
}
