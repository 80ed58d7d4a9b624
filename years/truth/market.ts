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

/** The app doesn't ask the exchangers more often: right after midnight their word of the evening is as good as new. */
const GOOD_FOR = 1_500_000;

export class Market {
  private readonly zones = new Set<string>();
  private readonly heard = new Map<string, { by: Looker; rate: number }[]>();
  /** The day on which each device was online last. */
  private readonly online = new Map<Looker, string>();
  /** Of each day, what is true until somebody looks again or a day begins: each is asked for again and again. */
  private readonly known = new Map<string, number[]>();
  /** What each device has heard, until then. */
  private readonly knownBy = new Map<Looker, ReadonlyMap<string, readonly number[]>>();
  private today = '';
  /** The exchangers' last word. */
  private last = { at: 0, rate: 0 };

  constructor(private readonly now: () => number) {}

  private forget(): void {
    this.known.clear();
    this.knownBy.clear();
  }

  /** The exchangers answer a device. */
  hear(by: Looker): void {
    const [at, day] = [this.now(), dayOf(this.now())];
    this.last = { at, rate: roublesAt(at) };
    this.forget();
    this.heard.set(day, [...(this.heard.get(day) ?? []), { by, rate: this.last.rate }]);
  }

  /** The person looks into the app. */
  look(devices: readonly Looker[]): void {
    const today = dayOf(this.now());
    this.forget();
    for (const by of devices) {
      this.zones.add(by.zone);
      if (!by.online) continue;
      this.online.set(by, today);
    }
  }

  /** For a dollar. */
  roubles(day: string): number[] {
    const today = dayOf(this.now());
    if (today !== this.today) this.forget();
    this.today = today;
    const rates = this.known.get(day) ?? this.ratesOf(day);
    this.known.set(day, rates);
    return rates;
  }

  /** What a device heard today still changes. It tells the others on the next day on which it is online. */
  private knows(device: Looker, day: string): boolean {
    return this.heard.get(day)?.some(({ by }) => by === device || (this.online.get(by) ?? '') > day) ?? false;
  }

  private heardBy(device: Looker): ReadonlyMap<string, readonly number[]> {
    const heard = [...this.heard].filter(([day]) => this.knows(device, day));
    return new Map(heard.map(([day, words]) => [day, words.map(({ rate }) => rate)]));
  }

  private lastWord(): number[] {
    return this.now() - this.last.at < GOOD_FOR ? [this.last.rate] : [];
  }

  /** What was heard on the day, and what those devices reckon that don't know it yet. */
  private ratesOf(day: string): number[] {
    const evening = day === this.today && !this.heard.has(day) ? this.lastWord() : [];
    if (evening.length > 0) return evening;
    const ratesBy = (device: Looker): readonly number[] => {
      const rates = this.knownBy.get(device) ?? this.heardBy(device);
      this.knownBy.set(device, rates);
      return rates.get(day) ?? (rates.size > 0 ? roublesOn(day, rates) : [atBank(day)]);
    };
    return [...new Set([...this.online.keys()].flatMap(ratesBy))];
  }

  /** Dollars for a unit now, or at the end of an earlier day. Whoever has travelled has had several midnights: each is true. */
  prices(asset: string, day: string): number[] {
    const now = this.now();
    if (day === dayOf(now)) {
      const rates = [undefined, ...this.lastWord()];
      return HEARD_SECONDS.flatMap((ago) => rates.map((roubles) => priceAt(asset, now - ago * 1000, roubles)));
    }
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
