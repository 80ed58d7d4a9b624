/**
 * Trading on a full-screen chart: creates the trading window, the price labels, the order menu and the trade marks, and
 * positions them at each frame.
 */
import { roundPrice } from '../../charts/model/short-numbers';
import type { Point } from '../../charts/model/types';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import type { TradeLayer } from '../../charts/widgets/asset/types';
import { html } from '../../foundation/text/markup';
import { listenForPaperAccountChanges } from '../account/account-events';
import { syncOrdersWithDrawnLines } from './bound-orders';
import { TradeMarks } from './plot/trade-marks';
import type { ChartRectangle } from './plot/label-placement';
import { NewOrderMenu } from './plot/order-menu';
import { PricePicker } from './plot/price-picker';
import { isInPlot, getPriceAtY } from './plot/coordinates';
import { TradeLabelGestures } from './plot/trade-label-gestures';
import { TradeLabels } from './plot/trade-labels';
import { type TradeLine, getTradeLines } from './plot/trade-lines';
import { type ChartOrderDraft, ChartTradingService } from './chart-trading-service';
import { TradeWindow } from './window/window';
import './plot/plot.css';
import { $, createElementFromMarkup } from '../../foundation/ui/elements';

export class ChartTradeLayer implements TradeLayer {
  readonly state: ChartOrderDraft;
  private readonly element = createElementFromMarkup(html`<div class="ct-layer"></div>`);
  private readonly abortController = new AbortController();
  private readonly labels = new TradeLabels(this.element);
  private readonly tradingService: ChartTradingService;
  private readonly pricePicker: PricePicker;
  private readonly gestures: TradeLabelGestures;
  private readonly menu: NewOrderMenu;
  private readonly marks: TradeMarks;
  private window: TradeWindow | null = null;
  private coveredWidth = 0;
  private coveredArea: ChartRectangle | null = null;

  constructor(private readonly widget: AssetChart) {
    this.tradingService = new ChartTradingService(widget, () => this.refresh());
    this.state = this.tradingService.state;
    this.pricePicker = new PricePicker(this.tradingService, this.element);
    this.gestures = new TradeLabelGestures(this.tradingService, this.labels, this.pricePicker);
    this.menu = new NewOrderMenu(this.tradingService, this.element);
    this.marks = new TradeMarks(this.tradingService, this.element);

    const { chart, kit } = widget;
    const { signal } = this.abortController;
    const unsubscribe = listenForPaperAccountChanges(
      (account) => account === this.tradingService.account && this.refresh(),
    );
    signal.addEventListener('abort', unsubscribe);
    chart.el.append(this.element);
    this.element.addEventListener('pointerdown', (event) => this.gestures.onPointerDown(event));
    this.element.addEventListener('click', (event) => this.gestures.onClick(event));
    document.addEventListener('keydown', (event) => this.onKey(event), { capture: true, signal });
    chart.onFrame = () => this.updatePositions();
    chart.opts.onMenu = (point, event) => this.onRightClick(point, event);
    if (kit) kit.drawings.onOrder = (line, x, y) => this.menu.open(roundPrice(line.a?.v), x, y, line.id);
  }

  on(): boolean {
    return this.window !== null;
  }

  ticket(on: boolean): void {
    if (this.abortController.signal.aborted || on === this.on()) return this.window?.draw();
    if (on) this.window = new TradeWindow(this.tradingService, this.pricePicker, this.coveredWidth);
    else this.hideWindow();
    $('[data-atrade]', this.widget.host)?.setAttribute('aria-pressed', String(on));
    this.tradingService.show();
  }

  refresh(): void {
    this.window?.draw();
    this.updatePositions();
  }

  seat(coveredWidth = 0): void {
    this.coveredWidth = coveredWidth;
    this.window?.updatePlacement(coveredWidth);
  }

  cover(coveredArea: ChartRectangle | null): void {
    this.coveredArea = coveredArea;
    this.updatePositions();
  }

  fresh(): void {
    this.gestures.cancel();
    this.closePopups();
    this.tradingService.clearDraft();
    this.refresh();
  }

  lines(): TradeLine[] {
    return getTradeLines(this.tradingService, this.on());
  }

  destroy(): void {
    const { chart, kit } = this.widget;
    this.abortController.abort();
    this.gestures.cancel();
    this.hideWindow();
    chart.onFrame = chart.opts.onMenu = null;
    if (kit) kit.drawings.onOrder = null;
    this.element.remove();
  }

  private updatePositions(): void {
    if (this.abortController.signal.aborted) return;
    const { chart, kit } = this.widget;
    const { layout } = chart;
    this.element.toggleAttribute('hidden', !layout);
    if (!layout) return;
    syncOrdersWithDrawnLines(this.tradingService, kit?.drawings);
    this.window?.placeAfterFirstCandles();
    const coveredAreas = [this.coveredArea, this.window?.getBounds()].filter((box) => box != null);
    this.labels.show(this.lines(), layout, coveredAreas);
    const canShowPlus = this.on() && !this.pricePicker.isActive && !this.gestures.isDragging && !chart.picking;
    this.menu.placePlus(layout, canShowPlus ? (chart.cross?.y ?? null) : null);
    this.marks.show(this.on() ? layout : null);
  }

  private closePopups(): void {
    this.pricePicker.cancel();
    this.menu.close();
    this.marks.closePopup();
  }

  private hideWindow(): void {
    this.window?.remove();
    this.window = null;
    this.closePopups();
    this.menu.removePlus();
  }

  private onKey(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || !(this.pricePicker.isActive || this.menu.isOpen || this.marks.isPopupOpen)) return;
    event.preventDefault();
    event.stopPropagation();
    this.closePopups();
  }

  private onRightClick({ x, y }: Point, event: MouseEvent): boolean {
    const { layout } = this.widget.chart;
    if (!this.on() || !layout || !isInPlot(layout, y) || x > layout.padL + layout.plotW) return false;
    this.menu.open(getPriceAtY(layout, y), event.clientX, event.clientY);
    return true;
  }
}

/** Adds trading to a chart. The trading window stays closed until `ticket(true)` is called. */
export function addTradingToChart(widget: AssetChart): ChartTradeLayer {
  return new ChartTradeLayer(widget);
}
