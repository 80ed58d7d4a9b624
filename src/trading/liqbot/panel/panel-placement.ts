/** Where the bot's box stands over its chart, whatever becomes of the room: the window, the layout, the replay's bar. */
import type { AssetChart } from '../../../charts/widgets/asset/asset-chart';
import { clamp } from '../../../foundation/helpers';
import type { Box } from '../../chart/plot/tag-placement';

/** With less, the log or the stop button would be out of sight. */
const LEAST = 240;
const HEAD = 44;
const GAP = 8;
/** Under the chart's legend, and clear of the trading window's usual place. */
const USUAL = { x: 4, y: 44 };

export interface PanelPosition {
  x: number;
  y: number;
  h: number;
}

/** Clear of the trading window where that leaves room enough, else over it. */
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
  /** Where the person has put it. */
  private own: { x: number; y: number } | null = null;

  /** `onMeasured`: the box may have another height now. */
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

  /** In the host of the chart. */
  private boxOf(element: Element): Box {
    const { left, top } = this.widget.host.getBoundingClientRect();
    const own = element.getBoundingClientRect();
    return { left: own.left - left, top: own.top - top, right: own.right - left, bottom: own.bottom - top };
  }

  /** The tags of the chart's orders stand beside the box, whose height is that of its content. */
  cover(): void {
    const { chart, ct } = this.widget;
    const { x, y } = chart.el.getBoundingClientRect();
    const { left, top, right, bottom } = this.box.getBoundingClientRect();
    ct?.cover({ left: left - x, top: top - y, right: right - x, bottom: bottom - y });
  }

  measure(): void {
    const { box, own, widget } = this;
    const chart = this.boxOf(widget.chart.el);
    // Off the page there is nothing to measure, and in a sheet the two stand side by side.
    if (chart.right <= chart.left || (!own && widget.host.closest('.sheet'))) return;
    const least = box.classList.contains('min') ? HEAD : LEAST;
    // The trading window steps aside first, unless the person has given it its place.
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

  /** The box follows a drag of its head, inside its host. */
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
