/** The portfolios of one person, each with its truth: one at first, then a second one and the sum of both. */
import { createDemoKey } from '../../server/simulated/accounts/demo-keys';
import type { Device } from '../device/device';
import { type Entry, Ledger, type Move } from '../truth/ledger';
import { type ExchangeAccount, PAYING } from '../world/exchange';
import { one, type Typed } from './deeds';
import type { Act } from './acts';

/** Kept by hand: the first and the second one. */
export type Own = 0 | 1;
/** What the app can show: also the one that an exchange fills, and the sum of all. */
export type Shown = Own | 'linked' | 'sum';

/** What was entered, as it was typed. */
export interface Done {
  id: string;
  typed: Typed;
}

/** So many units have earned since they were put there. */
export interface Earning {
  id: string;
  asset: string;
  qty: number;
}

/** The categories that coins, shares and money for purchases belong to by themselves, under the names that they have now. */
export type Homes = Record<'coins' | 'shares' | 'fund', string>;

export class Portfolio {
  readonly homes: Homes = { coins: 'Монеты', shares: 'Акции', fund: PAYING };
  readonly done: Done[] = [];
  /** Those that go on. */
  readonly stakes: Earning[] = [];
  /** None of somebody who never says any. */
  readonly cats: string[];
  /** The share of everything that a category is meant to have, where somebody said so. */
  readonly plans = new Map<string, number>();

  constructor(
    readonly truth: Ledger,
    cats: readonly string[],
  ) {
    this.cats = [...cats];
  }

  /** Answers what brings all of this back. */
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

  /** Another category has taken the place of one: it has a new name, or it was given up. */
  replace(cat: string, by: string): void {
    const { homes, plans } = this;
    for (const home of ['coins', 'shares', 'fund'] as const) if (homes[home] === cat) homes[home] = by;
    plans.delete(cat);
  }
}

function keyOf({ ex, outages }: ExchangeAccount): Parameters<Device['app']['connectAccount']>[1] {
  return { ex, fields: createDemoKey(ex, outages.key) };
}
/** A category that the account doesn't make by itself. */
const KEPT = 'Надолго';
const SHOWS_MS = 10_000;

export class Portfolios {
  readonly own: readonly [Portfolio, Portfolio];
  /** The device that has the exchange's key. */
  private keeper: Device | null = null;
  /** Of the account's categories: what they are called by now. */
  private readonly names = new Map<string, string>();
  /** Of the account's coins, those that somebody put elsewhere. */
  private readonly places = new Map<string, string>();
  /** Once there are several. */
  private ids: Readonly<Partial<Record<Shown, string>>> | null = null;

  constructor(
    private readonly today: () => string,
    cats: readonly string[],
    private readonly exchange: ExchangeAccount | null,
  ) {
    const made = (): Portfolio => new Portfolio(new Ledger(today), cats);
    this.own = [made(), made()];
  }

  /** What is true of one of them. */
  truth(which: Shown): Ledger {
    const [first, second] = this.own;
    if (which === 0 || which === 1) return this.own[which].truth;
    const linked = new Ledger(
      this.today,
      new Map(this.exchange?.entries().map((entry, place) => [String(place), this.sorted(entry)])),
    );
    if (which === 'linked') return linked;
    const other = Ledger.sum([second.truth]);
    // The categories that pay are one in the sum, whatever they are called.
    const fund = first.cats.length > 0 ? first.homes.fund : '';
    other.rename(second.homes.fund, fund);
    linked.rename(this.names.get(PAYING) ?? PAYING, fund);
    return Ledger.sum([first.truth, other, linked]);
  }

  /** A coin of the account takes its whole past along into another category. */
  private sorted(entry: Entry): Entry {
    const catOf = ({ asset, cat = '' }: Move): string => this.places.get(asset) ?? this.names.get(cat) ?? cat;
    return { ...entry, moves: entry.moves.map((move) => ({ ...move, cat: catOf(move) })) };
  }

  /** Somebody sorts the coins of the account, or calls a category there something else. */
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

  /** The one that is open there. */
  shown(device: Device): Shown {
    const id = device.app.openPortfolio();
    return this.all().find((which) => this.ids?.[which] === id) ?? 0;
  }

  /** Answers whether the device knows it by now. While there is but one, that one is open. */
  async open(device: Device, which: Shown): Promise<boolean> {
    const id = this.ids?.[which];
    if (!this.ids || device.app.openPortfolio() === id) return true;
    const opened = device.app.openPortfolio(id);
    await device.clock.pass(SHOWS_MS);
    if (which === 'linked' && this.exchange) await this.lookAt(this.exchange, device);
    return opened === id;
  }

  /** Its key is renewed when it's over, and what the app has read by now it must know. */
  private async lookAt(exchange: ExchangeAccount, device: Device): Promise<void> {
    if (device === this.keeper && device.online && exchange.outages.isOver(device.clock.now)) {
      exchange.outages.renew();
      await device.clock.during(device.app.renewKey(keyOf(exchange)));
    }
    if (device === this.keeper && device.online && exchange.makesDoubt())
      await device.clock.during(device.app.readHistoryAnew());
    exchange.hear(device.app.readAt(), device.app.unpricedMoves(), device.app.unrecorded());
  }

  /** For an entry: the others are made when the second one is needed first. */
  async openFor(device: Device, into: Own): Promise<boolean> {
    // An exchange's account is only taken up where there is a connection.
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
    // The app has read the account by now, also where nobody compares anything on this visit.
    if (exchange && linked) exchange.hear(device.app.readAt(), device.app.unpricedMoves(), device.app.unrecorded());
    return { 0: first, 1: second, ...(linked && { linked }), sum: device.app.makePortfolio('Вместе', members) };
  }
}
