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
    const { el, trader } = this;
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
      twfund: () => trader.needFund(),
      twunit: () => this.nextUnit(),
      twshare: (share) => this.takeShare(share),
      twtype: (type) => this.setType(type as OrderType),
      twaim: (field) => this.aim(field as PriceField),
      twside: (side) => this.trade(side as Side),
    });
  }

  draw(): void {
    const { el, trader } = this;
    const { state, account, price } = trader;
    if (!state.own && state.qty === '' && price)
      trader.write('qty', getDefaultAmount(state.unit, trader.createIntendedTrade(price)));
    el.classList.toggle('unfunded', !account.funded());
    el.classList.toggle('replay', account.kind === 'replay');
    renew(el, renderTradeWindow(trader, el.classList.contains('pinned')));
    for (const input of el.querySelectorAll('input')) {
      const text = state[input.name as PriceField | 'qty'];
      if (input.value !== text) input.value = text;
    }
  }

  /** Places the window. `coveredWidth` is the width in pixels at the chart's left that another element covers. */
  seat(taken = this.taken): void {
    this.taken = taken;
    this.fold();
    const { clientWidth, clientHeight } = this.trader.widget.chart.el;
    const sight = this.sight();
    const over = [taken, clientWidth, clientHeight].join();
    const seesCandles = sight !== null;
    // A placed window doesn't move when the candles change.
    if (over !== this.seatedOver || seesCandles !== this.sawCandles) placeWindow(this.el, taken, sight);
    [this.seatedOver, this.sawCandles] = [over, seesCandles];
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
    const cramped = width < ROOMY.w || clientHeight < ROOMY.h || width * clientHeight < ROOMY.area;
    this.el.classList.toggle('min', typeof this.minimised === 'boolean' ? this.minimised : cramped);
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
    const pin = this.el.classList.toggle('pinned');
    saveWindowState({ pin });
    this.draw();
    haptic();
    toast(pin ? T('Окно закреплено') : T('Окно можно перемещать'));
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
    const { trader } = this;
    const { state } = trader;
    state[name as PriceField | 'qty'] = value;
    if (name === 'qty') state.own = true;
    if (name === 'price' && state.type === 'market' && trader.parseDraftField('price')) state.type = 'limit';
    trader.show();
  }

  private setUnit(unit: Unit): void {
    this.trader.state.unit = unit;
    saveWindowState({ unit });
    this.draw();
  }

  /** Switches to the next unit and converts the amount. */
  private nextUnit(): void {
    const { trader } = this;
    const next = NEXT_UNIT[trader.state.unit];
    const unit = next === 'pct' && trader.account.paidIn() <= 0 ? 'qty' : next;
    const price = trader.draftPrice();
    const amount = price ? convertQuantityToUnit(trader.qtyAt(price), unit, trader.createIntendedTrade(price)) : 0;
    if (amount > 0) trader.write('qty', amount);
    this.setUnit(unit);
  }

  private takeShare(share: string): void {
    const { trader } = this;
    if (trader.account.paidIn() <= 0) return trader.needFund();
    Object.assign(trader.state, { qty: share, own: true });
    this.setUnit('pct');
  }

  private setType(type: OrderType): void {
    const { trader } = this;
    trader.state.type = type;
    if (type !== 'market' && !trader.parseDraftField('price') && trader.price)
      trader.write('price', roundPrice(trader.price));
    trader.show();
  }

  private aim(field: PriceField): void {
    const { trader } = this;
    const { state } = trader;
    if (field === 'price' && state.type === 'market') state.type = 'limit';
    this.pick.start(field === 'price' ? state.type : field, (price) => {
      trader.write(field, price);
      trader.show();
    });
  }

  private trade(side: Side): void {
    haptic();
    void this.trader.trade(this.trader.key, () => this.place(side));
  }

  private place(side: Side): void {
    const { trader } = this;
    const { type } = trader.state;
    const price = type === 'market' ? null : trader.parseDraftField('price');
    if (!trader.place({ side, type, price, tp: trader.parseDraftField('tp'), sl: trader.parseDraftField('sl') }).ok)
      return;
    Object.assign(trader.state, { tp: '', sl: '' }, type !== 'market' && { price: '', type: 'market' });
    trader.show();
  }
}
