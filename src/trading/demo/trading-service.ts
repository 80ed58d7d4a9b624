/**
 * Trades with the account and instrument of a `TradeContext`. The trading panel and the trading window use this
 * service.
 */
import { isPriceFreshEnoughToTrade } from '../../charts/widgets/asset/running-candle';
import type { TradeContext } from '../../charts/widgets/asset/types';
import { T } from '../../foundation/i18n';
import { formatUsd } from '../../foundation/text/money';
import { formatPrice } from '../../foundation/text/numbers';
import { formatDate } from '../../foundation/time/date-text';
import { getDayOfMoment } from '../../foundation/time/clock';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { toast } from '../../foundation/ui/toasts';
import type { PaperAccount } from '../account/account';
import type { IntendedTrade } from '../account/amounts';
import { isPositiveNumber } from '../account/record';
import type { OrderRequest, MaybePrice, OrderResult, Side } from '../account/types';
import { refreshPolledPrice, isPricePolled } from './polled-prices';
import { findLastPriceIfDelisted, getLiveOrStoredPositionPrice } from './last-price';
import { getLastPriceUnlessSplitSuspected, splitInstrumentKey, getLatestPriceEvenIfSplitSuspected } from './prices';
import { isPriceAwaitingSplitCheck, checkPriceAndApplyFetchedSplits } from './split-guard';
import { showPositionClosingResultToast } from './order-toasts';

export type OrderInput = Pick<OrderRequest, 'side' | 'type' | 'qty' | 'price' | 'tp' | 'sl'>;

export class TradingService {
  private isRequestingPrice = false;

  constructor(private readonly context: TradeContext) {}

  get account(): PaperAccount {
    return this.context.account();
  }

  get key(): string {
    return this.context.key();
  }

  get title(): string {
    return this.context.title();
  }

  get price(): number | null {
    const price = this.context.price?.();
    const isOnHold = this.account.kind === 'demo' && isPriceAwaitingSplitCheck(this.key);
    return isPositiveNumber(price) && !isOnHold ? price : null;
  }

  /**
   * The price at which a market order can be executed now. Null if there is no usable price, for example because the
   * last one is outdated.
   */
  get mkt(): number | null {
    return this.context.current?.() === false ? null : this.price;
  }

  /**
   * The name of the price that is used for trading, usually the average of all exchanges. Empty if the chart shows this
   * price anyway, and during a replay.
   */
  get priceName(): string {
    return this.context.priceName?.() ?? '';
  }

  getTradablePrice(key: string): number | null {
    if (key === this.key) return this.mkt;
    const quote = getLastPriceUnlessSplitSuspected(key);
    return quote && isPriceFreshEnoughToTrade(quote.ts, splitInstrumentKey(key)?.[0]) ? quote.p : null;
  }

  /**
   * Returns the price that is used to value a position for a withdrawal, and to check the price of a take profit or
   * stop loss. While a stock market is closed, the last price counts; a crypto price must be current.
   */
  getWithdrawalPrice = (key: string): number | null =>
    splitInstrumentKey(key)?.[0] === 'tv' ? this.priceOf(key) : this.getTradablePrice(key);

  get time(): number {
    return this.context.t?.() ?? Date.now();
  }

  fmt = (price: number): string => this.context.fmt?.(price) ?? formatPrice(price);

  /**
   * Formats a price. The chart's format is used only for the chart's own instrument, because its currency and decimals
   * may not suit other instruments.
   */
  formatPriceOfInstrument = (key: string, price: number): string =>
    key === this.key ? this.fmt(price) : splitInstrumentKey(key)?.[0] === 'tv' ? formatPrice(price) : formatUsd(price);

  priceOf = (key: string): number | null => (key === this.key ? this.price : getLiveOrStoredPositionPrice(key));

  /**
   * Returns the liquidation price to show. Null if none is known, and for a position without leverage in isolated
   * margin mode.
   */
  getShownLiquidationPrice(key: string): number | null {
    const { account } = this;
    const usesMargin = (account.position(key)?.lev ?? 1) > 1 || account.mode() === 'cross';
    return usesMargin ? account.liqPrice(key, this.priceOf) : null;
  }

  createIntendedTrade(price: MaybePrice, side?: Side): IntendedTrade {
    return { account: this.account, key: this.key, priceOf: this.priceOf, price, side };
  }

  private async hasFreshPrice(key: string): Promise<boolean> {
    if (!(await refreshPolledPrice(key))) return false;
    const quote = getLatestPriceEvenIfSplitSuspected(key);
    return !quote || checkPriceAndApplyFetchedSplits(this.account, key, quote.p);
  }

  /**
   * Calls `onPrice`, which makes the trade. With the demo account, an instrument whose price is polled and not streamed
   * needs a fresh price, which is requested first. Further clicks are ignored during this request. If no usable price
   * is found, `onNoPrice` is called instead of `onPrice`.
   */
  async trade(
    key: string,
    onPrice: () => void,
    onNoPrice = (): void => toast(T('Нет текущей цены'), 'err'),
  ): Promise<void> {
    const { account } = this;
    if (account.kind === 'replay' || !isPricePolled(key)) return onPrice();
    if (this.isRequestingPrice) return;
    this.isRequestingPrice = true;
    const hasPrice = await this.hasFreshPrice(key).catch(() => false);
    this.isRequestingPrice = false;
    // A replay with its own account may have started on the chart while the price was requested.
    if (this.account !== account) return;
    if (hasPrice) onPrice();
    else onNoPrice();
  }

  /**
   * Closes a position. If the instrument is no longer traded, the user is asked whether to close at its last known
   * price.
   */
  async close(key: string, onChange: () => void): Promise<void> {
    const { account } = this;
    const closeAt = (price: MaybePrice): void => {
      showPositionClosingResultToast(account, account.close(key, price, this.time));
      onChange();
    };
    const offerLastPrice = async (): Promise<void> => {
      if (this.isRequestingPrice) return;
      this.isRequestingPrice = true;
      const last = account.kind === 'demo' ? await findLastPriceIfDelisted(account, key).catch(() => null) : null;
      this.isRequestingPrice = false;
      const t = account.position(key)?.title || key;
      const details = last && {
        t,
        p: this.formatPriceOfInstrument(key, last.p),
        d: formatDate(getDayOfMoment(last.ts)),
      };
      const text =
        details && T('{t}: цены, по которой можно торговать, больше нет. Последняя известная — {p}, {d}.', details);
      if (!text || (await askToConfirm(T('Закрыть позицию'), text, T('Закрыть'))))
        closeAt(this.getTradablePrice(key) ?? last?.p);
    };
    await this.trade(
      key,
      () => (this.getTradablePrice(key) ? closeAt(this.getTradablePrice(key)) : void offerLastPrice()),
      offerLastPrice,
    );
  }

  placeOrder(request: OrderInput): OrderResult {
    const { key, title, mkt, time, priceOf } = this;
    return this.account.place({ ...request, key, title, mkt, t: time, priceOf });
  }
}
