/** The trading window over a full-screen chart. */
import { roundPrice } from '../../../charts/model/short-numbers';
import { handleButtonClicks, requireElement } from '../../../charts/widgets/chart-controls';
import { T } from '../../../foundation/i18n';
import { html } from '../../../foundation/text/markup';
import { selectOnFocus } from '../../../foundation/ui/select-on-focus';
import { convertQuantityToUnit, type Unit, getDefaultAmount } from '../../account/amounts';
import { isPositiveNumber } from '../../account/record';
import type { OrderType, Side } from '../../account/types';
import type { PricePicker } from '../plot/price-picker';
import type { Box } from '../plot/tag-placement';
import type { PriceField, ChartTradingService } from '../trader';
import { renderTradeWindow } from './markup';
import { saveWindowState, readWindowState } from './window-state';
import { dragWindow, putAt, placeWindow, type KeepVisible } from './window-placement';
import './window.css';
import { haptic, el } from '../../../foundation/ui/elements';
import { toast } from '../../../foundation/ui/toasts';
import { renew } from '../../../foundation/ui/reconcile-html';

/**
 * If the chart is smaller, the window is minimised until the user opens it, because the full window would hide a third
 * of the candles.
 */
const ROOMY = { w: 520, h: 300, area: 300_000 };
const NEXT_UNIT: Readonly<Record<Unit, Unit>> = { qty: 'usd', usd: 'pct', pct: 'qty' };
const KEPT_INSIDE = ['pointerdown', 'wheel', 'dblclick', 'contextmenu', 'touchstart'];

function onHead({ target }: Event): boolean {
  return !(target as Element).closest('button');
}

function onKey(event: KeyboardEvent): void {
  if (event.key === 'Tab') return;
  event.stopPropagation();
  if (event.key === 'Escape' && event.target instanceof HTMLElement) event.target.blur();
}

export class TradeWindow {
  private readonly el = el(html`<div class="tw" role="dialog" aria-label="${T('Демотрейдинг')}"></div>`);
  private readonly life = new AbortController();
  private minimised = readWindowState().min;
  /** Keeps the whole window inside the chart when either of them changes its size. */
  private readonly resizes = new ResizeObserver(() => this.resized());
  private size = { w: 0, h: 0 };
  /** The chart size for which the window was placed last, and whether candles were there then. */
  private seatedOver = '';
  private sawCandles: boolean | null = null;
  private readonly chartResizes = new ResizeObserver(() => this.seat());

  constructor(
    private readonly trader: ChartTradingService,
    private readonly pick: PricePicker,
    private taken: number,
  ) {
    const chart = trader.widget.chart.el;
    this.el.classList.toggle('pinned', readWindowState().pin === true);
    chart.append(this.el);
    if (trader.state.qty === '') trader.state.own = false;
    this.draw();
    this.seat();
    this.listen();
    this.resizes.observe(this.el);
    this.chartResizes.observe(chart);
  }

  private listen(): void {
    const { el, trader: tradingService } = this;
    const head = requireElement(el, '.tw-head');
    for (const type of KEPT_INSIDE) el.addEventListener(type, (event) => event.stopPropagation(), { passive: true });
    selectOnFocus(el);
    el.addEventListener('keydown', onKey);
    el.addEventListener('input', ({ target }) => this.typed(target as HTMLInputElement));
    head.addEventListener('pointerdown', (event) => {
      if (event.button === 0 && onHead(event) && !el.classList.contains('pinned')) dragWindow(el, head, event);
    });
    head.addEventListener('dblclick', (event) => onHead(event) && this.flipMinimised());
    handleButtonClicks(el, this.life.signal, {
      twpin: () => this.flipPinned(),
      twmin: () => this.flipMinimised(),
      twaccount: () => this.showAccount(),
      twfund: () => tradingService.needFund(),
      twunit: () => this.nextUnit(),
      twshare: (percent) => this.takeShare(percent),
      twtype: (type) => this.setType(type as OrderType),
      twaim: (field) => this.aim(field as PriceField),
      twside: (side) => this.trade(side as Side),
    });
  }

  draw(): void {
    const { el, trader: tradingService } = this;
    const { state, account, price } = tradingService;
    if (!state.own && state.qty === '' && price)
      tradingService.write('qty', getDefaultAmount(state.unit, tradingService.createIntendedTrade(price)));
    el.classList.toggle('unfunded', !account.funded());
    el.classList.toggle('replay', account.kind === 'replay');
    renew(el, renderTradeWindow(tradingService, el.classList.contains('pinned')));
    for (const input of el.querySelectorAll('input')) {
      const text = state[input.name as PriceField | 'qty'];
      if (input.value !== text) input.value = text;
    }
  }

  /** Places the window. `coveredWidth` is the width in pixels at the chart's left that another element covers. */
  seat(coveredWidth = this.taken): void {
    this.taken = coveredWidth;
    this.fold();
    const { clientWidth, clientHeight } = this.trader.widget.chart.el;
    const content = this.sight();
    const chartKey = [coveredWidth, clientWidth, clientHeight].join();
    const hasCandles = content !== null;
    // A placed window doesn't move when the candles change.
    if (chartKey !== this.seatedOver || hasCandles !== this.sawCandles) placeWindow(this.el, coveredWidth, content);
    [this.seatedOver, this.sawCandles] = [chartKey, hasCandles];
  }

  /** Places the window again when the first candles have been loaded. */
  settle(): void {
    if (this.sawCandles === false) this.seat();
  }

  private sight(): KeepVisible | null {
    const { account, key, price, widget } = this.trader;
    const { layout } = widget.chart;
    const levels = [price, account.position(key)?.avg, ...account.openOrders(key).map((order) => order.price)];
    return (
      layout && { layout, candles: widget.chart.points(), levels: levels.filter((level) => isPositiveNumber(level)) }
    );
  }

  private fold(): void {
    const { clientWidth, clientHeight } = this.trader.widget.chart.el;
    const width = clientWidth - this.taken;
    const isChartSmall = width < ROOMY.w || clientHeight < ROOMY.h || width * clientHeight < ROOMY.area;
    this.el.classList.toggle('min', typeof this.minimised === 'boolean' ? this.minimised : isChartSmall);
  }

  private resized(): void {
    this.size = { w: this.el.offsetWidth, h: this.el.offsetHeight };
    putAt(this.el, this.el.offsetLeft, this.el.offsetTop);
    this.trader.widget.chart.draw();
  }

  /**
   * Returns the area of the chart that the window covers. It is read at each frame, so it uses the known size instead
   * of measuring the page.
   */
  box(): Box {
    const [left = 0, top = 0] = [this.el.style.left, this.el.style.top].map((px) => Number.parseFloat(px) || 0);
    return { left, top, right: left + this.size.w, bottom: top + this.size.h };
  }

  remove(): void {
    this.life.abort();
    this.resizes.disconnect();
    this.chartResizes.disconnect();
    this.el.remove();
  }

  private flipPinned(): void {
    const isPinned = this.el.classList.toggle('pinned');
    saveWindowState({ pin: isPinned });
    this.draw();
    haptic();
    toast(isPinned ? T('Окно закреплено') : T('Окно можно перемещать'));
  }

  private flipMinimised(): void {
    this.minimised = !this.el.classList.contains('min');
    saveWindowState({ min: this.minimised });
    this.fold();
  }

  private showAccount(): void {
    const { widget } = this.trader;
    if (widget.opts.onTradeAccount) widget.opts.onTradeAccount(widget);
    else widget.tradeSheet();
  }

  private typed({ name, value }: HTMLInputElement): void {
    const { trader: tradingService } = this;
    const { state } = tradingService;
    state[name as PriceField | 'qty'] = value;
    if (name === 'qty') state.own = true;
    if (name === 'price' && state.type === 'market' && tradingService.parseDraftField('price')) state.type = 'limit';
    tradingService.show();
  }

  private setUnit(unit: Unit): void {
    this.trader.state.unit = unit;
    saveWindowState({ unit });
    this.draw();
  }

  /** Switches to the next unit and converts the amount. */
  private nextUnit(): void {
    const { trader: tradingService } = this;
    const next = NEXT_UNIT[tradingService.state.unit];
    const unit = next === 'pct' && tradingService.account.paidIn() <= 0 ? 'qty' : next;
    const price = tradingService.draftPrice();
    const amount = price
      ? convertQuantityToUnit(tradingService.qtyAt(price), unit, tradingService.createIntendedTrade(price))
      : 0;
    if (amount > 0) tradingService.write('qty', amount);
    this.setUnit(unit);
  }

  private takeShare(percent: string): void {
    const { trader: tradingService } = this;
    if (tradingService.account.paidIn() <= 0) return tradingService.needFund();
    Object.assign(tradingService.state, { qty: percent, own: true });
    this.setUnit('pct');
  }

  private setType(type: OrderType): void {
    const { trader: tradingService } = this;
    tradingService.state.type = type;
    if (type !== 'market' && !tradingService.parseDraftField('price') && tradingService.price)
      tradingService.write('price', roundPrice(tradingService.price));
    tradingService.show();
  }

  private aim(field: PriceField): void {
    const { trader: tradingService } = this;
    const { state } = tradingService;
    if (field === 'price' && state.type === 'market') state.type = 'limit';
    this.pick.start(field === 'price' ? state.type : field, (price) => {
      tradingService.write(field, price);
      tradingService.show();
    });
  }

  private trade(side: Side): void {
    haptic();
    void this.trader.trade(this.trader.key, () => this.place(side));
  }

  private place(side: Side): void {
    const { trader: tradingService } = this;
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
