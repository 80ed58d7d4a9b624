/**
 * The portfolios of one user, each with its reference ledger. There is one at first, later a second one and a combined
 * portfolio.
 */
import { createDemoKey } from '../../server/simulated/accounts/demo-keys';
import type { Device } from '../device/device';
import { type LedgerEntry, ReferenceLedger, type UnitsChange } from '../reference/reference-ledger';
import { type ExchangeAccount, CASH_FUND } from '../world/exchange-account';
import { pickByFraction, type TypedFields } from './operation-actions';
import type { Action } from './actions';

/** The user's own portfolios, in which operations are entered by hand. */
export type OwnPortfolioIndex = 0 | 1;
/** Any portfolio: also the one of the exchange account, and the combined portfolio. */
export type PortfolioKey = OwnPortfolioIndex | 'linked' | 'sum';

/** An operation that the user has entered, with the typed fields. */
export interface EnteredOperation {
  id: string;
  typed: TypedFields;
}

/** A stake of this many units that hasn't ended. */
export interface ActiveStake {
  id: string;
  asset: string;
  qty: number;
}

/** The categories that the app chooses for coins, shares and the money for purchases, under their current names. */
export type DefaultCategories = Record<'coins' | 'shares' | 'fund', string>;

export class Portfolio {
  readonly homes: DefaultCategories = { coins: 'Монеты', shares: 'Акции', fund: CASH_FUND };
  readonly done: EnteredOperation[] = [];
  /** The stakes that haven't ended. */
  readonly stakes: ActiveStake[] = [];
  /** Empty for a user without categories. */
  readonly cats: string[];
  /** The target shares of the categories that have one. */
  readonly plans = new Map<string, number>();

  constructor(
    readonly truth: ReferenceLedger,
    cats: readonly string[],
  ) {
    this.cats = [...cats];
  }

  /** Returns a function that restores the current state. */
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

  /** A category was renamed, or deleted in favour of another one. */
  replaceCategory(cat: string, by: string): void {
    const { homes, plans } = this;
    for (const home of ['coins', 'shares', 'fund'] as const) if (homes[home] === cat) homes[home] = by;
    plans.delete(cat);
  }
}

function createExchangeKey({ ex, outages }: ExchangeAccount): Parameters<Device['app']['connectExchangeAccount']>[1] {
  return { ex, fields: createDemoKey(ex, outages.key) };
}
/** A category that the app doesn't create for the account. */
const CUSTOM_CATEGORY = 'Надолго';
const PORTFOLIO_OPEN_MS = 10_000;

export class UserPortfolios {
  readonly own: readonly [Portfolio, Portfolio];
  /** The device with the exchange key. */
  private keyDevice: Device | null = null;
  /** The account's categories that were renamed: their current names by the original ones. */
  private readonly categoryNames = new Map<string, string>();
  /** The account's coins that the user has moved, with their new categories. */
  private readonly coinCategories = new Map<string, string>();
  /** The ids of the portfolios, once there are several. */
  private ids: Readonly<Partial<Record<PortfolioKey, string>>> | null = null;

  constructor(
    private readonly today: () => string,
    cats: readonly string[],
    private readonly exchange: ExchangeAccount | null,
  ) {
    const made = (): Portfolio => new Portfolio(new ReferenceLedger(today), cats);
    this.own = [made(), made()];
  }

  /** The reference ledger of a portfolio. */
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

  /** A coin that was moved to another category takes its whole history along. */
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

  /** Which portfolio is open on a device. */
  getOpenKey(device: Device): PortfolioKey {
    const id = device.app.openPortfolio();
    return this.listKeys().find((which) => this.ids?.[which] === id) ?? 0;
  }

  /** Opens a portfolio. Returns false if this device doesn't have it yet. */
  async open(device: Device, which: PortfolioKey): Promise<boolean> {
    const id = this.ids?.[which];
    if (!this.ids || device.app.openPortfolio() === id) return true;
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
    exchange.recordReading(
      device.app.getAccountReadAt(),
      device.app.listUnpricedTransfers(),
      device.app.listUnrecordedWithdrawals(),
    );
  }

  /**
   * Opens the portfolio for an operation. The other portfolios are created when the second one is needed for the first
   * time.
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
    // The app has read the account now. That is recorded here because this visit may compare nothing.
    if (exchange && linked)
      exchange.recordReading(
        device.app.getAccountReadAt(),
        device.app.listUnpricedTransfers(),
        device.app.listUnrecordedWithdrawals(),
      );
    return { 0: first, 1: second, ...(linked && { linked }), sum: device.app.createPortfolio('Вместе', members) };
  }
}
