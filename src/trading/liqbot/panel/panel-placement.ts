/** Positions the bot's panel over its chart, and again whenever the chart or the trading window changes its size. */
import type { AssetChart } from '../../../charts/widgets/asset/asset-chart';
import { clamp } from '../../../foundation/helpers';
import type { Box } from '../../chart/plot/tag-placement';

/** The minimum height. If the panel were lower, the log and the stop button wouldn't be visible. */
const LEAST = 240;
const HEAD = 44;
const GAP = 8;
/** Below the chart's legend, and beside the default position of the trading window. */
const USUAL = { x: 4, y: 44 };

export interface PanelPosition {
  x: number;
  y: number;
  h: number;
}

/**
 * Returns a position beside or below the trading window if the panel fits there, or else the default one, which may
 * cover the window.
 */
export function choosePanelPosition(chart: Box, trading: Box | null, width: number, least: number): PanelPosition {
  const bottom = chart.bottom - GAP;
  const from = (x: number, y: number): PanelPosition => ({ x, y, h: bottom - y });
  const top = clamp(bottom - least, chart.top + GAP, chart.top + USUAL.y);
  const usual = from(chart.left + USUAL.x, top);
  if (!trading) return usual;
  const beside = [usual, from(trading.right + GAP, top), from(trading.left - GAP - width, top)];
  const free = [...beside, from(usual.x, trading.bottom + GAP)].find(
    ({ x, y, h }) =>
      h >= least &&
      x >= chart.left &&
      x + width <= chart.right &&
      (x >= trading.right || x + width <= trading.left || y >= trading.bottom || y + least <= trading.top),
  );
  return free ?? usual;
}

export class PanelPlacement {
  private readonly life = new AbortController();
  private readonly sizes = new ResizeObserver(() => this.measure());
  private readonly windows = new MutationObserver(() => this.measure());
  /** The position to which the user moved the panel, if any. */
  private own: { x: number; y: number } | null = null;

  /** `onPlaced` is called after each placement, because the panel's height may have changed. */
  constructor(
    private readonly box: HTMLElement,
    private readonly widget: AssetChart,
    private readonly onMeasured: () => void,
  ) {
    const { host, chart } = widget;
    this.dragByHead(host);
    for (const sized of [host, chart.el]) this.sizes.observe(sized);
    this.windows.observe(chart.el, { childList: true });
    this.measure();
  }

  end(): void {
    this.life.abort();
    this.sizes.disconnect();
    this.windows.disconnect();
    this.widget.ct?.seat();
    this.widget.ct?.cover(null);
  }

  /** Returns an element's rectangle in the coordinates of the chart's host element. */
  private boxOf(element: Element): Box {
    const { left, top } = this.widget.host.getBoundingClientRect();
    const own = element.getBoundingClientRect();
    return { left: own.left - left, top: own.top - top, right: own.right - left, bottom: own.bottom - top };
  }

  /**
   * Tells the chart which area the panel covers, so that the price tags are placed beside it. The height depends on the
   * panel's content.
   */
  cover(): void {
    const { chart, ct } = this.widget;
    const { x, y } = chart.el.getBoundingClientRect();
    const { left, top, right, bottom } = this.box.getBoundingClientRect();
    ct?.cover({ left: left - x, top: top - y, right: right - x, bottom: bottom - y });
  }

  measure(): void {
    const { box, own, widget } = this;
    const chart = this.boxOf(widget.chart.el);
    // A removed chart has no size. In a sheet the panel is beside the chart, not over it.
    if (chart.right <= chart.left || (!own && widget.host.closest('.sheet'))) return;
    const least = box.classList.contains('min') ? HEAD : LEAST;
    // The trading window makes space for the panel, unless the user moved the panel.
    widget.ct?.seat(own ? 0 : USUAL.x + box.offsetWidth + GAP);
    const trading = widget.chart.el.querySelector('.tw');
    const spot = own
      ? { ...own, y: clamp(own.y, 0, Math.max(0, chart.bottom - GAP - least)) }
      : choosePanelPosition(chart, trading && this.boxOf(trading), box.offsetWidth, least);
    box.style.setProperty('--x', `${spot.x}px`);
    box.style.setProperty('--y', `${spot.y}px`);
    box.style.setProperty('--h', `${chart.bottom - GAP - spot.y}px`);
    this.cover();
    this.onMeasured();
  }

  /** Lets the user drag the panel by its header, within the host element. */
  private dragByHead(host: HTMLElement): void {
    const { box } = this;
    const { signal } = this.life;
    let grip: { x: number; y: number } | null = null;
    const press = ({ target, button, pointerId, clientX, clientY }: PointerEvent): void => {
      if (button !== 0 || !(target instanceof Element) || !target.closest('.lb-head') || target.closest('button'))
        return;
      grip = { x: clientX - box.offsetLeft, y: clientY - box.offsetTop };
      box.setPointerCapture(pointerId);
    };
    const move = ({ clientX, clientY }: PointerEvent): void => {
      if (!grip) return;
      this.own = {
        x: clamp(clientX - grip.x, 0, host.clientWidth - box.offsetWidth),
        y: clamp(clientY - grip.y, 0, host.clientHeight - HEAD),
      };
      this.measure();
    };
    box.addEventListener('pointerdown', press, { signal });
    box.addEventListener('pointermove', move, { signal });
    box.addEventListener('lostpointercapture', () => (grip = null), { signal });
  }
}
