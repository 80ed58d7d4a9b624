/**
 * The portfolios of one user, each with its reference ledger. The user begins with one. Some scenarios add a second
 * one, one for an exchange account, and a combined portfolio.
 */
import { createDemoKey } from '../../server/simulated/accounts/demo-keys';
import type { Device } from '../device/device';
import { type LedgerEntry, ReferenceLedger, type UnitsChange } from '../reference/reference-ledger';
import { type ExchangeAccount, CASH_FUND } from '../world/exchange-account';
import { pickByFraction, type TypedFields } from './operation-actions';
import type { Action } from './actions';

/** Identifies one of the two portfolios in which the user enters operations by hand. */
export type OwnPortfolioIndex = 0 | 1;
/**
 * Identifies any of the user's portfolios. `linked` is the one of the exchange account, and `sum` is the combined
 * portfolio.
 */
export type PortfolioKey = OwnPortfolioIndex | 'linked' | 'sum';

/** An operation that the user has entered, with the typed fields. */
export interface EnteredOperation {
  id: string;
  typed: TypedFields;
}

/** A stake that hasn't ended. `qty` is the number of units at its start. */
export interface ActiveStake {
  id: string;
  asset: string;
  qty: number;
}

/**
 * The current names of the categories that the app chooses by default for coins, for shares and for the cash that pays
 * for purchases.
 */
export type DefaultCategories = Record<'coins' | 'shares' | 'fund', string>;

export class Portfolio {
  readonly homes: DefaultCategories = { coins: 'Монеты', shares: 'Акции', fund: CASH_FUND };
  readonly done: EnteredOperation[] = [];
  readonly stakes: ActiveStake[] = [];
  /** The names of the categories. Some users have none. */
  readonly cats: string[];
  /** The categories' target shares by name. Categories without a target are missing. */
  readonly plans = new Map<string, number>();

  constructor(
    readonly truth: ReferenceLedger,
    cats: readonly string[],
  ) {
    this.cats = [...cats];
  }

  /** Returns a function that restores the portfolio's present state, including its reference ledger. */
  createSnapshot(): () => void {
    const { truth, homes, done, stakes, cats, plans } = this;
    const entries = [...truth.entries];
    const was = structuredClone({ homes, done, stakes, cats, plans });
    return () => {
      truth.entries.clear();
      for (const [id, entry] of entries) truth.entries.set(id, entry);
      Object.assign(homes, was.homes);
      done.splice(0, done.length, ...was.done);
      stakes.splice(0, stakes.length, ...was.stakes);
      cats.splice(0, cats.length, ...was.cats);
      plans.clear();
      for (const [cat, share] of was.plans) plans.set(cat, share);
    };
  }

  /**
   * Records that the category `by` has taken the place of `cat`: wherever `cat` was the app's default category, `by` is
   * now. The target share of `cat` is removed. Called after `cat` was renamed to `by`, or deleted in favour of it.
   */
  replaceCategory(cat: string, by: string): void {
    const { homes, plans } = this;
    for (const home of ['coins', 'shares', 'fund'] as const) if (homes[home] === cat) homes[home] = by;
    plans.delete(cat);
  }
}

function createExchangeKey({ ex, outages }: ExchangeAccount): Parameters<Device['app']['connectExchangeAccount']>[1] {
  return { ex, fields: createDemoKey(ex, outages.key) };
}
/** The name of a category that the user creates for coins of the exchange account. */
const CUSTOM_CATEGORY = 'Надолго';
const PORTFOLIO_OPEN_MS = 10_000;

export class UserPortfolios {
  readonly own: readonly [Portfolio, Portfolio];
  /** The device that has the API key of the exchange account. */
  private keyDevice: Device | null = null;
  /** The current names of the exchange account's renamed categories, by their original names. */
  private readonly categoryNames = new Map<string, string>();
  /** The new categories of the exchange account's coins that the user has moved, by coin. */
  private readonly coinCategories = new Map<string, string>();
  /** The ids that the app has given to the portfolios, or null while there is only one portfolio. */
  private ids: Readonly<Partial<Record<PortfolioKey, string>>> | null = null;

  constructor(
    private readonly today: () => string,
    cats: readonly string[],
    private readonly exchange: ExchangeAccount | null,
  ) {
    const made = (): Portfolio => new Portfolio(new ReferenceLedger(today), cats);
    this.own = [made(), made()];
  }

  /**
   * Returns the reference ledger of a portfolio. The ledgers of the exchange account and of the combined portfolio are
   * computed anew at each call.
   */
  getReferenceLedger(which: PortfolioKey): ReferenceLedger {
    const [first, second] = this.own;
    if (which === 0 || which === 1) return this.own[which].truth;
    const linked = new ReferenceLedger(
      this.today,
      new Map(
        this.exchange?.listReferenceEntries().map((entry, place) => [String(place), this.applyCategoryChanges(entry)]),
      ),
    );
    if (which === 'linked') return linked;
    const other = ReferenceLedger.combine([second.truth]);
    // In the combined portfolio all cash funds are one category, whatever their names are.
    const fund = first.cats.length > 0 ? first.homes.fund : '';
    other.renameCategory(second.homes.fund, fund);
    linked.renameCategory(this.categoryNames.get(CASH_FUND) ?? CASH_FUND, fund);
    return ReferenceLedger.combine([first.truth, other, linked]);
  }

  /**
   * Returns the entry with the present categories of its coins. Moving a coin to another category also moves all its
   * earlier operations.
   */
  private applyCategoryChanges(entry: LedgerEntry): LedgerEntry {
    const catOf = ({ asset, cat = '' }: UnitsChange): string =>
      this.coinCategories.get(asset) ?? this.categoryNames.get(cat) ?? cat;
    return { ...entry, moves: entry.moves.map((move) => ({ ...move, cat: catOf(move) })) };
  }

  /** Moves a coin of the exchange account to another category, or renames one of the account's categories. */
  async editLinkedCategories({ which, size, priced }: Action, device: Device): Promise<string> {
    if (!this.ids?.linked || !(await this.open(device, 'linked'))) return 'has no coins of an account to sort';
    const { app } = device;
    const coin = pickByFraction(app.listAccountCoins(), which);
    if (!coin) return 'has no coins in the account';
    const { id, cat } = coin;
    if (priced) {
      if (!app.moveCoinToCategory(id, CUSTOM_CATEGORY)) return `leaves ${id} in ${cat}`;
      this.coinCategories.set(id, app.listAccountCoins().find((other) => other.id === id)?.cat ?? CUSTOM_CATEGORY);
      return `puts the account's ${id} into ${CUSTOM_CATEGORY}`;
    }
    const name = `${cat.split(' ')[0]} ${Math.floor(size * 100)}`;
    if (!app.renameCategory(cat, name)) return `can't call ${cat} ${name}`;
    for (const [asset, place] of this.coinCategories) if (place === cat) this.coinCategories.set(asset, name);
    const [first = cat] = [...this.categoryNames].find(([, now]) => now === cat) ?? [];
    if (cat !== CUSTOM_CATEGORY) this.categoryNames.set(first, name);
    return `calls the account's ${cat} ${name}`;
  }

  listKeys(): readonly PortfolioKey[] {
    const several: readonly PortfolioKey[] = this.exchange ? [0, 1, 'linked', 'sum'] : [0, 1, 'sum'];
    return this.ids ? several : [0];
  }

  /** Returns which portfolio is open on a device. */
  getOpenKey(device: Device): PortfolioKey {
    const id = device.app.openPortfolio();
    return this.listKeys().find((which) => this.ids?.[which] === id) ?? 0;
  }

  /** Opens a portfolio. Returns false if this device doesn't have it yet. */
  async open(device: Device, which: PortfolioKey): Promise<boolean> {
    const id = this.ids?.[which];
    if (!this.ids || device.app.openPortfolio() === id) return true;
    this.recordReading(device);
    const opened = device.app.openPortfolio(id);
    await device.clock.advance(PORTFOLIO_OPEN_MS);
    if (which === 'linked' && this.exchange) await this.updateLinkedAccount(this.exchange, device);
    return opened === id;
  }

  /** Replaces an expired key, sometimes reloads the history, and records what the app has read of the account. */
  private async updateLinkedAccount(exchange: ExchangeAccount, device: Device): Promise<void> {
    if (device === this.keyDevice && device.online && exchange.outages.hasKeyExpired(device.clock.now)) {
      exchange.outages.replaceKey();
      await device.clock.advanceUntilDone(device.app.replaceExchangeKey(createExchangeKey(exchange)));
    }
    if (device === this.keyDevice && device.online && exchange.shouldReloadHistory())
      await device.clock.advanceUntilDone(device.app.reloadExchangeHistory());
    this.recordReading(device);
  }

  /**
   * Records what the app has read of the exchange account, if the account's portfolio is open. If it was left open, the
   * app reads the account again when it starts.
   */
  recordReading({ app }: Device): void {
    if (!this.ids?.linked || app.openPortfolio() !== this.ids.linked) return;
    this.exchange?.recordReading(app.getAccountReadAt(), app.listUnpricedTransfers(), app.listUnrecordedWithdrawals());
  }

  /**
   * Opens the portfolio in which an operation is to be entered, or returns false if that isn't possible. The first
   * operation for the second portfolio also creates the user's other portfolios.
   */
  async openForEntry(device: Device, into: OwnPortfolioIndex): Promise<boolean> {
    // An exchange account can't be connected without a connection to the network.
    if (into === 1 && !this.ids && this.exchange && !device.online) return false;
    if (into === 1) this.ids ??= await this.createPortfolios(device);
    return this.open(device, into);
  }

  private async createPortfolios(device: Device): Promise<NonNullable<UserPortfolios['ids']>> {
    const first = device.app.openPortfolio();
    const second = device.app.createPortfolio('Второй');
    await device.clock.advance(PORTFOLIO_OPEN_MS);
    const { exchange } = this;
    this.keyDevice = device;
    const linked =
      exchange &&
      (await device.clock.advanceUntilDone(device.app.connectExchangeAccount('Биржа', createExchangeKey(exchange))));
    const members = [first, second, ...(linked ? [linked] : [])];
    // The app has just read the exchange account. This is recorded here, because the figures may not be compared during
    // this visit.
    if (exchange && linked)
      exchange.recordReading(
        device.app.getAccountReadAt(),
        device.app.listUnpricedTransfers(),
        device.app.listUnrecordedWithdrawals(),
      );
    return { 0: first, 1: second, ...(linked && { linked }), sum: device.app.createPortfolio('Вместе', members) };
  }
}
