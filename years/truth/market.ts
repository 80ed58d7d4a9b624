/** What things were worth for one person: it depends on where they slept, and on which days they heard the exchangers. */
import { closeOn, priceAt } from '../world/prices';
import { atBank, roublesAt, roublesOn } from '../world/roubles';
import { dayOf, endsOf } from './days';

interface Looker {
  zone: string;
  online: boolean;
}

/** The app asks for coins every few seconds and for shares twice a minute, and a market can jump between. */
const HEARD_SECONDS = [0, 3, 6, 9, 20, 32, 60];

const SUM = 'sum';

export class Market {
  private readonly zones = new Set<string>();
  private readonly heard = new Map<string, { by: Looker; rate: number }[]>();
  /** The day on which each device was looked at last. */
  private readonly looked = new Map<Looker, string>();
  /** The same of each portfolio there, for the other devices: what is seen at the end of a visit reaches them in the next one. */
  private readonly told = new Map<Looker, Map<unknown, string>>();
  private readonly shown = new Map<Looker, Map<unknown, string>>();
  private at: { by: Looker; portfolio: unknown } | null = null;
  /** Of each day, every rate that could be reckoned so far: once told, it stays. */
  private readonly reckoned = new Map<string, Set<number>>();
  /** Of each day, what is true until somebody looks again or a day begins: each is asked for again and again. */
  private readonly known = new Map<string, number[]>();
  private today = '';

  constructor(private readonly now: () => number) {}

  /** The person looks into the app. */
  look<By extends Looker>(devices: readonly By[], exchangersAnswer: boolean, openOn: (device: By) => unknown): void {
    const [today, rate] = [dayOf(this.now()), roublesAt(this.now())];
    this.known.clear();
    for (const by of devices) {
      this.zones.add(by.zone);
      if (!by.online) continue;
      this.looked.set(by, today);
      this.show(by, openOn(by));
      this.told.set(by, new Map(this.shown.get(by)));
      if (exchangersAnswer) this.heard.set(today, [...(this.heard.get(today) ?? []), { by, rate }]);
    }
  }

  /** A device shows one of its portfolios. */
  show(by: Looker, portfolio: unknown): void {
    this.known.clear();
    this.at = { by, portfolio };
    if (portfolio !== SUM) this.shown.set(by, new Map(this.shown.get(by)).set(portfolio, dayOf(this.now())));
  }

  /** The last day of which the portfolio that is looked at has heard from a device. A sum hears it from its members. */
  private lastOf(by: Looker): string {
    const { at } = this;
    if (!at || at.by === by) return this.looked.get(by) ?? '';
    const told = this.told.get(by) ?? new Map<unknown, string>();
    return (at.portfolio === SUM ? [...told.values()].toSorted()[0] : told.get(at.portfolio)) ?? '';
  }

  /** What one device heard is known to the others when it has shown the same portfolio on a later day. */
  private isTold(day: string): boolean {
    return this.heard.get(day)?.some(({ by }) => day === dayOf(this.now()) || this.lastOf(by) > day) ?? false;
  }

  private reckon(day: string, known: readonly string[]): number[] {
    if (known.length === 0) return [atBank(day)];
    return roublesOn(day, new Map(known.map((other) => [other, this.heard.get(other)?.map(({ rate }) => rate) ?? []])));
  }

  /** For a dollar. */
  roubles(day: string): number[] {
    const today = dayOf(this.now());
    if (today !== this.today) this.known.clear();
    this.today = today;
    const rates = this.known.get(day) ?? this.ratesOf(day);
    this.known.set(day, rates);
    return rates;
  }

  private ratesOf(day: string): number[] {
    const own = (this.heard.get(day) ?? []).map(({ rate }) => rate);
    if (this.isTold(day)) return own;
    const rates = this.reckoned.get(day) ?? new Set();
    this.reckoned.set(day, rates);
    const others = [...this.heard.keys()].filter((other) => other !== day);
    // By a device that knows of all of them, or only of those that every device knows. Of two that were apart each knew
    // days of its own, and any of them may have been the nearest.
    const apart = this.looked.size > 1 ? others.map((other) => [other]) : [];
    for (const known of [others, others.filter((other) => this.isTold(other)), ...apart])
      for (const rate of this.reckon(day, known)) rates.add(rate);
    return [...own, ...rates];
  }

  /** Dollars for a unit now, or at the end of an earlier day. Whoever has travelled has had several midnights: each is true. */
  prices(asset: string, day: string): number[] {
    const now = this.now();
    if (day === dayOf(now)) return HEARD_SECONDS.map((ago) => priceAt(asset, now - ago * 1000));
    const ends = endsOf(day, this.zones);
    return this.roubles(day).flatMap((roubles) => ends.map((end) => closeOn(asset, day, end, roubles)));
  }

  price(asset: string, day: string): number {
    return this.prices(asset, day)[0] ?? 0;
  }

  /** Of all that are true, the one that the app has told. */
  nearest(asset: string, day: string, told: number): number {
    const away = (price: number): number => Math.abs(price - told);
    return this.prices(asset, day).toSorted((a, b) => away(a) - away(b))[0] ?? 0;
  }
}
