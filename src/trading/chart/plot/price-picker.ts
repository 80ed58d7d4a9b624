/** Lets the user pick a price by clicking on the chart. A preview line shows the price under the pointer. */
import { T } from '../../../foundation/i18n';
import { html } from '../../../foundation/text/markup';
import { PAPER_TRADING_COLORS, getOrderKindName } from '../../account/texts';
import type { OrderType, BracketRole } from '../../account/types';
import type { ChartTradingService } from '../chart-trading-service';
import { getCanvasY, isInPlot, translateElement, getPriceAtY } from './coordinates';
import { setText, createElementFromMarkup } from '../../../foundation/ui/elements';

type PickedPriceKind = BracketRole | OrderType;

export class PricePicker {
  /**
   * Doubles as the state of the picker: a pick is running exactly as long as this is set.
   */
  private overlay: HTMLElement | null = null;
  /**
   * Lives in `layer`, apart from the overlay, because the label gestures also show it during a
   * drag, when no pick is running.
   */
  private previewLine: HTMLElement | null = null;

  constructor(
    private readonly tradingService: ChartTradingService,
    private readonly layer: HTMLElement,
  ) {}

  get isActive(): boolean {
    return this.overlay !== null;
  }

  /**
   * A pick that is still running is dropped without its callback. `onPicked` runs at most once,
   * since the overlay that listens for it is removed first.
   */
  start(kind: PickedPriceKind, onPicked: (price: number) => void): void {
    this.cancel();
    const { chart } = this.tradingService.widget;
    const hint = T('Нажмите на график: {w}. Esc — отмена', { w: getOrderKindName(kind) });
    const overlay = (this.overlay = createElementFromMarkup(html`<div class="ct-pick"><span>${hint}</span></div>`));
    // Null before the chart has a layout and outside the plot; the preview then disappears and a
    // release is ignored.
    const getPointedPrice = (event: PointerEvent): number | null => {
      const y = getCanvasY(chart, event);
      return chart.layout && isInPlot(chart.layout, y) ? getPriceAtY(chart.layout, y) : null;
    };
    overlay.addEventListener('pointermove', (event) => this.showPreview(kind, getPointedPrice(event)));
    // A release outside the plot or of another button leaves the pick running, so the user can try
    // again.
    overlay.addEventListener('pointerup', (event) => {
      event.stopPropagation();
      const price = event.button === 0 ? getPointedPrice(event) : null;
      if (price === null) return;
      // Must come before `onPicked`: if the callback starts another pick, a later `cancel` would
      // remove the new overlay. A price of zero or less also ends the pick, but without the
      // callback.
      this.cancel();
      if (price > 0) onPicked(price);
    });
    // Without this, the tap would also click the element under the overlay, for example a trade button.
    overlay.addEventListener('touchend', (event) => event.preventDefault());
    overlay.addEventListener('contextmenu', (event) => {
      event.preventDefault();
      this.cancel();
    });
    chart.el.append(overlay);
    this.tradingService.show();
  }

  cancel(): void {
    this.overlay?.remove();
    this.overlay = null;
    this.hidePreview();
  }

  /**
   * Creates the line at the first price and then only moves it, until `hidePreview` removes it.
   */
  showPreview(kind: PickedPriceKind, price: number | null): void {
    const { layout } = this.tradingService.widget.chart;
    if (!layout || price === null) return this.hidePreview();
    // A take profit or stop loss has its own colour and shows its role in capitals, such as "TP".
    // Other kinds use the buy colour and their translated name.
    const role = kind === 'tp' || kind === 'sl' ? kind : null;
    this.previewLine ??= this.layer.appendChild(
      createElementFromMarkup(html`<div class="ct-ghost"><span class="num"></span></div>`),
    );
    this.previewLine.style.setProperty('--c', PAPER_TRADING_COLORS[role ?? 'buy']);
    this.previewLine.style.width = `${layout.plotW}px`;
    translateElement(this.previewLine, layout.padL, layout.Y(price));
    setText(
      this.previewLine.firstElementChild,
      `${role?.toUpperCase() ?? getOrderKindName(kind)} ${this.tradingService.fmt(price)}`,
    );
  }

  hidePreview(): void {
    this.previewLine?.remove();
    this.previewLine = null;
  }
}
