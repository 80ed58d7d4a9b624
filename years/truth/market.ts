/** What things were worth for one person: it depends on where they slept, and on which days they heard the exchangers. */
import { closeOn, priceAt } from '../world/prices';
import { roublesAt, roublesOn } from '../world/roubles';
import { dayOf, endsOf } from './days';

export class Market {
  private readonly zones = new Set<string>();
  private readonly heard = new Map<string, number[]>();
  /** Of each day, every rate that could be reckoned so far: once told, it stays. */
  private readonly reckoned = new Map<string, Set<number>>();

  constructor(private readonly now: () => number) {}

  /** The person looks into the app. */
  look(devices: readonly { zone: string; online: boolean }[], exchangersAnswer: boolean): void {
    for (const { zone } of devices) this.zones.add(zone);
    if (!exchangersAnswer || !devices.some(({ online }) => online)) return;
    const today = dayOf(this.now());
    this.heard.set(today, [...(this.heard.get(today) ?? []), roublesAt(this.now())]);
  }

  /** For a dollar. */
  roubles(day: string): number[] {
    const rates = this.reckoned.get(day) ?? new Set();
    this.reckoned.set(day, rates);
    const now = this.heard.size > 0 ? roublesOn(day, this.heard) : [roublesAt(this.now())];
    for (const rate of now) rates.add(rate);
    return [...rates];
  }

  /** Dollars for a unit now, or at the end of an earlier day. Whoever has travelled has had several midnights: each is true. */
  prices(asset: string, day: string): number[] {
    const now = this.now();
    if (day === dayOf(now)) return [priceAt(asset, now)];
    const ends = endsOf(day, this.zones);
    return this.roubles(day).flatMap((roubles) => ends.map((end) => closeOn(asset, day, end, roubles)));
  }

  price(asset: string, day: string): number {
    return this.prices(asset, day)[0] ?? 0;
  }
}
