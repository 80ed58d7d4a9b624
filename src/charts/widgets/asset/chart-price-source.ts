/**
 * Where the prices of an asset chart come from: the average of the exchanges, an exchange that the user has chosen, or,
 * for example for a share, TradingView or Yahoo Finance.
 */
import { store } from '../../../foundation/store';
import { isRecord, recordOrEmpty } from '../../../foundation/type-guards';
import { isTradingViewInstrument, YAHOO_FEED_PREFIX } from '../../../market/archive/instruments';
import { candles } from '../../../market/candles';
import { ex } from '../../../market/ex';
import { AVERAGE_EXCHANGE } from '../../../market/exchanges/exchanges';
import { type RealTimePriceFeed, getRealTimePriceFeed } from '../../../market/ticks/real-time-price';
import type { Instrument } from '../../../market/types';

/** A pair on an exchange, with the symbol that this exchange uses. */
export interface ExchangeListing {
  ex: string;
  sym: string;
}

const CHOICES_RECORD = 'qz-venue';
const POLL_INTERVAL_MS = 3000;

function readExchangeChoices(): Record<string, unknown> {
  const stored = store.loadAux(CHOICES_RECORD);
  return recordOrEmpty(stored);
}

function parseExchangeListing(stored: unknown): ExchangeListing | null {
  if (!isRecord(stored)) return null;
  const { ex: exchange, sym } = stored;
  const valid =
    typeof exchange === 'string' && typeof sym === 'string' && exchange !== AVERAGE_EXCHANGE && ex.is(exchange);
  return valid ? { ex: exchange, sym } : null;
}

export class ChartExchangeSelection {
  /**
   * The instrument whose price is the average of all exchanges, or null if there is no such average, for example for a
   * share.
   */
  readonly average: Instrument | null;
  /**
   * The instrument that the chart shows until the user chooses an exchange: the average price of all exchanges or, if
   * there is none, the asset's own instrument. Drawings, trade marks and demo trading always use this instrument, so
   * that they are the same for all exchanges.
   */
  readonly own: Instrument;
  shown: Instrument;
  venue: ExchangeListing | null = null;
  /**
   * The live price of the instrument without regard to the exchange that the user has chosen. Demo trading uses this
   * price.
   */
  readonly ownPrice: RealTimePriceFeed;
  private pollTimer: ReturnType<typeof setInterval> | undefined;

  /**
   * `onPrice` is called after each price of the chosen exchange. This class fetches these prices itself, because the
   * app's price loop fetches only the average.
   */
  constructor(
    inst: Instrument,
    private readonly onPrice: () => void,
  ) {
    const pair = ex.aggregateSymbol(inst.src, inst.sym);
    this.average = pair ? { ...inst, src: AVERAGE_EXCHANGE, sym: pair, key: `${AVERAGE_EXCHANGE}:${pair}` } : null;
    this.shown = this.own = this.average ?? inst;
    this.ownPrice = getRealTimePriceFeed(this.own);
    this.ownPrice.inst = this.own;
    if (this.average) this.showExchange(parseExchangeListing(readExchangeChoices()[this.average.key]));
  }

  /** Shows the prices of an exchange, or the average if `venue` is null. Remembers the choice on this device. */
  chooseExchange(venue: ExchangeListing | null): void {
    this.showExchange(parseExchangeListing(venue));
    store.saveAux(CHOICES_RECORD, { ...readExchangeChoices(), [this.own.key]: this.venue ?? undefined });
  }

  private showExchange(venue: ExchangeListing | null): void {
    this.stop();
    this.venue = venue;
    this.shown = venue ? { src: venue.ex, sym: venue.sym, key: `${venue.ex}:${venue.sym}`, alt: [] } : this.own;
    this.startPolling();
  }

  /** Starts or resumes the requests for prices of the chosen exchange. Does nothing if the user has chosen none. */
  startPolling(): void {
    const { venue } = this;
    if (!venue || this.pollTimer !== undefined) return;
    this.pollTimer = setInterval(() => document.hidden || void this.fetchPrice(venue), POLL_INTERVAL_MS);
    void this.fetchPrice(venue);
  }

  private async fetchPrice(venue: ExchangeListing): Promise<void> {
    const p = await ex.price(ex.key(venue.ex, venue.sym)).catch(() => null);
    if (this.venue !== venue || this.pollTimer === undefined || !(p && p > 0)) return;
    getRealTimePriceFeed(this.shown).updateFromQuote({ p, ts: Date.now() });
    this.onPrice();
  }

  stop(): void {
    clearInterval(this.pollTimer);
    this.pollTimer = undefined;
  }

  /**
   * The live price that the chart shows: that of the exchange that the user has chosen, if it is available, and
   * otherwise `ownPrice`.
   */
  get price(): RealTimePriceFeed {
    // If the exchange refuses requests from the user's region, the average is shown instead, with its price.
    return this.venue && !this.shown.fallback ? getRealTimePriceFeed(this.shown) : this.ownPrice;
  }

  getExchangeName(): string {
    return ex.name(this.venue?.ex ?? AVERAGE_EXCHANGE);
  }

  label(): string {
    const { shown } = this;
    if (!isTradingViewInstrument(shown)) return `${ex.name(shown.src)} · ${shown.sym}`;
    const feed = candles.via(shown) ?? shown.sym;
    return feed.startsWith(YAHOO_FEED_PREFIX)
      ? `Yahoo Finance · ${feed.slice(YAHOO_FEED_PREFIX.length)}`
      : `TradingView · ${feed}`;
  }
}
