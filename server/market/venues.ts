import { HOUR, SECOND } from '../../src/foundation/time/durations';
import { HOSTS } from '../../src/foundation/network/hosts';
import type { Ask, ListedPair } from '../../src/market/exchanges/adapters/adapter';
import { makeAdapters } from '../../src/market/exchanges/adapters';
import { aggregateSymbol, type ExchangeId, LIST } from '../../src/market/exchanges/exchanges';
import { Strays } from '../../src/market/average/strays';
import { within } from '../../src/market/asking/waiting';
import { Unanswered } from './ask';
import { Rests, SILENCE_MS } from '../outside/rests';
import { Shares } from '../outside/shares';
import { Recent } from '../recent';
import { Tally } from '../requests/kit/tally';
import { forEverybody } from '../requests/waiting/work';

export type Adapters = ReturnType<typeof makeAdapters>;

/** The pairs of one exchange by the name that all exchanges share. */
type PairList = ReadonlyMap<string, ListedPair>;

export interface Venue {
  ex: ExchangeId;
  /** In the exchange's own spelling. */
  sym: string;
}

export interface VenueQuote {
  p: number | null;
  open: number | null;
}

const LISTS_MS = 6 * HOUR;
/** For a list, or for a price. */
export const PATIENCE_MS = 3000;
const TICKER_MS = 4000;
const TICKERS_HELD = 2000;
/** Single prices that all exchanges together are asked for in two seconds. The strictest of them has time for an eighth. */
const TICKERS_ASKED = 80;
/** Here one price weighs as much as the whole list, which then serves for all coins. */
const ALL_AT_ONCE: ExchangeId = 'kucoin';
/** Of what an exchange bears, for the candles that guests ask for; and of what is left of that, for one of them. */
const CANDLES = { part: 0.5, ofOne: 1 / 2 };
/** An exchange's clock may be a little off; data from another minute are no price of now. */
const STALE_MS = 120_000;

function pairList(pairs: readonly ListedPair[]): PairList {
  const now = Date.now();
  return new Map(
    pairs.flatMap((pair) => {
      const name = aggregateSymbol(null, pair.sym);
      const stale = pair.at != null && pair.at > 0 && Math.abs(pair.at - now) >= STALE_MS;
      return name ? [[name, stale ? { ...pair, p: null, open: null } : pair] as const] : [];
    }),
  );
}

/** What the exchanges list and what it costs there. */
export class Venues {
  private readonly lists = new Recent<PairList>(LISTS_MS, LIST.length);
  private readonly tickers = new Recent<VenueQuote>(TICKER_MS, TICKERS_HELD);
  /** An exchange may refuse with an answer like any other. */
  private readonly rests = new Rests();
  private readonly asked = new Tally(TICKERS_ASKED, 2 * SECOND);

  private readonly shares: Shares;

  readonly strays = new Strays();
  readonly adapters: Adapters;

  constructor(ask: Ask, unlimited = false) {
    this.shares = new Shares(() => (unlimited ? Infinity : CANDLES.part), CANDLES.ofOne);
    this.adapters = makeAdapters(async (url, ...how) => {
      this.shares.count(new URL(url));
      return ask(url, ...how);
    });
  }

  /** Whether whoever asks just now has had his share of the exchange's candles. */
  isExhausted(ex: ExchangeId): boolean {
    return !this.shares.allows(new URL(`https://${HOSTS[ex]}`), 0);
  }

  /** Every exchange's whole list; null for those that can't be read. */
  async all(maxAgeMs = LISTS_MS): Promise<ReadonlyMap<ExchangeId, PairList | null>> {
    const asked = LIST.map(([ex]) => this.list(ex, maxAgeMs).catch(() => null));
    const answers = await within(asked, PATIENCE_MS);
    return new Map(LIST.map(([ex], place) => [ex, answers[place] ?? null]));
  }

  async ticker({ ex, sym }: Venue): Promise<VenueQuote> {
    if (ex === ALL_AT_ONCE) {
      const { p = null, open = null } = (await this.list(ex, TICKER_MS)).get(aggregateSymbol(null, sym) ?? '') ?? {};
      return { p, open };
    }
    return this.get(this.tickers, `${ex}:${sym}`, () => {
      this.asked.add('');
      return this.adapters[ex].ticker(sym);
    });
  }

  /** So many single prices were asked for that the exchanges' whole lists cost them less. */
  get manyTickers(): boolean {
    return this.asked.isFull('');
  }

  private list(ex: ExchangeId, maxAgeMs: number): Promise<PairList> {
    return this.get(this.lists, ex, async () => pairList(await this.adapters[ex].symbols()), maxAgeMs);
  }

  private async get<T>(recent: Recent<T>, name: string, ask: () => Promise<T>, maxAgeMs?: number): Promise<T> {
    if (this.rests.has(name)) throw new Error(`${name} failed a moment ago`);
    return forEverybody(() => recent.get(name, () => this.watched(name, ask()), maxAgeMs));
  }

  /** Whoever asks next doesn't wait for what has kept the first one waiting in vain. */
  private async watched<T>(name: string, asking: Promise<T>): Promise<T> {
    const late = setTimeout(() => this.rests.begin(name, SILENCE_MS), PATIENCE_MS);
    try {
      const answer = await asking;
      this.rests.end(name);
      return answer;
    } catch (error) {
      if (!(error instanceof Unanswered)) this.rests.begin(name);
      throw error;
    } finally {
      clearTimeout(late);
    }
  }
}
