/** Shows the account's trades at their candles: a purchase below its price, a sale above it. */
import { findLastPointIndexUpTo } from '../../../charts/model/points';
import type { ChartLayout } from '../../../charts/model/types';
import { clamp } from '../../../foundation/helpers';
import { DAY } from '../../../foundation/time/durations';
import type { Fill } from '../../account/types';
import type { ChartTradingService } from '../chart-trading-service';
import { renderTradesInCandle, getFillTooltip } from './trade-texts';
import { isInPlot } from './coordinates';
import { TRADE_MARK_SIZE, type PlacedTradeMark, TradeMarkCanvas } from './trade-mark-canvas';
import { $, createElementFromMarkup, setText } from '../../../foundation/ui/elements';

const MAX_MARKS = 200;
const EDGE = 6;

export class TradeMarks {
  private readonly markCanvas: TradeMarkCanvas;
  private popup: { el: HTMLElement; life: AbortController } | null = null;

  constructor(
    private readonly tradingService: ChartTradingService,
    layer: HTMLElement,
  ) {
    this.markCanvas = new TradeMarkCanvas(layer);
    const { clickArea: area } = this.markCanvas;
    area.addEventListener('pointermove', (event) => {
      const mark = this.markCanvas.findMarkAt(event);
      setText(area.firstElementChild, mark ? getFillTooltip(mark.fill, tradingService.fmt) : '');
    });
    area.addEventListener('click', (event) => {
      const mark = this.markCanvas.findMarkAt(event);
      event.stopPropagation();
      if (mark) this.openPopup(mark);
    });
  }

  get isPopupOpen(): boolean {
    return this.popup !== null;
  }

  /** Returns the account's trades in the chart's instrument, newest first. */
  private getFills(): Fill[] {
    const { account, key } = this.tradingService;
    return account.d.fills.filter((fill) => fill.key === key);
  }

  /** Draws the marks of the latest trades at their candles. If `layout` is null, all marks are removed. */
  show(layout: ChartLayout | null): void {
    if (!layout) return this.markCanvas.show([], { w: 0, h: 0 });
    const candles = this.tradingService.widget.chart.points();
    const marks = this.getFills()
      .slice(0, MAX_MARKS)
      .flatMap((fill) => {
        const candleIndex = findLastPointIndexUpTo(candles, fill.at);
        const [x, y] = [Math.round(layout.X(candleIndex)), Math.round(layout.Y(fill.price))];
        const isVisible =
          candleIndex >= 0 && isInPlot(layout, y, 2) && x >= layout.padL - 2 && x <= layout.padL + layout.plotW + 2;
        return isVisible
          ? { fill, x: x - TRADE_MARK_SIZE.w / 2, y: fill.side === 'buy' ? y + 3 : y - 3 - TRADE_MARK_SIZE.h }
          : [];
      });
    this.markCanvas.show(marks.toReversed(), layout);
  }

  private openPopup({ fill: clickedFill, x, y: top }: PlacedTradeMark): void {
    this.closePopup();
    const { chart } = this.tradingService.widget;
    const candles = chart.points();
    const candleIndex = findLastPointIndexUpTo(candles, clickedFill.at);
    const start = candles[candleIndex]?.t;
    const fills = this.getFills().filter(({ at }) => findLastPointIndexUpTo(candles, at) === candleIndex);
    if (start === undefined || fills.length === 0) return;
    const element = createElementFromMarkup(
      renderTradesInCandle(fills.toReversed(), start, chart.data?.tfMs ?? DAY, this.tradingService.fmt),
    );
    chart.el.append(element);

    const box = chart.el.getBoundingClientRect();
    const fitsBelow = top - EDGE + element.offsetHeight <= box.height - EDGE;
    element.style.left = `${clamp(x + 18, EDGE, box.width - element.offsetWidth - EDGE)}px`;
    element.style.top = `${Math.max(EDGE, fitsBelow ? top - EDGE : top - element.offsetHeight + EDGE)}px`;

    this.popup = { el: element, life: new AbortController() };
    const closeOnOutsideClick = ({ target }: Event): void => {
      if (!(target instanceof Element && target.closest('.ct-trades, .ct-marks'))) this.closePopup();
    };
    document.addEventListener('pointerdown', closeOnOutsideClick, { capture: true, signal: this.popup.life.signal });
    $('button', element)?.addEventListener('click', () => this.closePopup());
  }

  closePopup(): void {
    this.popup?.life.abort();
    this.popup?.el.remove();
    this.popup = null;
  }
}
