/**
 * A menu that places an order at a price of the chart. It opens with the plus button at the crosshair, with a right
 * click, or from a horizontal line.
 */
import type { ChartLayout } from '../../../charts/model/types';
import { clamp } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { walk } from '../../../foundation/ui/menus/menus';
import { isPositiveNumber } from '../../account/record';
import { COLORS } from '../../account/texts';
import type { Position, MaybePrice, BracketRole, Side } from '../../account/types';
import type { ChartTradingService } from '../trader';
import { isInPlot, translateElement, getPriceAtY } from './scale';
import { el, haptic, getTopInset, $$ } from '../../../foundation/ui/elements';
import { popDone, popSet, popGate } from '../../../foundation/ui/menus/popover';

const EDGE = 8;

/** A menu item. `label` is the Russian phrase that `T` translates. */
export type OrderChoice = { label: string } & ({ side: Side; type: 'limit' | 'stop' } | { role: BracketRole });

const BELOW: readonly OrderChoice[] = [
  { side: 'buy', type: 'limit', label: 'Купить лимит' },
  { side: 'sell', type: 'stop', label: 'Продать стоп' },
];
const ABOVE: readonly OrderChoice[] = [
  { side: 'sell', type: 'limit', label: 'Продать лимит' },
  { side: 'buy', type: 'stop', label: 'Купить стоп' },
];

/** Returns the orders that are possible at a price and wouldn't fill immediately. */
export function choices(
  price: MaybePrice,
  currentPrice: MaybePrice,
  position: Pick<Position, 'qty'> | null,
): OrderChoice[] {
  if (!isPositiveNumber(price) || !isPositiveNumber(currentPrice)) return [];
  const entries = price < currentPrice ? BELOW : ABOVE;
  if (!position?.qty) return [...entries];
  const isProfitable = (price - currentPrice) * position.qty > 0;
  return [...entries, isProfitable ? { role: 'tp', label: 'Тейк-профит' } : { role: 'sl', label: 'Стоп-лосс' }];
}

function item(label: string, color?: string): Markup {
  const marker = color ? html`<i style="--c:${color}"></i>` : html`<i class="ct-level"></i>`;
  return html`<button type="button" class="vm-item" role="menuitem">${marker}${label}</button>`;
}

export class OrderMenu {
  private list: { element: HTMLElement; life: AbortController } | null = null;
  private plus: { el: HTMLElement; price: number } | null = null;

  constructor(
    private readonly trader: ChartTradingService,
    private readonly layer: HTMLElement,
  ) {}

  get isOpen(): boolean {
    return this.list !== null;
  }

  /** Opens the menu at a point of the page. If it opens from a horizontal line, the new order follows that line. */
  open(price: number, x: number, y: number, lineId?: string): void {
    popGate();
    const { trader: tradingService } = this;
    const orderChoices = choices(price, tradingService.price, tradingService.account.position(tradingService.key));
    const items = orderChoices.map((choice) =>
      item(T(choice.label), COLORS['role' in choice ? choice.role : choice.side]),
    );
    const note = orderChoices.length === 0 && html`<p class="hint">${T('Нет текущей цены')}</p>`;
    const lineItem = !lineId && tradingService.widget.kit && item(T('Горизонтальная линия'));
    const element = el(
      html`<div class="venue-menu ui-menu ct-menu" role="menu" tabindex="-1"><b class="num">${tradingService.fmt(price)}</b>${items}${note}${lineItem}</div>`,
    );
    document.body.append(element);
    element.style.left = `${clamp(x, EDGE, innerWidth - EDGE - element.offsetWidth)}px`;
    element.style.top = `${clamp(y, EDGE + getTopInset(), innerHeight - EDGE - element.offsetHeight)}px`;
    element.focus({ preventScroll: true });

    this.list = { element, life: new AbortController() };
    const buttons = $$('.vm-item', element);
    const closeOnOutsideClick = ({ target }: Event): void => void (element.contains(target as Node) || this.close());
    document.addEventListener('pointerdown', closeOnOutsideClick, { capture: true, signal: this.list.life.signal });
    element.addEventListener('keydown', (event) => walk(event, buttons));
    buttons.forEach((button, i) => button.addEventListener('click', () => this.choose(orderChoices[i], price, lineId)));
    popSet(element, null, () => this.close());
  }

  close(): void {
    if (!this.list) return;
    const { element, life } = this.list;
    this.list = null;
    life.abort();
    element.remove();
    popDone(element);
    this.trader.widget.chart.draw();
  }

  private choose(choice: OrderChoice | undefined, price: number, lineId?: string): void {
    const { trader: tradingService } = this;
    this.close();
    haptic();
    if (!choice) tradingService.widget.kit?.drawings.addLine(price);
    else if ('role' in choice) tradingService.bracket(choice.role, price, lineId);
    else {
      const { side, type } = choice;
      void tradingService.trade(tradingService.key, () => tradingService.place({ side, type, price, draw: lineId }));
    }
  }

  /**
   * Places the plus button at the crosshair's height, or removes it if `y` is null. The button doesn't move while the
   * pointer is on it or its menu is open.
   */
  placePlus(layout: ChartLayout, y: number | null): void {
    if (this.plus && (this.isOpen || this.plus.el.matches(':hover'))) return;
    if (y === null || !isInPlot(layout, y, -EDGE)) return this.removePlus();
    const element = this.plus?.el ?? this.addPlus();
    this.plus = { el: element, price: getPriceAtY(layout, y) };
    translateElement(element, layout.padL + layout.plotW - 24, y - 11);
  }

  private addPlus(): HTMLElement {
    const label = T('Ордер по этой цене');
    const element = el(
      html`<button type="button" class="ct-plus" title="${label}" aria-label="${label}">${icon('plus')}</button>`,
    );
    element.addEventListener('pointerleave', () => this.trader.widget.chart.draw());
    element.addEventListener('click', (event) => {
      event.stopPropagation();
      if (isPositiveNumber(this.plus?.price)) this.open(this.plus.price, event.clientX, event.clientY);
    });
    return this.layer.appendChild(element);
  }

  removePlus(): void {
    this.plus?.el.remove();
    this.plus = null;
  }
}
