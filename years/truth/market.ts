/** What things were worth for one person: it depends on where they slept, and on which days they heard the exchangers. */
import type { Life } from '../person/life';
import { setOn, unitsNow, unitsOn } from '../world/currencies';
import { closeOn, priceAt } from '../world/prices';
import { type ReceivedRate, roublesAt, roublesOn } from '../world/roubles';
import { isMoney, quotedIn, SHARES } from '../world/shares';
import { dayAfter, dayOf, endsOf } from './days';

interface Looker {
  zone: string;
  online: boolean;
}

/** The app asks for coins every few seconds and for shares twice a minute, and a market can jump between. */
const HEARD_SECONDS = [0, 3, 6, 9, 20, 32, 60];

/** Exchanges stand a little apart, and a price may be some seconds old. */
const SAME = 0.005;

/** The app doesn't ask the exchangers more often: right after midnight their word of the evening is as good as new. */
const GOOD_FOR = 1_500_000;

const HOUR = 3_600_000;
/** Of earlier days no source tells more than the hours, which begin as their exchange's day does. */
const TOLD_BY_QUARTERS = 55 * 24 * HOUR;
const HOURS_BEGIN = [0, HOUR / 2];
/** Exchanges tell a coin's quarters of an hour for longer, and then its hours alone. */
const COINS_BY_QUARTERS = 100 * 24 * HOUR;

export class Market {
  private readonly zones = new Set<string>();
  private readonly sources: { since: string; by: Life['roubles'] }[];
  private readonly heard = new Map<string, (ReceivedRate & { by: Looker })[]>();
  /** Days that ended by another source: what the exchangers had said by then is forgotten, but earlier days may stand by it. */
  private readonly unused = new Set<string>();
  /** The day on which each device was online last. */
  private readonly online = new Map<Looker, string>();
  /** Of each day, what is true until somebody looks again or a day begins: each is asked for again and again. */
  private readonly known = new Map<string, number[]>();
  /** What each device has heard, until then. */
  private readonly knownBy = new Map<Looker, ReadonlyMap<string, readonly ReceivedRate[]>>();
  private today = '';
  /** The exchangers' last word. */
  private last = { at: 0, rate: 0 };

  constructor(
    private readonly now: () => number,
    /** By the Bank of Russia they count as other money does by its own source. */
    roublesBy: Life['roubles'],
    /** Nobody tells what the market pays for a dollar, or only since a moment ago. */
    private readonly isSilent: () => boolean,
  ) {
    this.sources = [{ since: '', by: roublesBy }];
  }

  /** From today on the person counts roubles by another source: each day that is over keeps its own. */
  countRoublesBy(by: Life['roubles']): void {
    const today = dayOf(this.now());
    this.sources.push({ since: today, by });
    if (by !== 'exchangers') this.unused.add(today);
    this.forget();
  }

  private forget(): void {
    this.known.clear();
    this.knownBy.clear();
  }

  /** The exchangers answer a device. */
  hear(by: Looker): void {
    if (this.sources.at(-1)?.by !== 'exchangers') return;
    this.unused.delete(dayOf(this.now()));
    const [at, day] = [this.now(), dayOf(this.now())];
    this.last = { at, rate: roublesAt(at) };
    this.forget();
    this.heard.set(day, [...(this.heard.get(day) ?? []), { by, ...this.last }]);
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

  /** Units of a money for a dollar. */
  rates(code: string, day: string): readonly number[] {
    if (code === 'USD') return [1];
    const isThen = ({ since }: { since: string }): boolean => since <= day;
    // A portfolio may have begun, and closed that day, only after the source was changed.
    const sources = code === 'RUB' ? this.sources.slice(this.sources.findLastIndex(isThen)) : [];
    const all = sources.flatMap(({ by }) => (by === 'bank' ? [] : by === 'exchangers' ? this.roubles(day) : by));
    return sources.length > 0 && sources.every(({ by }) => by !== 'bank') ? all : [...all, ...this.official(code, day)];
  }

  private official(code: string, day: string): readonly number[] {
    const now = this.now();
    return day === dayOf(now) ? unitsNow(code, now) : unitsOn(code, day, endsOf(day, this.zones), now);
  }

  private roubles(day: string): number[] {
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

  private heardBy(device: Looker): ReadonlyMap<string, readonly ReceivedRate[]> {
    return new Map([...this.heard].filter(([day]) => this.knows(device, day)));
  }

  private lastWord(): number[] {
    return this.now() - this.last.at < GOOD_FOR ? [this.last.rate] : [];
  }

  /**
   * Today's is what was heard today. Of a day that is over it is what the market paid at its midnight, and the exchangers stood
   * as far from it as when they were heard last: on that very day or on the nearest one.
   */
  private ratesOf(day: string): number[] {
    const evening = day === this.today && !this.heard.has(day) ? this.lastWord() : [];
    // It stands as it was said, and from the moment on at which yesterday is closed as that has ended.
    if (evening.length > 0) return [...evening, ...this.roubles(dayAfter(day, -1))];
    const known = { now: this.now(), endsOf: (one: string) => endsOf(one, this.zones), isSilent: this.isSilent() };
    const ratesBy = (device: Looker): readonly number[] => {
      const rates = this.knownBy.get(device) ?? this.heardBy(device);
      this.knownBy.set(device, rates);
      const told = day === this.today ? rates.get(day)?.map(({ rate }) => rate) : undefined;
      if (told) return told;
      const used = new Map([...rates].filter(([on]) => !this.unused.has(on)));
      const by = (words: typeof rates): number[] =>
        words.size > 0 ? roublesOn(day, words, known) : [setOn('RUB', day)];
      return used.size < rates.size ? [...by(used), ...by(rates)] : by(rates);
    };
    return [...new Set([...this.online.keys()].flatMap(ratesBy))];
  }

  /** Dollars for a unit now, or at the end of an earlier day. Whoever has travelled has had several midnights: each is true. */
  prices(asset: string, day: string): number[] {
    const now = this.now();
    const rates = this.rates(quotedIn(asset), day);
    if (day === dayOf(now))
      return HEARD_SECONDS.flatMap((ago) => rates.map((units) => priceAt(asset, now - ago * 1000, units)));
    const ends = endsOf(day, this.zones);
    return rates.flatMap((units) => ends.flatMap((end) => this.closes(asset, day, end, units)));
  }

  /** Where something was traded at a midnight long ago, it may have come a straight way through that hour. */
  private closes(asset: string, day: string, end: number, units: number): number[] {
    const close = closeOn(asset, day, end, units);
    const hourEnds = Math.ceil(end / HOUR) * HOUR;
    if (!SHARES[asset] && this.now() - end > COINS_BY_QUARTERS) return [close, closeOn(asset, day, hourEnds, units)];
    if (!SHARES[asset] || isMoney(asset) || this.now() - end <= TOLD_BY_QUARTERS) return [close];
    const straight = HOURS_BEGIN.map((begins) => {
      const part = ((end - begins) % HOUR) / HOUR;
      // Its first trade: the exchange may have opened with that hour.
      const opened = closeOn(asset, day, Math.min(end, end - part * HOUR + 2000), units);
      return opened * (1 - part) + closeOn(asset, day, end + (1 - part) * HOUR, units) * part;
    });
    return [close, ...straight];
  }

  price(asset: string, day: string): number {
    return this.prices(asset, day)[0] ?? 0;
  }

  /** Of all that are true, the one that the app has told. */
  nearest(asset: string, day: string, told: number): number {
    const away = (price: number): number => Math.abs(price - told);
    return this.prices(asset, day).toSorted((a, b) => away(a) - away(b))[0] ?? 0;
  }

  /** What the app saw, if that was true: a trade at this price has to add up to the last digit. */
  seen(asset: string, day: string, told: number): number {
    const price = this.nearest(asset, day, told);
    return Math.abs(told / price - 1) < SAME ? told : price;
  }
}
