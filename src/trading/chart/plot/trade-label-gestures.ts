/**
 * Pointer gestures on the price labels of a chart. An order or a price typed into the trading window can be dragged,
 * and a take profit or stop loss can be dragged out of the position's label. The cross on a label closes the position,
 * cancels the order or clears the typed price.
 */
import { clamp } from '../../../foundation/helpers';
import type { Order, BracketRole } from '../../account/types';
import { moveOrderToPrice } from '../bound-orders';
import type { ChartTradingService } from '../chart-trading-service';
import type { PricePicker } from './price-picker';
import { getCanvasY, getPriceAtY } from './coordinates';
import type { TradeLabels } from './trade-labels';
import type { TradeLine } from './trade-lines';
import { vibrate } from '../../../foundation/ui/elements';

/** The shortest vertical movement in pixels that counts as a drag. After a shorter one, the gesture is a click. */
const MIN_DRAG_DISTANCE = 4;

interface TradeLabelGesture {
  move(price: number): void;
  /** Called whenever the gesture ends: before `drop` or `click`, and also when the gesture is cancelled. */
  end?(): void;
  drop?(price: number): void;
  click?(): void;
}

/**
 * Sets the price at which a dragged order is shown. The property isn't enumerable, so that it is neither saved nor
 * copied with the account.
 */
function setDragPrice(order: Order, price: number): void {
  Object.defineProperty(order, '_drag', { value: price, configurable: true });
}

export class TradeLabelGestures {
  private activeDrag: AbortController | null = null;

  constructor(
    private readonly tradingService: ChartTradingService,
    private readonly labels: TradeLabels,
    private readonly pricePicker: PricePicker,
  ) {}

  get isDragging(): boolean {
    return this.activeDrag !== null;
  }

  /** Ends a drag without changing the account. */
  cancel(): void {
    this.activeDrag?.abort();
    this.activeDrag = null;
  }

  private createBracketGesture(role: BracketRole): TradeLabelGesture {
    const { tradingService, pricePicker } = this;
    const drop = (price: number): void => tradingService.bracket(role, price);
    return {
      move: (price) => pricePicker.showPreview(role, price),
      end: () => pricePicker.hidePreview(),
      drop,
      click: () => pricePicker.start(role, drop),
    };
  }

  private createOrderGesture({ order, field }: TradeLine): TradeLabelGesture | null {
    const { tradingService } = this;
    if (field) return { move: (price) => tradingService.writeDraftField(field, price) };
    if (!order) return null;
    return {
      move: (price) => setDragPrice(order, price),
      end: () => delete order['_drag'],
      drop: (price) => moveOrderToPrice(tradingService, tradingService.widget.kit?.drawings, order, price),
    };
  }

  onPointerDown(down: PointerEvent): void {
    const target = down.target as Element;
    const line = down.button === 0 && !this.activeDrag && this.labels.findLineByElement(target);
    if (!line) return;
    down.preventDefault();
    down.stopPropagation();
    const role = target.closest<HTMLElement>('[data-role]')?.dataset['role'] as BracketRole | undefined;
    const gesture = role ? this.createBracketGesture(role) : !target.closest('.ct-x') && this.createOrderGesture(line);
    if (!gesture) return;
    target.closest('.ct-tag')?.setPointerCapture(down.pointerId);
    this.trackPointer(gesture, down);
  }

  /**
   * Follows the pointer until the gesture ends. The listeners are on the window, because the label is removed if its
   * order fills during the drag.
   */
  private trackPointer(gesture: TradeLabelGesture, down: PointerEvent): void {
    const { tradingService } = this;
    const { chart } = tradingService.widget;
    const { signal } = (this.activeDrag = new AbortController());
    const listen = (type: `pointer${'move' | 'up' | 'cancel'}`, handler: (event: PointerEvent) => void): void =>
      addEventListener(type, (event) => event.pointerId === down.pointerId && handler(event), { signal });
    let price: number | null = null;

    signal.addEventListener('abort', () => gesture.end?.());
    listen('pointermove', (event) => {
      const { layout } = chart;
      if (!layout || (price === null && Math.abs(event.clientY - down.clientY) < MIN_DRAG_DISTANCE)) return;
      price = getPriceAtY(layout, clamp(getCanvasY(chart, event), layout.padT, layout.padT + layout.plotH));
      gesture.move(price);
      tradingService.show();
    });
    listen('pointerup', () => {
      this.cancel();
      if (price === null) return gesture.click?.();
      gesture.drop?.(price);
      tradingService.changed();
    });
    listen('pointercancel', () => {
      this.cancel();
      tradingService.show();
    });
  }

  onClick(event: MouseEvent): void {
    const closeButton = (event.target as Element).closest('.ct-x');
    const line = closeButton && this.labels.findLineByElement(closeButton);
    if (!line) return;
    event.stopPropagation();
    vibrate();
    const { tradingService } = this;
    const { account, key, state } = tradingService;
    if (line.field) state[line.field] = '';
    else if (line.order) account.cancel(line.id);
    else return void tradingService.close(key, () => tradingService.changed());
    if (line.field === 'price') state.type = 'market';
    tradingService.changed();
  }
}
