/** Trades from a chart with the chart's account, and stores the values of the trading window. */
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { formatNumberForInput, parseNumberOrNullIfEmpty } from '../../forms/fields/number-format';
import { i18n, T } from '../../foundation/i18n';
import { getSmallNumberDecimals } from '../../foundation/text/numbers';
import {
  replaceNonPositiveByNaN,
  convertAmountToQuantity,
  type QuantityOrMarginUnit,
  getDefaultAmount,
} from '../account/amounts';
import { isPositiveNumber } from '../account/record';
import type { Order, OrderType, MaybePrice, OrderResult, BracketRole, Side } from '../account/types';
import { TradingService, type OrderInput } from '../demo/trading-service';
import { showToastOnceAccountSaved, showOrderResultToast } from '../demo/order-toasts';
import { runWithOrderLineSyncPaused } from './bound-orders';
import { readTradeWindowState } from './window/window-state';
import { toast } from '../../foundation/ui/toasts';

export type PriceField = 'price' | BracketRole;

/** The values of the trading window's fields. Numbers are kept as the text of their input fields. */
export interface ChartOrderDraft extends Record<PriceField | 'qty', string> {
  type: OrderType;
  unit: QuantityOrMarginUnit;
  /** Whether the user has set the amount. Until then, the trading window suggests one. */
  own: boolean;
}

const EMPTY_DRAFT = { type: 'market', qty: '', price: '', tp: '', sl: '', own: false } as const;

function readLastUnit(): QuantityOrMarginUnit {
  const { unit } = readTradeWindowState();
  return unit === 'usd' || unit === 'pct' ? unit : 'qty';
}

export class ChartTradingService extends TradingService {
  private readonly draft: ChartOrderDraft = { ...EMPTY_DRAFT, unit: readLastUnit() };
  private lang = i18n.lang;

  /** `redraw` updates the trading window and all elements over the plot. */
  constructor(
    readonly widget: AssetChart,
    private readonly redraw: () => void,
  ) {
    super(widget.tradeCtx());
  }

  /**
   * The values of the trading window's fields. They are cleared when the language changes, because the same text could
   * mean another number in the new language.
   */
  get state(): ChartOrderDraft {
    if (this.lang !== i18n.lang) this.clearDraft();
    return this.draft;
  }

  /** Returns a field's number: null if the field is empty, NaN if it doesn't contain a positive number. */
  parseDraftField(field: PriceField | 'qty'): number | null {
    return replaceNonPositiveByNaN(parseNumberOrNullIfEmpty(this.state[field]));
  }

  writeDraftField(field: PriceField | 'qty', value: number): void {
    this.state[field] =
      value > 0 ? formatNumberForInput(value, field === 'qty' ? 8 : getSmallNumberDecimals(value)) : '';
  }

  clearDraft(): void {
    Object.assign(this.draft, EMPTY_DRAFT);
    this.lang = i18n.lang;
  }

  /** Returns the price at which the order would be executed, or null if there is no valid price yet. */
  draftPrice(): number | null {
    return this.state.type === 'market' ? this.mkt : this.parseDraftField('price') || null;
  }

  qtyAt(price: MaybePrice, side?: Side): number {
    return convertAmountToQuantity(this.parseDraftField('qty'), this.state.unit, this.createIntendedTrade(price, side));
  }

  /**
   * Updates the chart's lines and the trading window. Unlike `changed`, this doesn't tell the page that something was
   * traded.
   */
  show(): void {
    this.widget.refreshLines();
    this.redraw();
  }

  changed(): void {
    this.show();
    this.widget.opts.onTrade?.(this.widget);
  }

  needFund(): void {
    toast(T('Сначала укажите депозит в панели под графиком'), 'err');
    const { widget } = this;
    if (widget.opts.onTradeFund) widget.opts.onTradeFund(widget);
    else widget.tradeSheet();
  }

  /** Returns the quantity from the trading window, or a suggested one if its field is empty. */
  private getQuantityOrDefault({ type, side, price }: OrderInput): number {
    const at = type === 'limit' || type === 'stop' ? price : this.price;
    return this.parseDraftField('qty') === null
      ? getDefaultAmount('qty', this.createIntendedTrade(at))
      : this.qtyAt(at, side);
  }

  /** Places an order. If `draw` is the id of a line, the order follows that line. */
  place({ draw, ...request }: OrderInput & Pick<Order, 'draw'>): OrderResult {
    if (!this.account.funded()) {
      this.needFund();
      return { ok: false, fund: true };
    }
    const isPending = request.type === 'limit' || request.type === 'stop';
    // Without a current price no amount can be suggested, so the error has to name the missing price and not the
    // amount.
    const result =
      isPending || this.mkt
        ? this.placeOrder({
            ...request,
            qty: isPositiveNumber(request.qty) ? request.qty : this.getQuantityOrDefault(request),
          })
        : { ok: false, error: T('Нет текущей цены') };
    if (result.order && draw) this.setFollowedLine([result.order], draw);
    showOrderResultToast(this.account, result);
    if (result.order) this.changed();
    return result;
  }

  /**
   * Sets the take profit or stop loss of the position. If `lineId` is given, the order's price follows the chart line
   * with this id from then on. Otherwise the order follows no line.
   */
  bracket(role: BracketRole, price: number, lineId?: string): void {
    const { account, key } = this;
    const ofRole = (): Order[] => account.openOrders(key).filter((order) => order.role === role);
    const { error } = runWithOrderLineSyncPaused(() =>
      account.bracket(key, { [role]: price }, this.getWithdrawalPrice(key), this.time),
    );
    if (error) toast(error, 'err');
    else {
      this.setFollowedLine(ofRole(), lineId);
      showToastOnceAccountSaved(account, role === 'tp' ? T('Тейк-профит выставлен') : T('Стоп-лосс выставлен'), 'ok');
    }
    this.changed();
  }

  private setFollowedLine(orders: readonly Order[], lineId: string | undefined): void {
    for (const order of orders) {
      if (lineId) order.draw = lineId;
      else delete order.draw;
    }
    this.account.persist();
  }
}
