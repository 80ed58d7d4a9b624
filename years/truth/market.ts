/**
 * The prices and exchange rates that are right for one user. They depend on the user's time zones and on the days on
 * which the exchangers' quotes were received.
 */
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

/** Possible ages of a live price: the app requests coins every few seconds and shares twice a minute. */
const HEARD_SECONDS = [0, 3, 6, 9, 20, 32, 60];

/**
 * The allowed relative difference between a price of the app and the right one: exchanges differ a little, and a price
 * may be some seconds old.
 */
const SAME = 0.005;

/** For this long the app reuses an exchanger's quote, also across midnight. */
const GOOD_FOR = 1_500_000;

const HOUR = 3_600_000;
/**
 * For older days sources have only hourly candles of shares. They begin at the full or at the half hour, depending on
 * the exchange.
 */
const TOLD_BY_QUARTERS = 55 * 24 * HOUR;
const HOURS_BEGIN = [0, HOUR / 2];
/** For older days exchanges have only hourly candles of coins. */
const COINS_BY_QUARTERS = 100 * 24 * HOUR;

export class Market {
  private readonly zones = new Set<string>();
  private readonly sources: { since: string; by: Life['roubles'] }[];
  private readonly heard = new Map<string, (ReceivedRate & { by: Looker })[]>();
  /**
   * Days that ended while another source was chosen. The quotes of such a day are ignored, but earlier days may still
   * be based on them.
   */
  private readonly unused = new Set<string>();
  /** The last day on which each device was online. */
  private readonly online = new Map<Looker, string>();
  /** The ruble rates by day, cached until the next visit or the next day. */
  private readonly known = new Map<string, number[]>();
  /** The quotes that each device has, cached in the same way. */
  private readonly knownBy = new Map<Looker, ReadonlyMap<string, readonly ReceivedRate[]>>();
  private today = '';
  /** The last quote of the exchangers. */
  private last = { at: 0, rate: 0 };

  constructor(
    private readonly now: () => number,
    /** With "bank" the ruble is treated like the other currencies. */
    roublesBy: Life['roubles'],
    /** Whether the source of the dollar's market price is unavailable, or was until a moment ago. */
    private readonly isSilent: () => boolean,
  ) {
    this.sources = [{ since: '', by: roublesBy }];
  }

  /** Changes the source of the ruble rate from today on. Closed days keep theirs. */
  countRoublesBy(source: Life['roubles']): void {
    const today = dayOf(this.now());
    this.sources.push({ since: today, by: source });
    if (source !== 'exchangers') this.unused.add(today);
    this.forget();
  }

  private forget(): void {
    this.known.clear();
    this.knownBy.clear();
  }

  /** A device has received a quote of the exchangers. */
  hear(client: Looker): void {
    if (this.sources.at(-1)?.by !== 'exchangers') return;
    this.unused.delete(dayOf(this.now()));
    const [at, day] = [this.now(), dayOf(this.now())];
    this.last = { at, rate: roublesAt(at) };
    this.forget();
    this.heard.set(day, [...(this.heard.get(day) ?? []), { by: client, ...this.last }]);
  }

  /** The user opens the app on these devices. */
  look(devices: readonly Looker[]): void {
    const today = dayOf(this.now());
    this.forget();
    for (const by of devices) {
      this.zones.add(by.zone);
      if (!by.online) continue;
      this.online.set(by, today);
    }
  }

  /** Units of a currency per dollar. If there are several rates, each of them is right. */
  rates(code: string, day: string): readonly number[] {
    if (code === 'USD') return [1];
    const isThen = ({ since }: { since: string }): boolean => since <= day;
    // A portfolio may have been created after the source was changed, and may have closed that day only then.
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

  /**
   * Whether a device has the quotes of that day. Those of another device arrive when that one is online on a later day.
   */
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
   * The rates of today are the quotes received today.
   * For a past day the rate is the market's at midnight plus the exchangers' margin, taken from the quotes of that day
   * or of the nearest one.
   */
  private ratesOf(day: string): number[] {
    const evening = day === this.today && !this.heard.has(day) ? this.lastWord() : [];
    // The quote is used as it is, and later also as it was adjusted when yesterday was closed.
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

  /**
   * Prices in dollars now, or at the end of an earlier day. A user who has changed the time zone had several midnights,
   * and the price at each of them is right.
   */
  prices(asset: string, day: string): number[] {
    const now = this.now();
    const rates = this.rates(quotedIn(asset), day);
    if (day === dayOf(now))
      return HEARD_SECONDS.flatMap((ago) => rates.map((units) => priceAt(asset, now - ago * 1000, units)));
    const ends = endsOf(day, this.zones);
    return rates.flatMap((units) => ends.flatMap((end) => this.closes(asset, day, end, units)));
  }

  /**
   * The closing price. For long past days only hourly candles are available, so the app may have interpolated within
   * the hour of midnight.
   */
  private closes(asset: string, day: string, end: number, units: number): number[] {
    const close = closeOn(asset, day, end, units);
    const hourEnds = Math.ceil(end / HOUR) * HOUR;
    if (!SHARES[asset] && this.now() - end > COINS_BY_QUARTERS) return [close, closeOn(asset, day, hourEnds, units)];
    if (!SHARES[asset] || isMoney(asset) || this.now() - end <= TOLD_BY_QUARTERS) return [close];
    const straight = HOURS_BEGIN.map((begins) => {
      const part = ((end - begins) % HOUR) / HOUR;
      // The first price of the hour: the exchange may have opened only then.
      const opened = closeOn(asset, day, Math.min(end, end - part * HOUR + 2000), units);
      return opened * (1 - part) + closeOn(asset, day, end + (1 - part) * HOUR, units) * part;
    });
    return [close, ...straight];
  }

  price(asset: string, day: string): number {
    return this.prices(asset, day)[0] ?? 0;
  }

  /** The one among the right prices that is closest to the app's. */
  nearest(asset: string, day: string, shownPrice: number): number {
    const away = (price: number): number => Math.abs(price - shownPrice);
    return this.prices(asset, day).toSorted((a, b) => away(a) - away(b))[0] ?? 0;
  }

  /**
   * The app's own price if it is close enough to a right one, since what the app computes from it must match to the
   * last digit.
   */
  seen(asset: string, day: string, shownPrice: number): number {
    const price = this.nearest(asset, day, shownPrice);
    return Math.abs(shownPrice / price - 1) < SAME ? shownPrice : price;
  }
}
