/** The portfolios of one person, each with its truth: one at first, then a second one and the sum of both. */
import type { Device } from '../device/device';
import { Ledger } from '../truth/ledger';
import type { Typed } from './deeds';

/** Kept by hand: the first and the second one. */
export type Own = 0 | 1;
/** What the app can show, the sum included. */
export type Shown = Own | 'sum';

/** What was entered, as it was typed. */
export interface Done {
  id: string;
  typed: Typed;
}

export class Portfolio {
  readonly done: Done[] = [];
  /** By their ids, those that go on. */
  readonly stakes: string[] = [];
  /** None of somebody who never says any. */
  readonly cats: string[];

  constructor(
    readonly truth: Ledger,
    cats: readonly string[],
  ) {
    this.cats = [...cats];
  }
}

/** Among the categories, the one that pays for purchases. */
const FUND = 2;
const SHOWS_MS = 10_000;
const ALL: readonly Shown[] = [0, 1, 'sum'];

export class Portfolios {
  readonly own: readonly [Portfolio, Portfolio];
  private ids: Readonly<Record<Shown, string>> | null = null;

  constructor(
    private readonly today: () => string,
    cats: readonly string[],
  ) {
    const made = (): Portfolio => new Portfolio(new Ledger(today), cats);
    this.own = [made(), made()];
  }

  /** What is true of one of them. */
  truth(which: Shown): Ledger {
    if (which !== 'sum') return this.own[which].truth;
    const [first, second] = this.own;
    const other = new Ledger(this.today, new Map(second.truth.entries));
    // The categories that pay are one in the sum, whatever they are called.
    other.rename(second.cats[FUND] ?? '', first.cats[FUND] ?? '');
    return Ledger.sum([first.truth, other]);
  }

  all(): readonly Shown[] {
    return this.ids ? ALL : [0];
  }

  /** Answers whether the device knows it by now. The second one is made when it is needed first. */
  async open(device: Device, which: Shown): Promise<boolean> {
    if (!this.ids && which === 0) return true;
    this.ids ??= await this.make(device);
    const before = device.app.openPortfolio();
    if (before === this.ids[which]) return true;
    const opened = device.app.openPortfolio(this.ids[which]);
    await device.clock.pass(SHOWS_MS);
    return opened === this.ids[which];
  }

  private async make(device: Device): Promise<Record<Shown, string>> {
    const first = device.app.openPortfolio();
    const second = device.app.makePortfolio('Второй');
    await device.clock.pass(SHOWS_MS);
    return { 0: first, 1: second, sum: device.app.makePortfolio('Вместе', [first, second]) };
  }
}
