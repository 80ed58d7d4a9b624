/**
 * Where the prices of an asset chart come from: the average of the exchanges, an exchange that the user has chosen, or
 * TradingView.
 */
import { store } from '../../../foundation/store';
import { isRecord, recordOrEmpty } from '../../../foundation/type-guards';
import { isTradingView, YAHOO_FEED } from '../../../market/archive/instruments';
import { candles } from '../../../market/candles';
import { ex } from '../../../market/ex';
import { AVERAGE_EXCHANGE } from '../../../market/exchanges/exchanges';
import { type RealTimePrice, getRealTimePrice } from '../../../market/ticks/real-time-price';
import type { Instrument } from '../../../market/types';

/** A pair on an exchange, with the symbol that this exchange uses. */
export interface ExchangeListing {
  ex: string;
  sym: string;
}

const CHOICES = 'qz-venue';
const POLL_EVERY = 3000;

function choices(): Record<string, unknown> {
  const stored = store.loadAux(CHOICES);
  return recordOrEmpty(stored);
}

function asVenue(stored: unknown): ExchangeListing | null {
  if (!isRecord(stored)) return null;
  const { ex: exchange, sym } = stored;
  const valid =
    typeof exchange === 'string' && typeof sym === 'string' && exchange !== AVERAGE_EXCHANGE && ex.is(exchange);
  return valid ? { ex: exchange, sym } : null;
}

export class ChartPriceSource {
  /** The average of all exchanges, or null if the instrument has none. */
  readonly average: Instrument | null;
  /** The instrument regardless of the chosen exchange. Drawings, marks and demo trading use its key. */
  readonly own: Instrument;
  shown: Instrument;
  venue: ExchangeListing | null = null;
  /** The live price of `own`. */
  readonly ownPrice: RealTimePrice;
  private poll: ReturnType<typeof setInterval> | undefined;

  /**
   * `onPrice` is called when the chosen exchange has returned a price. The app's price loop fetches only the average.
   */
  constructor(
    inst: Instrument,
    private readonly onPrice: () => void,
  ) {
    const pair = ex.aggregateSymbol(inst.src, inst.sym);
    this.average = pair ? { ...inst, src: AVERAGE_EXCHANGE, sym: pair, key: `${AVERAGE_EXCHANGE}:${pair}` } : null;
    this.shown = this.own = this.average ?? inst;
    this.ownPrice = getRealTimePrice(this.own);
    this.ownPrice.inst = this.own;
    if (this.average) this.show(asVenue(choices()[this.average.key]));
  }

  /** Shows another exchange, or the average for null, and remembers the choice on this device. */
  choose(venue: ExchangeListing | null): void {
    this.show(asVenue(venue));
    store.saveAux(CHOICES, { ...choices(), [this.own.key]: this.venue ?? undefined });
  }

  private show(venue: ExchangeListing | null): void {
    this.stop();
    this.venue = venue;
    this.shown = venue ? { src: venue.ex, sym: venue.sym, key: `${venue.ex}:${venue.sym}`, alt: [] } : this.own;
    this.follow();
  }

  /** Starts to fetch prices of the chosen exchange, also after a stop. */
  follow(): void {
    const { venue } = this;
    if (!venue || this.poll !== undefined) return;
    this.poll = setInterval(() => document.hidden || void this.ask(venue), POLL_EVERY);
    void this.ask(venue);
  }

  private async ask(venue: ExchangeListing): Promise<void> {
    const p = await ex.price(ex.key(venue.ex, venue.sym)).catch(() => null);
    if (this.venue !== venue || this.poll === undefined || !(p && p > 0)) return;
    getRealTimePrice(this.shown).updateFromQuote({ p, ts: Date.now() });
    this.onPrice();
  }

  stop(): void {
    clearInterval(this.poll);
    this.poll = undefined;
  }

  /** The live price of the shown instrument. */
  get price(): RealTimePrice {
    // If the exchange refuses requests from the user's region, the average is shown instead, with its price.
    return this.venue && !this.shown.fallback ? getRealTimePrice(this.shown) : this.ownPrice;
  }

  venueName(): string {
    return ex.name(this.venue?.ex ?? AVERAGE_EXCHANGE);
  }

  label(): string {
    const { shown } = this;
    if (!isTradingView(shown)) return `${ex.name(shown.src)} · ${shown.sym}`;
    const feed = candles.via(shown) ?? shown.sym;
    return feed.startsWith(YAHOO_FEED) ? `Yahoo Finance · ${feed.slice(YAHOO_FEED.length)}` : `TradingView · ${feed}`;
  }
}
