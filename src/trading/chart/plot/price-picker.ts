/** Lets the user pick a price by clicking on the chart. A preview line shows the price under the pointer. */
import { T } from '../../../foundation/i18n';
import { html } from '../../../foundation/text/markup';
import { COLORS, getOrderKindName } from '../../account/texts';
import type { OrderType, BracketRole } from '../../account/types';
import type { ChartTradingService } from '../trader';
import { getCanvasY, isInPlot, translateElement, getPriceAtY } from './scale';
import { setText, el } from '../../../foundation/ui/elements';

type Purpose = BracketRole | OrderType;

export class PricePicker {
  private overlay: HTMLElement | null = null;
  private ghost: HTMLElement | null = null;

  constructor(
    private readonly trader: ChartTradingService,
    private readonly layer: HTMLElement,
  ) {}

  get active(): boolean {
    return this.overlay !== null;
  }

  start(kind: Purpose, onPicked: (price: number) => void): void {
    this.end();
    const { chart } = this.trader.widget;
    const hint = T('Нажмите на график: {w}. Esc — отмена', { w: getOrderKindName(kind) });
    const overlay = (this.overlay = el(html`<div class="ct-pick"><span>${hint}</span></div>`));
    const getPointedPrice = (event: PointerEvent): number | null => {
      const y = getCanvasY(chart, event);
      return chart.layout && isInPlot(chart.layout, y) ? getPriceAtY(chart.layout, y) : null;
    };
    overlay.addEventListener('pointermove', (event) => this.showGhost(kind, getPointedPrice(event)));
    overlay.addEventListener('pointerup', (event) => {
      event.stopPropagation();
      const price = event.button === 0 ? getPointedPrice(event) : null;
      if (price === null) return;
      this.end();
      if (price > 0) onPicked(price);
    });
    // Without this, the tap would also click the element under the overlay, for example a trade button.
    overlay.addEventListener('touchend', (event) => event.preventDefault());
    overlay.addEventListener('contextmenu', (event) => {
      event.preventDefault();
      this.end();
    });
    chart.el.append(overlay);
    this.trader.show();
  }

  end(): void {
    this.overlay?.remove();
    this.overlay = null;
    this.hideGhost();
  }

  showGhost(kind: Purpose, price: number | null): void {
    const { layout } = this.trader.widget.chart;
    if (!layout || price === null) return this.hideGhost();
    const role = kind === 'tp' || kind === 'sl' ? kind : null;
    this.ghost ??= this.layer.appendChild(el(html`<div class="ct-ghost"><span class="num"></span></div>`));
    this.ghost.style.setProperty('--c', COLORS[role ?? 'buy']);
    this.ghost.style.width = `${layout.plotW}px`;
    translateElement(this.ghost, layout.padL, layout.Y(price));
    setText(this.ghost.firstElementChild, `${role?.toUpperCase() ?? getOrderKindName(kind)} ${this.trader.fmt(price)}`);
  }

  hideGhost(): void {
    this.ghost?.remove();
    this.ghost = null;
  }
}
