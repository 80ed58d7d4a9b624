/**
 * The prices and exchange rates that are right for one user. They depend on the user's time zones and on the days on
 * which the exchangers' quotes were received.
 */
import { getOfficialRate, listPossibleCurrentRates, listPossibleRates } from '../world/currencies';
import { getClosingPrice, getDollarPrice } from '../world/prices';
import { type ReceivedQuote, getExchangerRate, listPossibleExchangerRates } from '../world/exchanger-rates';
import { isCurrency, getQuoteCurrency, LISTED_ASSETS } from '../world/listed-assets';
import { dayAfter, dayOf, listMidnights } from './days';

/**
 * The source of the ruble rate. With "bank", it is the official rate of the central bank. A number is the user's own
 * rate, which is the same on all days.
 */
export type RubleRateSource = 'exchangers' | 'bank' | number;

interface MarketClient {
  zone: string;
  online: boolean;
}

/** Possible ages of a live price: the app requests coins every few seconds and shares twice a minute. */
const PRICE_AGES_SECONDS = [0, 3, 6, 9, 20, 32, 60];

/**
 * The allowed relative difference between a price of the app and the right one: exchanges differ a little, and a price
 * may be some seconds old.
 */
const PRICE_TOLERANCE = 0.005;

/** How long the app reuses an exchanger's quote, even across midnight. */
const QUOTE_CACHE_MS = 1_500_000;

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
/**
 * The age up to which data sources have 15-minute candles of shares. For older days they have only hourly candles,
 * which begin at the full or at the half hour, depending on the exchange.
 */
const SHARE_QUARTER_HOURS_MS = 55 * DAY_MS;
const HOUR_OFFSETS_MS = [0, HOUR_MS / 2];
/**
 * How far the app's closing price of a metal may be from the right one, as a share. Browsers can't fetch candles of
 * metals, so the app takes those of a futures contract and scales them to the current quote. The price may have moved
 * in the seconds between the quote and the candles.
 */
const METAL_TOLERANCE = 0.002;
/** The hour in New York during which metals aren't traded. Their trading day ends when this hour begins. */
const METAL_PAUSE_HOUR = '17';
const newYorkHour = new Intl.DateTimeFormat('en-US', {
  timeZone: 'America/New_York',
  hour: 'numeric',
  hourCycle: 'h23',
});

/**
 * Returns the moments whose prices of a metal are right for a midnight. If the midnight is in the daily pause of
 * trading, the app may use the previous close that a quote contains. The simulated TradingView closes metals only at
 * the next midnight in UTC.
 */
function listMetalCloses(midnight: number): number[] {
  const isPaused = newYorkHour.format(midnight) === METAL_PAUSE_HOUR;
  return isPaused ? [midnight, Math.ceil(midnight / DAY_MS) * DAY_MS] : [midnight];
}

/** The age up to which the app uses 15-minute candles of coins. For older days it uses hourly candles. */
const COIN_QUARTER_HOURS_MS = 100 * DAY_MS;

export class ReferenceMarket {
  private readonly zones = new Set<string>();
  private readonly rateSources: { since: string; by: RubleRateSource }[];
  private readonly quotesByDay = new Map<string, (ReceivedQuote & { by: MarketClient })[]>();
  /**
   * Days on which the user switched from the exchangers' ruble rate to another source and didn't switch back. The app
   * ignores the exchangers' quotes of such a day, but may already have used them for the rates of earlier days.
   */
  private readonly ignoredDays = new Set<string>();
  /** The last day on which each device was online. */
  private readonly lastOnlineDay = new Map<MarketClient, string>();
  /**
   * The exchangers' ruble rates by day. This cache is cleared at each visit, each new quote, each new day and each
   * change of the rate's source.
   */
  private readonly ratesByDay = new Map<string, number[]>();
  /** The exchangers' quotes that each device has, by day. This cache is cleared together with `ratesByDay`. */
  private readonly quotesByClient = new Map<MarketClient, ReadonlyMap<string, readonly ReceivedQuote[]>>();
  private today = '';
  /** The last quote of the exchangers. */
  private lastQuote = { at: 0, rate: 0 };

  constructor(
    private readonly now: () => number,
    /** The source of the ruble rate at the beginning. */
    roublesBy: RubleRateSource,
    /** Returns whether the source of market exchange rates was unavailable at any time in the last hour. */
    private readonly isSilent: () => boolean,
  ) {
    this.rateSources = [{ since: '', by: roublesBy }];
  }

  /** Changes the source of the ruble rate from today on. Closed days keep theirs. */
  setRubleRateSource(source: RubleRateSource): void {
    const today = dayOf(this.now());
    this.rateSources.push({ since: today, by: source });
    if (source !== 'exchangers') this.ignoredDays.add(today);
    this.clearCaches();
  }

  private clearCaches(): void {
    this.ratesByDay.clear();
    this.quotesByClient.clear();
  }

  /**
   * Records that a device has received the exchangers' current quote. Does nothing if the user has chosen another
   * source of the ruble rate.
   */
  addExchangerQuote(client: MarketClient): void {
    if (this.rateSources.at(-1)?.by !== 'exchangers') return;
    this.ignoredDays.delete(dayOf(this.now()));
    const [at, day] = [this.now(), dayOf(this.now())];
    this.lastQuote = { at, rate: getExchangerRate(at) };
    this.clearCaches();
    this.quotesByDay.set(day, [...(this.quotesByDay.get(day) ?? []), { by: client, ...this.lastQuote }]);
  }

  /**
   * Records that the app was opened on these devices: their time zones, and for devices that are online also the day.
   */
  recordVisit(devices: readonly MarketClient[]): void {
    const today = dayOf(this.now());
    this.clearCaches();
    for (const by of devices) {
      this.zones.add(by.zone);
      if (!by.online) continue;
      this.lastOnlineDay.set(by, today);
    }
  }

  /**
   * Returns the right exchange rates of a currency on a day, in units per dollar. There may be several, for example if
   * two devices received different quotes.
   */
  rates(code: string, day: string): readonly number[] {
    if (code === 'USD') return [1];
    const isThen = ({ since }: { since: string }): boolean => since <= day;
    // The sources chosen later are allowed, too. A portfolio may have been created after a change of the source, and
    // may have closed this day only then.
    const sources = code === 'RUB' ? this.rateSources.slice(this.rateSources.findLastIndex(isThen)) : [];
    const all = sources.flatMap(({ by }) =>
      by === 'bank' ? [] : by === 'exchangers' ? this.listExchangerRates(day) : by,
    );
    return sources.length > 0 && sources.every(({ by }) => by !== 'bank')
      ? all
      : [...all, ...this.listOfficialRates(code, day)];
  }

  private listOfficialRates(code: string, day: string): readonly number[] {
    const now = this.now();
    return day === dayOf(now)
      ? listPossibleCurrentRates(code, now)
      : listPossibleRates(code, day, listMidnights(day, this.zones), now);
  }

  private listExchangerRates(day: string): number[] {
    const today = dayOf(this.now());
    if (today !== this.today) this.clearCaches();
    this.today = today;
    const rates = this.ratesByDay.get(day) ?? this.calculateExchangerRates(day);
    this.ratesByDay.set(day, rates);
    return rates;
  }

  /**
   * Returns whether a device has exchangers' quotes of that day. A quote that another device received is synchronised
   * only when that other device is online on a later day.
   */
  private hasQuotesOf(device: MarketClient, day: string): boolean {
    return (
      this.quotesByDay.get(day)?.some(({ by }) => by === device || (this.lastOnlineDay.get(by) ?? '') > day) ?? false
    );
  }

  private listQuotesOf(device: MarketClient): ReadonlyMap<string, readonly ReceivedQuote[]> {
    return new Map([...this.quotesByDay].filter(([day]) => this.hasQuotesOf(device, day)));
  }

  private listCachedQuote(): number[] {
    return this.now() - this.lastQuote.at < QUOTE_CACHE_MS ? [this.lastQuote.rate] : [];
  }

  /**
   * Returns the ruble rates that are right for a day if the user has chosen the exchangers as the source. For today
   * these are the quotes received today, or a quote from shortly before midnight. Otherwise the rate is the market's at
   * the end of the day (for today, the current one) plus the exchangers' margin, taken from the nearest day with
   * quotes. Without any quotes it is the central bank's rate.
   */
  private calculateExchangerRates(day: string): number[] {
    const evening = day === this.today && !this.quotesByDay.has(day) ? this.listCachedQuote() : [];
    // The app first uses the cached quote itself, and later the quote as it was adjusted when yesterday was closed.
    if (evening.length > 0) return [...evening, ...this.listExchangerRates(dayAfter(day, -1))];
    const known = {
      now: this.now(),
      endsOf: (one: string) => listMidnights(one, this.zones),
      isSilent: this.isSilent(),
    };
    const ratesBy = (device: MarketClient): readonly number[] => {
      const rates = this.quotesByClient.get(device) ?? this.listQuotesOf(device);
      this.quotesByClient.set(device, rates);
      const told = day === this.today ? rates.get(day)?.map(({ rate }) => rate) : undefined;
      if (told) return told;
      const used = new Map([...rates].filter(([on]) => !this.ignoredDays.has(on)));
      const by = (words: typeof rates): number[] =>
        words.size > 0 ? listPossibleExchangerRates(day, words, known) : [getOfficialRate('RUB', day)];
      return used.size < rates.size ? [...by(used), ...by(rates)] : by(rates);
    };
    return [...new Set([...this.lastOnlineDay.keys()].flatMap(ratesBy))];
  }

  /**
   * Returns the right prices of an asset in dollars: for today the current ones, for an earlier day those at its end. A
   * user who has changed the time zone had several midnights, and the price at each of them is right.
   */
  prices(asset: string, day: string): number[] {
    const now = this.now();
    const rates = this.rates(getQuoteCurrency(asset), day);
    if (day === dayOf(now))
      return PRICE_AGES_SECONDS.flatMap((ago) => rates.map((units) => getDollarPrice(asset, now - ago * 1000, units)));
    const isMetal = LISTED_ASSETS[asset]?.tvType === 'commodity';
    const midnights = listMidnights(day, this.zones);
    const ends = isMetal ? midnights.flatMap(listMetalCloses) : midnights;
    const closes = rates.flatMap((units) => ends.flatMap((end) => this.listClosingPrices(asset, day, end, units)));
    return isMetal ? [0, -METAL_TOLERANCE, METAL_TOLERANCE].flatMap((off) => closes.map((p) => p * (1 + off))) : closes;
  }

  /**
   * Returns the prices that are right for the midnight `end`. For days long past the app has only hourly candles, so it
   * may use the price at the end of the hour or interpolate within the hour.
   */
  private listClosingPrices(asset: string, day: string, end: number, units: number): number[] {
    const close = getClosingPrice(asset, day, end, units);
    const hourEnds = Math.ceil(end / HOUR_MS) * HOUR_MS;
    if (!LISTED_ASSETS[asset] && this.now() - end > COIN_QUARTER_HOURS_MS)
      return [close, getClosingPrice(asset, day, hourEnds, units)];
    if (!LISTED_ASSETS[asset] || isCurrency(asset) || this.now() - end <= SHARE_QUARTER_HOURS_MS) return [close];
    const straight = HOUR_OFFSETS_MS.map((begins) => {
      const part = ((end - begins) % HOUR_MS) / HOUR_MS;
      // This is the first price of the hourly candle. It is taken just after the candle's start, because the exchange
      // may have opened only then.
      const opened = getClosingPrice(asset, day, Math.min(end, end - part * HOUR_MS + 2000), units);
      return opened * (1 - part) + getClosingPrice(asset, day, end + (1 - part) * HOUR_MS, units) * part;
    });
    return [close, ...straight];
  }

  getPrice(asset: string, day: string): number {
    return this.prices(asset, day)[0] ?? 0;
  }

  /** Returns the right price that is closest to the price shown by the app. */
  getNearestPrice(asset: string, day: string, shownPrice: number): number {
    const away = (price: number): number => Math.abs(price - shownPrice);
    return this.prices(asset, day).toSorted((a, b) => away(a) - away(b))[0] ?? 0;
  }

  /**
   * Returns the price shown by the app if it is close enough to a right price, otherwise the right price. Figures that
   * the app computes from its own price can then be checked exactly.
   */
  getConfirmedPrice(asset: string, day: string, shownPrice: number): number {
    const price = this.getNearestPrice(asset, day, shownPrice);
    return Math.abs(shownPrice / price - 1) < PRICE_TOLERANCE ? shownPrice : price;
  }
}
