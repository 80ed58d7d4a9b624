/**
 * A menu that places an order at a price of the chart. It opens with the plus button at the crosshair, with a right
 * click, or from a horizontal line.
 */
import type { ChartLayout } from '../../../charts/model/types';
import { clamp } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { moveFocusByNavigationKey } from '../../../foundation/ui/menus/menus';
import { isPositiveNumber } from '../../account/record';
import { PAPER_TRADING_COLORS } from '../../account/texts';
import type { Position, MaybePrice, BracketRole, Side } from '../../account/types';
import type { ChartTradingService } from '../chart-trading-service';
import { isInPlot, translateElement, getPriceAtY } from './coordinates';
import { createElementFromMarkup, vibrate, getTopSafeAreaInset, $$ } from '../../../foundation/ui/elements';
import { unregisterPopover, registerPopover, closeOtherPopover } from '../../../foundation/ui/menus/popover';

const EDGE = 8;

/** A menu item. `label` is the Russian phrase that `T` translates. */
export type OrderChoice = { label: string } & ({ side: Side; type: 'limit' | 'stop' } | { role: BracketRole });

const CHOICES_BELOW_PRICE: readonly OrderChoice[] = [
  { side: 'buy', type: 'limit', label: 'Купить лимит' },
  { side: 'sell', type: 'stop', label: 'Продать стоп' },
];
const CHOICES_ABOVE_PRICE: readonly OrderChoice[] = [
  { side: 'sell', type: 'limit', label: 'Продать лимит' },
  { side: 'buy', type: 'stop', label: 'Купить стоп' },
];

/**
 * Returns the orders that the menu offers at `price`: those that would wait there instead of being filled immediately,
 * and for an open position also a take profit or stop loss. The list is empty if `price` or `currentPrice` is unknown.
 */
export function listOrderChoices(
  price: MaybePrice,
  currentPrice: MaybePrice,
  position: Pick<Position, 'qty'> | null,
): OrderChoice[] {
  if (!isPositiveNumber(price) || !isPositiveNumber(currentPrice)) return [];
  const entries = price < currentPrice ? CHOICES_BELOW_PRICE : CHOICES_ABOVE_PRICE;
  if (!position?.qty) return [...entries];
  const isProfitable = (price - currentPrice) * position.qty > 0;
  return [...entries, isProfitable ? { role: 'tp', label: 'Тейк-профит' } : { role: 'sl', label: 'Стоп-лосс' }];
}

function renderMenuItem(label: string, color?: string): Markup {
  const marker = color ? html`<i style="--c:${color}"></i>` : html`<i class="ct-level"></i>`;
  return html`<button type="button" class="vm-item" role="menuitem">${marker}${label}</button>`;
}

export class NewOrderMenu {
  private openMenu: { element: HTMLElement; life: AbortController } | null = null;
  private plusButton: { el: HTMLElement; price: number } | null = null;

  constructor(
    private readonly tradingService: ChartTradingService,
    private readonly layer: HTMLElement,
  ) {}

  get isOpen(): boolean {
    return this.openMenu !== null;
  }

  /** Opens the menu at a point of the page. If it opens from a horizontal line, the new order follows that line. */
  open(price: number, x: number, y: number, lineId?: string): void {
    closeOtherPopover();
    const { tradingService } = this;
    const orderChoices = listOrderChoices(
      price,
      tradingService.price,
      tradingService.account.position(tradingService.key),
    );
    const items = orderChoices.map((choice) =>
      renderMenuItem(T(choice.label), PAPER_TRADING_COLORS['role' in choice ? choice.role : choice.side]),
    );
    const note = orderChoices.length === 0 && html`<p class="hint">${T('Нет текущей цены')}</p>`;
    const lineItem = !lineId && tradingService.widget.kit && renderMenuItem(T('Горизонтальная линия'));
    const element = createElementFromMarkup(
      html`<div class="venue-menu ui-menu ct-menu" role="menu" tabindex="-1"><b class="num">${tradingService.fmt(price)}</b>${items}${note}${lineItem}</div>`,
    );
    document.body.append(element);
    element.style.left = `${clamp(x, EDGE, innerWidth - EDGE - element.offsetWidth)}px`;
    element.style.top = `${clamp(y, EDGE + getTopSafeAreaInset(), innerHeight - EDGE - element.offsetHeight)}px`;
    element.focus({ preventScroll: true });

    this.openMenu = { element, life: new AbortController() };
    const buttons = $$('.vm-item', element);
    const closeOnOutsideClick = ({ target }: Event): void => void (element.contains(target as Node) || this.close());
    document.addEventListener('pointerdown', closeOnOutsideClick, { capture: true, signal: this.openMenu.life.signal });
    element.addEventListener('keydown', (event) => moveFocusByNavigationKey(event, buttons));
    buttons.forEach((button, i) => button.addEventListener('click', () => this.choose(orderChoices[i], price, lineId)));
    registerPopover(element, null, () => this.close());
  }

  close(): void {
    if (!this.openMenu) return;
    const { element, life } = this.openMenu;
    this.openMenu = null;
    life.abort();
    element.remove();
    unregisterPopover(element);
    this.tradingService.widget.chart.draw();
  }

  private choose(choice: OrderChoice | undefined, price: number, lineId?: string): void {
    const { tradingService } = this;
    this.close();
    vibrate();
    if (!choice) tradingService.widget.kit?.drawings.addLine(price);
    else if ('role' in choice) tradingService.bracket(choice.role, price, lineId);
    else {
      const { side, type } = choice;
      void tradingService.trade(tradingService.key, () => tradingService.place({ side, type, price, draw: lineId }));
    }
  }

  /**
   * Places the plus button at the crosshair's height `y`. Removes the button if `y` is null or outside the plot. While
   * the pointer is on the button or its menu is open, the button stays where it is.
   */
  placePlus(layout: ChartLayout, y: number | null): void {
    if (this.plusButton && (this.isOpen || this.plusButton.el.matches(':hover'))) return;
    if (y === null || !isInPlot(layout, y, -EDGE)) return this.removePlus();
    const element = this.plusButton?.el ?? this.addPlus();
    this.plusButton = { el: element, price: getPriceAtY(layout, y) };
    translateElement(element, layout.padL + layout.plotW - 24, y - 11);
  }

  private addPlus(): HTMLElement {
    const label = T('Ордер по этой цене');
    const element = createElementFromMarkup(
      html`<button type="button" class="ct-plus" title="${label}" aria-label="${label}">${icon('plus')}</button>`,
    );
    element.addEventListener('pointerleave', () => this.tradingService.widget.chart.draw());
    element.addEventListener('click', (event) => {
      event.stopPropagation();
      if (isPositiveNumber(this.plusButton?.price)) this.open(this.plusButton.price, event.clientX, event.clientY);
    });
    return this.layer.appendChild(element);
  }

  removePlus(): void {
    this.plusButton?.el.remove();
    this.plusButton = null;
  }
}
