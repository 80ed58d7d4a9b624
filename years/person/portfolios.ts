/**
 * The portfolios of one user, each with its reference ledger. There is one at first, later a second one and a combined
 * portfolio.
 */
import { createDemoKey } from '../../server/simulated/accounts/demo-keys';
import type { Device } from '../device/device';
import { type Entry, Ledger, type Move } from '../truth/ledger';
import { type ExchangeAccount, PAYING } from '../world/exchange';
import { one, type Typed } from './deeds';
import type { Act } from './acts';

/** The user's own portfolios, in which operations are entered by hand. */
export type Own = 0 | 1;
/** Any portfolio: also the one of the exchange account, and the combined portfolio. */
export type Shown = Own | 'linked' | 'sum';

/** An operation that the user has entered, with the typed fields. */
export interface Done {
  id: string;
  typed: Typed;
}

/** A stake of this many units that hasn't ended. */
export interface Earning {
  id: string;
  asset: string;
  qty: number;
}

/** The categories that the app chooses for coins, shares and the money for purchases, under their current names. */
export type Homes = Record<'coins' | 'shares' | 'fund', string>;

export class Portfolio {
  readonly homes: Homes = { coins: 'Монеты', shares: 'Акции', fund: PAYING };
  readonly done: Done[] = [];
  /** The stakes that haven't ended. */
  readonly stakes: Earning[] = [];
  /** Empty for a user without categories. */
  readonly cats: string[];
  /** The target shares of the categories that have one. */
  readonly plans = new Map<string, number>();

  constructor(
    readonly truth: Ledger,
    cats: readonly string[],
  ) {
    this.cats = [...cats];
  }

  /** Returns a function that restores the current state. */
  remember(): () => void {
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
  replace(cat: string, by: string): void {
    const { homes, plans } = this;
    for (const home of ['coins', 'shares', 'fund'] as const) if (homes[home] === cat) homes[home] = by;
    plans.delete(cat);
  }
}

function keyOf({ ex, outages }: ExchangeAccount): Parameters<Device['app']['connectAccount']>[1] {
  return { ex, fields: createDemoKey(ex, outages.key) };
}
/** A category that the app doesn't create for the account. */
const KEPT = 'Надолго';
const SHOWS_MS = 10_000;

export class Portfolios {
  readonly own: readonly [Portfolio, Portfolio];
  /** The device with the exchange key. */
  private keeper: Device | null = null;
  /** The account's categories that were renamed: their current names by the original ones. */
  private readonly names = new Map<string, string>();
  /** The account's coins that the user has moved, with their new categories. */
  private readonly places = new Map<string, string>();
  /** The ids of the portfolios, once there are several. */
  private ids: Readonly<Partial<Record<Shown, string>>> | null = null;

  constructor(
    private readonly today: () => string,
    cats: readonly string[],
    private readonly exchange: ExchangeAccount | null,
  ) {
    const made = (): Portfolio => new Portfolio(new Ledger(today), cats);
    this.own = [made(), made()];
  }

  /** The reference ledger of a portfolio. */
  truth(which: Shown): Ledger {
    const [first, second] = this.own;
    if (which === 0 || which === 1) return this.own[which].truth;
    const linked = new Ledger(
      this.today,
      new Map(this.exchange?.entries().map((entry, place) => [String(place), this.sorted(entry)])),
    );
    if (which === 'linked') return linked;
    const other = Ledger.sum([second.truth]);
    // In the combined portfolio all cash funds are one category, whatever their names are.
    const fund = first.cats.length > 0 ? first.homes.fund : '';
    other.rename(second.homes.fund, fund);
    linked.rename(this.names.get(PAYING) ?? PAYING, fund);
    return Ledger.sum([first.truth, other, linked]);
  }

  /** A coin that was moved to another category takes its whole history along. */
  private sorted(entry: Entry): Entry {
    const catOf = ({ asset, cat = '' }: Move): string => this.places.get(asset) ?? this.names.get(cat) ?? cat;
    return { ...entry, moves: entry.moves.map((move) => ({ ...move, cat: catOf(move) })) };
  }

  /** Moves a coin of the exchange account to another category, or renames one of the account's categories. */
  async sort({ which, size, priced }: Act, device: Device): Promise<string> {
    if (!this.ids?.linked || !(await this.open(device, 'linked'))) return 'has no coins of an account to sort';
    const { app } = device;
    const coin = one(app.coinsOfAccount(), which);
    if (!coin) return 'has no coins in the account';
    const { id, cat } = coin;
    if (priced) {
      if (!app.putCoinInto(id, KEPT)) return `leaves ${id} in ${cat}`;
      this.places.set(id, app.coinsOfAccount().find((other) => other.id === id)?.cat ?? KEPT);
      return `puts the account's ${id} into ${KEPT}`;
    }
    const name = `${cat.split(' ')[0]} ${Math.floor(size * 100)}`;
    if (!app.renameCategory(cat, name)) return `can't call ${cat} ${name}`;
    for (const [asset, place] of this.places) if (place === cat) this.places.set(asset, name);
    const [first = cat] = [...this.names].find(([, now]) => now === cat) ?? [];
    if (cat !== KEPT) this.names.set(first, name);
    return `calls the account's ${cat} ${name}`;
  }

  all(): readonly Shown[] {
    const several: readonly Shown[] = this.exchange ? [0, 1, 'linked', 'sum'] : [0, 1, 'sum'];
    return this.ids ? several : [0];
  }

  /** Which portfolio is open on a device. */
  shown(device: Device): Shown {
    const id = device.app.openPortfolio();
    return this.all().find((which) => this.ids?.[which] === id) ?? 0;
  }

  /** Opens a portfolio. Returns false if this device doesn't have it yet. */
  async open(device: Device, which: Shown): Promise<boolean> {
    const id = this.ids?.[which];
    if (!this.ids || device.app.openPortfolio() === id) return true;
    const opened = device.app.openPortfolio(id);
    await device.clock.pass(SHOWS_MS);
    if (which === 'linked' && this.exchange) await this.lookAt(this.exchange, device);
    return opened === id;
  }

  /** Replaces an expired key, sometimes reloads the history, and records what the app has read of the account. */
  private async lookAt(exchange: ExchangeAccount, device: Device): Promise<void> {
    if (device === this.keeper && device.online && exchange.outages.isOver(device.clock.now)) {
      exchange.outages.renew();
      await device.clock.during(device.app.renewKey(keyOf(exchange)));
    }
    if (device === this.keeper && device.online && exchange.makesDoubt())
      await device.clock.during(device.app.readHistoryAnew());
    exchange.hear(device.app.readAt(), device.app.unpricedMoves(), device.app.unrecorded());
  }

  /**
   * Opens the portfolio for an operation. The other portfolios are created when the second one is needed for the first
   * time.
   */
  async openFor(device: Device, into: Own): Promise<boolean> {
    // An exchange account can't be connected without a connection to the network.
    if (into === 1 && !this.ids && this.exchange && !device.online) return false;
    if (into === 1) this.ids ??= await this.make(device);
    return this.open(device, into);
  }

  private async make(device: Device): Promise<NonNullable<Portfolios['ids']>> {
    const first = device.app.openPortfolio();
    const second = device.app.makePortfolio('Второй');
    await device.clock.pass(SHOWS_MS);
    const { exchange } = this;
    this.keeper = device;
    const linked = exchange && (await device.clock.during(device.app.connectAccount('Биржа', keyOf(exchange))));
    const members = [first, second, ...(linked ? [linked] : [])];
    // The app has read the account now. That is recorded here because this visit may compare nothing.
    if (exchange && linked) exchange.hear(device.app.readAt(), device.app.unpricedMoves(), device.app.unrecorded());
    return { 0: first, 1: second, ...(linked && { linked }), sum: device.app.makePortfolio('Вместе', members) };
  }
}
