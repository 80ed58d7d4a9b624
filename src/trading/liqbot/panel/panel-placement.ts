/**
 * Positions the liquidation bot's panel over its chart, and again whenever the chart changes its size or the trading
 * window opens or closes.
 */
import type { AssetChart } from '../../../charts/widgets/asset/asset-chart';
import { clamp } from '../../../foundation/helpers';
import type { ChartRectangle } from '../../chart/plot/label-placement';

/**
 * The minimum height of the bot's panel in pixels, unless the panel is minimised. If it were lower, the log and the
 * stop button wouldn't be visible.
 */
const MIN_PANEL_HEIGHT = 240;
const HEADER_HEIGHT = 44;
const GAP = 8;
/**
 * The panel's default distance in pixels from the chart's upper left corner. The panel is then below the chart's
 * legend.
 */
const DEFAULT_OFFSET = { x: 4, y: 44 };

export interface PanelPosition {
  x: number;
  y: number;
  h: number;
}

/**
 * Returns the first position in which the panel doesn't cover the trading window: the default one, or one beside or
 * below the window. If there is none, returns the default one, although the panel then covers the window.
 */
export function chooseBotPanelPosition(
  chart: ChartRectangle,
  tradingWindow: ChartRectangle | null,
  width: number,
  minHeight: number,
): PanelPosition {
  const bottom = chart.bottom - GAP;
  const createPosition = (x: number, y: number): PanelPosition => ({ x, y, h: bottom - y });
  const top = clamp(bottom - minHeight, chart.top + GAP, chart.top + DEFAULT_OFFSET.y);
  const defaultPosition = createPosition(chart.left + DEFAULT_OFFSET.x, top);
  if (!tradingWindow) return defaultPosition;
  const positions = [
    defaultPosition,
    createPosition(tradingWindow.right + GAP, top),
    createPosition(tradingWindow.left - GAP - width, top),
  ];
  const freePosition = [...positions, createPosition(defaultPosition.x, tradingWindow.bottom + GAP)].find(
    ({ x, y, h }) =>
      h >= minHeight &&
      x >= chart.left &&
      x + width <= chart.right &&
      (x >= tradingWindow.right ||
        x + width <= tradingWindow.left ||
        y >= tradingWindow.bottom ||
        y + minHeight <= tradingWindow.top),
  );
  return freePosition ?? defaultPosition;
}

export class BotPanelPositioner {
  private readonly abortController = new AbortController();
  private readonly resizeObserver = new ResizeObserver(() => this.updatePosition());
  private readonly tradingWindowObserver = new MutationObserver(() => this.updatePosition());
  /** The position to which the user moved the panel, if any. */
  private userPosition: { x: number; y: number } | null = null;

  /** `onPlaced` is called after each placement, because the panel's height may have changed. */
  constructor(
    private readonly panelElement: HTMLElement,
    private readonly widget: AssetChart,
    private readonly onPlaced: () => void,
  ) {
    const { host, chart } = widget;
    this.dragByHead(host);
    for (const sized of [host, chart.el]) this.resizeObserver.observe(sized);
    this.tradingWindowObserver.observe(chart.el, { childList: true });
    this.updatePosition();
  }

  remove(): void {
    this.abortController.abort();
    this.resizeObserver.disconnect();
    this.tradingWindowObserver.disconnect();
    this.widget.ct?.seat();
    this.widget.ct?.cover(null);
  }

  /** Returns an element's rectangle in the coordinates of the chart's host element. */
  private getRectangleInHost(element: Element): ChartRectangle {
    const { left, top } = this.widget.host.getBoundingClientRect();
    const userPosition = element.getBoundingClientRect();
    return {
      left: userPosition.left - left,
      top: userPosition.top - top,
      right: userPosition.right - left,
      bottom: userPosition.bottom - top,
    };
  }

  /**
   * Tells the chart which area the panel covers, so that the labels of orders are placed beside the panel. Must be
   * called whenever the panel's content has changed, because this may change its height.
   */
  reportCoveredArea(): void {
    const { chart, ct } = this.widget;
    const { x, y } = chart.el.getBoundingClientRect();
    const { left, top, right, bottom } = this.panelElement.getBoundingClientRect();
    ct?.cover({ left: left - x, top: top - y, right: right - x, bottom: bottom - y });
  }

  updatePosition(): void {
    const { panelElement: box, userPosition, widget } = this;
    const chart = this.getRectangleInHost(widget.chart.el);
    // The panel isn't positioned if the chart was removed and has no size. In a sheet, CSS places the panel beside the
    // chart until the user moves the panel.
    if (chart.right <= chart.left || (!userPosition && widget.host.closest('.sheet'))) return;
    const minHeight = box.classList.contains('min') ? HEADER_HEIGHT : MIN_PANEL_HEIGHT;
    // The trading window makes space for the panel, unless the user moved the panel.
    widget.ct?.seat(userPosition ? 0 : DEFAULT_OFFSET.x + box.offsetWidth + GAP);
    const tradingWindow = widget.chart.el.querySelector('.tw');
    const position = userPosition
      ? { ...userPosition, y: clamp(userPosition.y, 0, Math.max(0, chart.bottom - GAP - minHeight)) }
      : chooseBotPanelPosition(
          chart,
          tradingWindow && this.getRectangleInHost(tradingWindow),
          box.offsetWidth,
          minHeight,
        );
    box.style.setProperty('--x', `${position.x}px`);
    box.style.setProperty('--y', `${position.y}px`);
    box.style.setProperty('--h', `${chart.bottom - GAP - position.y}px`);
    this.reportCoveredArea();
    this.onPlaced();
  }

  /** Lets the user drag the panel by its header, within the host element. */
  private dragByHead(host: HTMLElement): void {
    const { panelElement: box } = this;
    const { signal } = this.abortController;
    let dragStart: { x: number; y: number } | null = null;
    const press = ({ target, button, pointerId, clientX, clientY }: PointerEvent): void => {
      if (button !== 0 || !(target instanceof Element) || !target.closest('.lb-head') || target.closest('button'))
        return;
      dragStart = { x: clientX - box.offsetLeft, y: clientY - box.offsetTop };
      box.setPointerCapture(pointerId);
    };
    const move = ({ clientX, clientY }: PointerEvent): void => {
      if (!dragStart) return;
      this.userPosition = {
        x: clamp(clientX - dragStart.x, 0, host.clientWidth - box.offsetWidth),
        y: clamp(clientY - dragStart.y, 0, host.clientHeight - HEADER_HEIGHT),
      };
      this.updatePosition();
    };
    box.addEventListener('pointerdown', press, { signal });
    box.addEventListener('pointermove', move, { signal });
    box.addEventListener('lostpointercapture', () => (dragStart = null), { signal });
  }
}
