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
    const { trader, pick } = this;
    const drop = (price: number): void => trader.bracket(role, price);
    return {
      move: (price) => pick.showGhost(role, price),
      end: () => pick.hideGhost(),
      drop,
      click: () => pick.start(role, drop),
    };
  }

  private drag({ order, field }: TradeLine): Gesture | null {
    const { trader } = this;
    if (field) return { move: (price) => trader.write(field, price) };
    if (!order) return null;
    return {
      move: (price) => showAt(order, price),
      end: () => delete order['_drag'],
      drop: (price) => moveOrderTo(trader, trader.widget.kit?.drawings, order, price),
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
    const { trader } = this;
    const { chart } = trader.widget;
    const { signal } = (this.held = new AbortController());
    const on = (type: `pointer${'move' | 'up' | 'cancel'}`, answer: (event: PointerEvent) => void): void =>
      addEventListener(type, (event) => event.pointerId === down.pointerId && answer(event), { signal });
    let reached: number | null = null;

    signal.addEventListener('abort', () => gesture.end?.());
    on('pointermove', (event) => {
      const { layout } = chart;
      if (!layout || (reached === null && Math.abs(event.clientY - down.clientY) < SLACK)) return;
      reached = getPriceAtY(layout, clamp(getCanvasY(chart, event), layout.padT, layout.padT + layout.plotH));
      gesture.move(reached);
      trader.show();
    });
    on('pointerup', () => {
      this.cancel();
      if (reached === null) return gesture.click?.();
      gesture.drop?.(reached);
      trader.changed();
    });
    on('pointercancel', () => {
      this.cancel();
      trader.show();
    });
  }

  click(event: MouseEvent): void {
    const cross = (event.target as Element).closest('.ct-x');
    const line = cross && this.tags.lineOf(cross);
    if (!line) return;
    event.stopPropagation();
    haptic();
    const { trader } = this;
    const { account, key, state } = trader;
    if (line.field) state[line.field] = '';
    else if (line.order) account.cancel(line.id);
    else return void trader.close(key, () => trader.changed());
    if (line.field === 'price') state.type = 'market';
    trader.changed();
  }
}
