/** The trade that is being prepared on a chart, and the ways by which trades reach the chart's account. */
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { fmtIn, parseTypedNumber } from '../../forms/fields/number-format';
import { i18n, T } from '../../foundation/i18n';
import { getSmallNumberDecimals } from '../../foundation/text/numbers';
import { toPositiveOrNaN, convertAmountToQuantity, type Unit, getDefaultAmount } from '../account/amounts';
import { isPositiveNumber } from '../account/record';
import type { Order, OrderType, MaybePrice, OrderResult, BracketRole, Side } from '../account/types';
import { TradingService, type OrderInput } from '../demo/trading-service';
import { toastOnceSaved, toastOrderResult } from '../demo/toasts';
import { withoutLineSync } from './bound-orders';
import { readWindowState } from './window/window-state';
import { toast } from '../../foundation/ui/toasts';

export type PriceField = 'price' | BracketRole;

/** The fields are kept as they were typed. */
export interface ChartOrderDraft extends Record<PriceField | 'qty', string> {
  type: OrderType;
  unit: Unit;
  /** The amount is the person's own, and no usual one takes its place. */
  own: boolean;
}

const EMPTY = { type: 'market', qty: '', price: '', tp: '', sl: '', own: false } as const;

function rememberedUnit(): Unit {
  const { unit } = readWindowState();
  return unit === 'usd' || unit === 'pct' ? unit : 'qty';
}

export class ChartTradingService extends TradingService {
  private readonly draft: ChartOrderDraft = { ...EMPTY, unit: rememberedUnit() };
  private lang = i18n.lang;

  /** `redraw` brings the window and all that lies over the plot up to date. */
  constructor(
    readonly widget: AssetChart,
    private readonly redraw: () => void,
  ) {
    super(widget.tradeCtx());
  }

  /** It begins anew in another language, where the same texts may be other numbers. */
  get state(): ChartOrderDraft {
    if (this.lang !== i18n.lang) this.dropDraft();
    return this.draft;
  }

  /** Null for an empty field, NaN for one that holds no number above 0. */
  parseDraftField(field: PriceField | 'qty'): number | null {
    return toPositiveOrNaN(parseTypedNumber(this.state[field]));
  }

  /** Puts a number into a field. */
  write(field: PriceField | 'qty', value: number): void {
    this.state[field] = value > 0 ? fmtIn(value, field === 'qty' ? 8 : getSmallNumberDecimals(value)) : '';
  }

  dropDraft(): void {
    Object.assign(this.draft, EMPTY);
    this.lang = i18n.lang;
  }

  /** Of the prepared trade. */
  draftPrice(): number | null {
    return this.state.type === 'market' ? this.mkt : this.parseDraftField('price') || null;
  }

  qtyAt(price: MaybePrice, side?: Side): number {
    return convertAmountToQuantity(this.parseDraftField('qty'), this.state.unit, this.createIntendedTrade(price, side));
  }

  /** What is shown has changed, but nothing was traded. */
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

  /** The window's amount; the usual one only when its field is empty. */
  private size({ type, side, price }: OrderInput): number {
    const at = type === 'limit' || type === 'stop' ? price : this.price;
    return this.parseDraftField('qty') === null
      ? getDefaultAmount('qty', this.createIntendedTrade(at))
      : this.qtyAt(at, side);
  }

  /** With `draw`, the order follows that line from now on. */
  place({ draw, ...wish }: OrderInput & Pick<Order, 'draw'>): OrderResult {
    if (!this.account.funded()) {
      this.needFund();
      return { ok: false, fund: true };
    }
    const pending = wish.type === 'limit' || wish.type === 'stop';
    // Without a price there is no usual amount either, and the missing amount isn't what the person can mend.
    const result =
      pending || this.mkt
        ? this.send({ ...wish, qty: isPositiveNumber(wish.qty) ? wish.qty : this.size(wish) })
        : { ok: false, error: T('Нет текущей цены') };
    if (result.order && draw) this.bind([result.order], draw);
    toastOrderResult(this.account, result);
    if (result.order) this.changed();
    return result;
  }

  /** The take profit or stop loss of the position. It leaves the line that it followed, for `line` if one is given. */
  bracket(role: BracketRole, price: number, line?: string): void {
    const { account, key } = this;
    const ofRole = (): Order[] => account.openOrders(key).filter((order) => order.role === role);
    const { error } = withoutLineSync(() =>
      account.bracket(key, { [role]: price }, this.getWithdrawalPrice(key), this.time),
    );
    if (error) toast(error, 'err');
    else {
      this.bind(ofRole(), line);
      toastOnceSaved(account, role === 'tp' ? T('Тейк-профит выставлен') : T('Стоп-лосс выставлен'), 'ok');
    }
    this.changed();
  }

  private bind(orders: readonly Order[], line: string | undefined): void {
    for (const order of orders) {
      if (line) order.draw = line;
      else delete order.draw;
    }
    this.account.persist();
  }
}
