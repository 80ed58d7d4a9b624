/** The trading window over a full-screen chart, in which the user enters and places orders. */
import { roundPrice } from '../../../charts/model/short-numbers';
import { bindButtonClicks } from '../../../charts/widgets/chart-controls';
import { T } from '../../../foundation/i18n';
import { html } from '../../../foundation/text/markup';
import { selectOnFocus } from '../../../foundation/ui/select-on-focus';
import { convertQuantityToUnit, type QuantityOrMarginUnit, getDefaultAmount } from '../../account/amounts';
import { isPositiveNumber } from '../../account/record';
import type { OrderType, Side } from '../../account/types';
import type { PricePicker } from '../plot/price-picker';
import type { ChartRectangle } from '../plot/label-placement';
import type { PriceField, ChartTradingService } from '../chart-trading-service';
import { renderTradeWindow } from './markup';
import { saveTradeWindowState, readTradeWindowState } from './window-state';
import { dragTradeWindow, moveTradeWindow, placeTradeWindow, type ChartContentToKeepVisible } from './window-placement';
import './window.css';
import { vibrate, createElementFromMarkup, requireElement } from '../../../foundation/ui/elements';
import { toast } from '../../../foundation/ui/toasts';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';

/**
 * The size in pixels that a chart needs for the full trading window. On a smaller chart the window is minimised until
 * the user opens it, because it would hide a third of the candles.
 */
const MIN_CHART_FOR_FULL_WINDOW = { w: 520, h: 300, area: 300_000 };
const NEXT_UNIT: Readonly<Record<QuantityOrMarginUnit, QuantityOrMarginUnit>> = { qty: 'usd', usd: 'pct', pct: 'qty' };
const STOPPED_EVENTS = ['pointerdown', 'wheel', 'dblclick', 'contextmenu', 'touchstart'];

function isOnHeader({ target }: Event): boolean {
  return !(target as Element).closest('button');
}

function onKey(event: KeyboardEvent): void {
  if (event.key === 'Tab') return;
  event.stopPropagation();
  if (event.key === 'Escape' && event.target instanceof HTMLElement) event.target.blur();
}

export class TradeWindow {
  private readonly element = createElementFromMarkup(
    html`<div class="tw" role="dialog" aria-label="${T('Демотрейдинг')}"></div>`,
  );
  private readonly abortController = new AbortController();
  private isMinimised = readTradeWindowState().min;
  /** Keeps the whole window inside the chart when the window changes its size. */
  private readonly windowResizeObserver = new ResizeObserver(() => this.onResize());
  private size = { w: 0, h: 0 };
  /**
   * The chart's size and `coveredWidth` at the time when the window was last placed, joined into one text. The window
   * is placed again when one of them changes.
   */
  private placedForChart = '';
  /** Whether the chart had candles when the window was last placed. Null before the first placement. */
  private placedWithCandles: boolean | null = null;
  private readonly chartResizeObserver = new ResizeObserver(() => this.updatePlacement());

  constructor(
    private readonly tradingService: ChartTradingService,
    private readonly pricePicker: PricePicker,
    private coveredWidth: number,
  ) {
    const chart = tradingService.widget.chart.el;
    this.element.classList.toggle('pinned', readTradeWindowState().pin === true);
    chart.append(this.element);
    if (tradingService.state.qty === '') tradingService.state.own = false;
    this.draw();
    this.updatePlacement();
    this.listen();
    this.windowResizeObserver.observe(this.element);
    this.chartResizeObserver.observe(chart);
  }

  private listen(): void {
    const { element: el, tradingService } = this;
    const head = requireElement(el, '.tw-head');
    for (const type of STOPPED_EVENTS) el.addEventListener(type, (event) => event.stopPropagation(), { passive: true });
    selectOnFocus(el);
    el.addEventListener('keydown', onKey);
    el.addEventListener('input', ({ target }) => this.onInput(target as HTMLInputElement));
    head.addEventListener('pointerdown', (event) => {
      if (event.button === 0 && isOnHeader(event) && !el.classList.contains('pinned')) dragTradeWindow(el, head, event);
    });
    head.addEventListener('dblclick', (event) => isOnHeader(event) && this.toggleMinimised());
    bindButtonClicks(el, this.abortController.signal, {
      twpin: () => this.togglePinned(),
      twmin: () => this.toggleMinimised(),
      twaccount: () => this.showAccount(),
      twfund: () => tradingService.needFund(),
      twunit: () => this.switchUnit(),
      twshare: (percent) => this.setDepositPercent(percent),
      twtype: (type) => this.setType(type as OrderType),
      twaim: (field) => this.pickPrice(field as PriceField),
      twside: (side) => this.trade(side as Side),
    });
  }

  draw(): void {
    const { element: el, tradingService } = this;
    const { state, account, price } = tradingService;
    if (!state.own && state.qty === '' && price)
      tradingService.writeDraftField('qty', getDefaultAmount(state.unit, tradingService.createIntendedTrade(price)));
    el.classList.toggle('unfunded', !account.funded());
    el.classList.toggle('replay', account.kind === 'replay');
    reconcileHtml(el, renderTradeWindow(tradingService, el.classList.contains('pinned')));
    for (const input of el.querySelectorAll('input')) {
      const text = state[input.name as PriceField | 'qty'];
      if (input.value !== text) input.value = text;
    }
  }

  /**
   * Places the window again if the chart's size or `coveredWidth` has changed, or if the chart got its first candles.
   * `coveredWidth` is the width in pixels at the chart's left that another element covers.
   */
  updatePlacement(coveredWidth = this.coveredWidth): void {
    this.coveredWidth = coveredWidth;
    this.updateMinimised();
    const { clientWidth, clientHeight } = this.tradingService.widget.chart.el;
    const content = this.getContentToKeepVisible();
    const chartKey = [coveredWidth, clientWidth, clientHeight].join();
    const hasCandles = content !== null;
    // The window isn't placed again when only the candles have changed, so that it doesn't move while the user works
    // with it.
    if (chartKey !== this.placedForChart || hasCandles !== this.placedWithCandles)
      placeTradeWindow(this.element, coveredWidth, content);
    [this.placedForChart, this.placedWithCandles] = [chartKey, hasCandles];
  }

  placeAfterFirstCandles(): void {
    if (this.placedWithCandles === false) this.updatePlacement();
  }

  private getContentToKeepVisible(): ChartContentToKeepVisible | null {
    const { account, key, price, widget } = this.tradingService;
    const { layout } = widget.chart;
    const levels = [price, account.position(key)?.avg, ...account.openOrders(key).map((order) => order.price)];
    return (
      layout && {
        layout,
        candles: widget.chart.points(),
        labeledPrices: levels.filter((level) => isPositiveNumber(level)),
      }
    );
  }

  private updateMinimised(): void {
    const { clientWidth, clientHeight } = this.tradingService.widget.chart.el;
    const width = clientWidth - this.coveredWidth;
    const isChartSmall =
      width < MIN_CHART_FOR_FULL_WINDOW.w ||
      clientHeight < MIN_CHART_FOR_FULL_WINDOW.h ||
      width * clientHeight < MIN_CHART_FOR_FULL_WINDOW.area;
    this.element.classList.toggle('min', typeof this.isMinimised === 'boolean' ? this.isMinimised : isChartSmall);
  }

  private onResize(): void {
    this.size = { w: this.element.offsetWidth, h: this.element.offsetHeight };
    moveTradeWindow(this.element, this.element.offsetLeft, this.element.offsetTop);
    this.tradingService.widget.chart.draw();
  }

  /**
   * Returns the area of the chart that the window covers. This method is called at each frame, so it uses the size from
   * the window's last resize instead of measuring the element.
   */
  getBounds(): ChartRectangle {
    const [left = 0, top = 0] = [this.element.style.left, this.element.style.top].map(
      (px) => Number.parseFloat(px) || 0,
    );
    return { left, top, right: left + this.size.w, bottom: top + this.size.h };
  }

  remove(): void {
    this.abortController.abort();
    this.windowResizeObserver.disconnect();
    this.chartResizeObserver.disconnect();
    this.element.remove();
  }

  private togglePinned(): void {
    const isPinned = this.element.classList.toggle('pinned');
    saveTradeWindowState({ pin: isPinned });
    this.draw();
    vibrate();
    toast(isPinned ? T('Окно закреплено') : T('Окно можно перемещать'));
  }

  private toggleMinimised(): void {
    this.isMinimised = !this.element.classList.contains('min');
    saveTradeWindowState({ min: this.isMinimised });
    this.updateMinimised();
  }

  private showAccount(): void {
    const { widget } = this.tradingService;
    if (widget.opts.onTradeAccount) widget.opts.onTradeAccount(widget);
    else widget.tradeSheet();
  }

  private onInput({ name, value }: HTMLInputElement): void {
    const { tradingService } = this;
    const { state } = tradingService;
    state[name as PriceField | 'qty'] = value;
    if (name === 'qty') state.own = true;
    if (name === 'price' && state.type === 'market' && tradingService.parseDraftField('price')) state.type = 'limit';
    tradingService.show();
  }

  private setUnit(unit: QuantityOrMarginUnit): void {
    this.tradingService.state.unit = unit;
    saveTradeWindowState({ unit });
    this.draw();
  }

  /**
   * Converts the amount that the user entered to the next unit: units of the asset, dollars of margin, or percent of
   * the deposit. Percent is skipped if there is no deposit.
   */
  private switchUnit(): void {
    const { tradingService } = this;
    const next = NEXT_UNIT[tradingService.state.unit];
    const unit = next === 'pct' && tradingService.account.getDeposit() <= 0 ? 'qty' : next;
    const price = tradingService.draftPrice();
    const amount = price
      ? convertQuantityToUnit(tradingService.qtyAt(price), unit, tradingService.createIntendedTrade(price))
      : 0;
    if (amount > 0) tradingService.writeDraftField('qty', amount);
    this.setUnit(unit);
  }

  private setDepositPercent(percent: string): void {
    const { tradingService } = this;
    if (tradingService.account.getDeposit() <= 0) return tradingService.needFund();
    Object.assign(tradingService.state, { qty: percent, own: true });
    this.setUnit('pct');
  }

  private setType(type: OrderType): void {
    const { tradingService } = this;
    tradingService.state.type = type;
    if (type !== 'market' && !tradingService.parseDraftField('price') && tradingService.price)
      tradingService.writeDraftField('price', roundPrice(tradingService.price));
    tradingService.show();
  }

  private pickPrice(field: PriceField): void {
    const { tradingService } = this;
    const { state } = tradingService;
    if (field === 'price' && state.type === 'market') state.type = 'limit';
    this.pricePicker.start(field === 'price' ? state.type : field, (price) => {
      tradingService.writeDraftField(field, price);
      tradingService.show();
    });
  }

  private trade(side: Side): void {
    vibrate();
    void this.tradingService.trade(this.tradingService.key, () => this.placeOrder(side));
  }

  private placeOrder(side: Side): void {
    const { tradingService } = this;
    const { type } = tradingService.state;
    const price = type === 'market' ? null : tradingService.parseDraftField('price');
    if (
      !tradingService.place({
        side,
        type,
        price,
        tp: tradingService.parseDraftField('tp'),
        sl: tradingService.parseDraftField('sl'),
      }).ok
    )
      return;
    Object.assign(tradingService.state, { tp: '', sl: '' }, type !== 'market' && { price: '', type: 'market' });
    tradingService.show();
  }
}
