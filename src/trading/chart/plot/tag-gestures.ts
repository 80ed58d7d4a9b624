/**
 * Pointer gestures on the price tags of a chart: dragging an order, dragging a take profit or stop loss out of the
 * position's tag, and closing a tag.
 */
import { clamp } from '../../../foundation/helpers';
import type { Order, BracketRole } from '../../account/types';
import { moveOrderTo } from '../bound-orders';
import type { ChartTradingService } from '../trader';
import type { PricePicker } from './price-picker';
import { getCanvasY, getPriceAtY } from './scale';
import type { TradeTags } from './tags';
import type { TradeLine } from './trade-lines';
import { haptic } from '../../../foundation/ui/elements';

/** In pixels. A shorter movement is a click. */
const SLACK = 4;

interface Gesture {
  move(price: number): void;
  /** Called before `drop`, and also when the browser cancels the pointer. */
  end?(): void;
  drop?(price: number): void;
  click?(): void;
}

/**
 * Sets the price at which a dragged order is shown. The property isn't enumerable, so that it is neither saved nor
 * copied with the account.
 */
function showAt(order: Order, price: number): void {
  Object.defineProperty(order, '_drag', { value: price, configurable: true });
}

export class TagGestures {
  private held: AbortController | null = null;

  constructor(
    private readonly trader: ChartTradingService,
    private readonly tags: TradeTags,
    private readonly pick: PricePicker,
  ) {}

  get dragging(): boolean {
    return this.held !== null;
  }

  /** Ends a drag without changing the account. */
  cancel(): void {
    this.held?.abort();
    this.held = null;
  }

  private pull(role: BracketRole): Gesture {
    const { trader: tradingService, pick: pricePicker } = this;
    const drop = (price: number): void => tradingService.bracket(role, price);
    return {
      move: (price) => pricePicker.showGhost(role, price),
      end: () => pricePicker.hideGhost(),
      drop,
      click: () => pricePicker.start(role, drop),
    };
  }

  private drag({ order, field }: TradeLine): Gesture | null {
    const { trader: tradingService } = this;
    if (field) return { move: (price) => tradingService.write(field, price) };
    if (!order) return null;
    return {
      move: (price) => showAt(order, price),
      end: () => delete order['_drag'],
      drop: (price) => moveOrderTo(tradingService, tradingService.widget.kit?.drawings, order, price),
    };
  }

  press(down: PointerEvent): void {
    const target = down.target as Element;
    const line = down.button === 0 && !this.held && this.tags.lineOf(target);
    if (!line) return;
    down.preventDefault();
    down.stopPropagation();
    const role = target.closest<HTMLElement>('[data-role]')?.dataset['role'] as BracketRole | undefined;
    const gesture = role ? this.pull(role) : !target.closest('.ct-x') && this.drag(line);
    if (!gesture) return;
    target.closest('.ct-tag')?.setPointerCapture(down.pointerId);
    this.follow(gesture, down);
  }

  /** The listeners are on the window, because the tag is removed if its order fills during the drag. */
  private follow(gesture: Gesture, down: PointerEvent): void {
    const { trader: tradingService } = this;
    const { chart } = tradingService.widget;
    const { signal } = (this.held = new AbortController());
    const listen = (type: `pointer${'move' | 'up' | 'cancel'}`, handler: (event: PointerEvent) => void): void =>
      addEventListener(type, (event) => event.pointerId === down.pointerId && handler(event), { signal });
    let price: number | null = null;

    signal.addEventListener('abort', () => gesture.end?.());
    listen('pointermove', (event) => {
      const { layout } = chart;
      if (!layout || (price === null && Math.abs(event.clientY - down.clientY) < SLACK)) return;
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

  click(event: MouseEvent): void {
    const closeButton = (event.target as Element).closest('.ct-x');
    const line = closeButton && this.tags.lineOf(closeButton);
    if (!line) return;
    event.stopPropagation();
    haptic();
    const { trader: tradingService } = this;
    const { account, key, state } = tradingService;
    if (line.field) state[line.field] = '';
    else if (line.order) account.cancel(line.id);
    else return void tradingService.close(key, () => tradingService.changed());
    if (line.field === 'price') state.type = 'market';
    tradingService.changed();
  }
}
