/**
 * Trading on a full-screen chart: creates the trading window, the price tags, the order menu and the trade marks, and
 * positions them at each frame.
 */
import { roundPrice } from '../../charts/model/short-numbers';
import type { Point } from '../../charts/model/types';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import type { TradeLayer } from '../../charts/widgets/asset/types';
import { html } from '../../foundation/text/markup';
import { on as onChange } from '../account/account-events';
import { syncOrdersWithLines } from './bound-orders';
import { FillMarks } from './plot/fill-marks';
import type { Box } from './plot/tag-placement';
import { OrderMenu } from './plot/order-menu';
import { PricePicker } from './plot/price-picker';
import { isInPlot, getPriceAtY } from './plot/scale';
import { TagGestures } from './plot/tag-gestures';
import { TradeTags } from './plot/tags';
import { type TradeLine, getTradeLines } from './plot/trade-lines';
import { type ChartOrderDraft, ChartTradingService } from './trader';
import { TradeWindow } from './window/window';
import './plot/plot.css';
import { $, el } from '../../foundation/ui/elements';

export class ChartTradeLayer implements TradeLayer {
  readonly state: ChartOrderDraft;
  private readonly el = el(html`<div class="ct-layer"></div>`);
  private readonly life = new AbortController();
  private readonly tags = new TradeTags(this.el);
  private readonly trader: ChartTradingService;
  private readonly pick: PricePicker;
  private readonly gestures: TagGestures;
  private readonly menu: OrderMenu;
  private readonly marks: FillMarks;
  private window: TradeWindow | null = null;
  private taken = 0;
  private guest: Box | null = null;

  constructor(private readonly widget: AssetChart) {
    this.trader = new ChartTradingService(widget, () => this.refresh());
    this.state = this.trader.state;
    this.pick = new PricePicker(this.trader, this.el);
    this.gestures = new TagGestures(this.trader, this.tags, this.pick);
    this.menu = new OrderMenu(this.trader, this.el);
    this.marks = new FillMarks(this.trader, this.el);

    const { chart, kit } = widget;
    const { signal } = this.life;
    const unsubscribe = onChange((account) => account === this.trader.account && this.refresh());
    signal.addEventListener('abort', unsubscribe);
    chart.el.append(this.el);
    this.el.addEventListener('pointerdown', (event) => this.gestures.press(event));
    this.el.addEventListener('click', (event) => this.gestures.click(event));
    document.addEventListener('keydown', (event) => this.onKey(event), { capture: true, signal });
    chart.onFrame = () => this.sync();
    chart.opts.onMenu = (point, event) => this.onRightButton(point, event);
    if (kit) kit.drawings.onOrder = (line, x, y) => this.menu.open(roundPrice(line.a?.v), x, y, line.id);
  }

  on(): boolean {
    return this.window !== null;
  }

  ticket(on: boolean): void {
    if (this.life.signal.aborted || on === this.on()) return this.window?.draw();
    if (on) this.window = new TradeWindow(this.trader, this.pick, this.taken);
    else this.hideWindow();
    $('[data-atrade]', this.widget.host)?.setAttribute('aria-pressed', String(on));
    this.trader.show();
  }

  refresh(): void {
    this.window?.draw();
    this.sync();
  }

  seat(coveredWidth = 0): void {
    this.taken = coveredWidth;
    this.window?.seat(coveredWidth);
  }

  cover(coveredArea: Box | null): void {
    this.guest = coveredArea;
    this.sync();
  }

  fresh(): void {
    this.gestures.cancel();
    this.dismiss();
    this.trader.dropDraft();
    this.refresh();
  }

  lines(): TradeLine[] {
    return getTradeLines(this.trader, this.on());
  }

  destroy(): void {
    const { chart, kit } = this.widget;
    this.life.abort();
    this.gestures.cancel();
    this.hideWindow();
    chart.onFrame = chart.opts.onMenu = null;
    if (kit) kit.drawings.onOrder = null;
    this.el.remove();
  }

  private sync(): void {
    if (this.life.signal.aborted) return;
    const { chart, kit } = this.widget;
    const { layout } = chart;
    this.el.toggleAttribute('hidden', !layout);
    if (!layout) return;
    syncOrdersWithLines(this.trader, kit?.drawings);
    this.window?.settle();
    const coveredAreas = [this.guest, this.window?.box()].filter((box) => box != null);
    this.tags.show(this.lines(), layout, coveredAreas);
    const canShowPlus = this.on() && !this.pick.active && !this.gestures.dragging && !chart.picking;
    this.menu.placePlus(layout, canShowPlus ? (chart.cross?.y ?? null) : null);
    this.marks.show(this.on() ? layout : null);
  }

  private dismiss(): void {
    this.pick.end();
    this.menu.close();
    this.marks.closePop();
  }

  private hideWindow(): void {
    this.window?.remove();
    this.window = null;
    this.dismiss();
    this.menu.removePlus();
  }

  private onKey(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || !(this.pick.active || this.menu.isOpen || this.marks.popOpen)) return;
    event.preventDefault();
    event.stopPropagation();
    this.dismiss();
  }

  private onRightButton({ x, y }: Point, event: MouseEvent): boolean {
    const { layout } = this.widget.chart;
    if (!this.on() || !layout || !isInPlot(layout, y) || x > layout.padL + layout.plotW) return false;
    this.menu.open(getPriceAtY(layout, y), event.clientX, event.clientY);
    return true;
  }
}

export function attach(widget: AssetChart): ChartTradeLayer {
  return new ChartTradeLayer(widget);
}
