/**
 * The labels of the position, its orders and other trading prices at the right of the plot. Each label is created once
 * and then moved at each frame.
 */
import type { ChartLayout } from '../../../charts/model/types';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { type ChartRectangle, getLabelBox, findFreeLabelPosition, getMaxLabelWidth } from './label-placement';
import { isInPlot, translateElement } from './coordinates';
import type { TradeLine } from './trade-lines';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';
import { createElementFromMarkup } from '../../../foundation/ui/elements';

const NARROW_PLOT_WIDTH = 620;
/** Half of a price label's height in pixels. The stylesheet sets the same height. */
const HALF_HEIGHT = 12;

interface TradeLabel {
  element: HTMLElement;
  line: TradeLine;
  /** The label's width in pixels. Null until the width is needed, because measuring is slow. */
  width: number | null;
}

function renderCloseButton(label: string): Markup {
  return html`<button type="button" class="ct-x" title="${label}" aria-label="${label}">${icon('close')}</button>`;
}

function renderLabelContent({ kind, text, val, cls }: TradeLine): Markup {
  const texts = html`<b>${text}</b><span class="ct-val ${cls}">${val}</span>`;
  if (kind === 'liq') return texts;
  if (kind !== 'pos') return html`${icon('grip')}${texts}${renderCloseButton(T('Отменить'))}`;
  const tp = html`<button type="button" data-role="tp" title="${T('Тейк-профит: потяните или нажмите')}">TP</button>`;
  const sl = html`<button type="button" data-role="sl" title="${T('Стоп-лосс: потяните или нажмите')}">SL</button>`;
  return html`${texts}${tp}${sl}${renderCloseButton(T('Закрыть позицию'))}`;
}

function getLabelWidth(label: TradeLabel): number {
  return (label.width ??= label.element.offsetWidth);
}

export class TradeLabels {
  private readonly labels = new Map<string, TradeLabel>();
  private maxLabelWidth = 0;

  constructor(private readonly layer: HTMLElement) {}

  /**
   * Returns the line whose label contains an element, or undefined if the element isn't in a label. Each line marks a
   * price on the chart, for example that of an order.
   */
  findLineByElement(inside: Element): TradeLine | undefined {
    return [...this.labels.values()].find(({ element }) => element.contains(inside))?.line;
  }

  private update(line: TradeLine): TradeLabel {
    const oldLabel = this.labels.get(line.id);
    const element =
      oldLabel?.element ??
      this.layer.appendChild(createElementFromMarkup(html`<div class="ct-tag num ct-${line.kind}"></div>`));
    if (oldLabel?.line.color !== line.color) element.style.setProperty('--c', line.color);
    element.classList.toggle('linked', line.followsDrawnLine === true);
    const label = {
      element,
      line,
      width: reconcileHtml(element, renderLabelContent(line)) ? null : (oldLabel?.width ?? null),
    };
    this.labels.set(line.id, label);
    return label;
  }

  /**
   * Creates, moves and removes labels, so that each of `lines` has one. `coveredAreas` are the areas of the chart that
   * other elements cover; labels are placed beside them if possible.
   */
  show(lines: readonly TradeLine[], layout: ChartLayout, coveredAreas: readonly ChartRectangle[]): void {
    const { padL, padT, plotW, plotH } = layout;
    const plot = { left: padL, right: padL + plotW - 8, top: padT, bottom: padT + plotH };
    const isNarrow = plotW < NARROW_PLOT_WIDTH;
    const maxWidth = getMaxLabelWidth(plot, coveredAreas);
    const isResized = this.layer.classList.contains('tight') !== isNarrow || this.maxLabelWidth !== maxWidth;
    if (isResized) {
      this.maxLabelWidth = maxWidth;
      this.layer.classList.toggle('tight', isNarrow);
      this.layer.style.setProperty('--room', `${maxWidth}px`);
    }
    for (const [id, label] of this.labels) {
      if (isResized) label.width = null;
      if (lines.some((line) => line.id === id)) continue;
      label.element.remove();
      this.labels.delete(id);
    }
    const all = lines.map((line) => ({ label: this.update(line), y: layout.Y(line.price) }));
    for (const { label, y } of all) label.element.toggleAttribute('hidden', !isInPlot(layout, y, 2));

    this.place(
      all.filter(({ label }) => !label.element.hidden),
      plot,
      coveredAreas,
    );
  }

  private place(
    visibleLabels: readonly { label: TradeLabel; y: number }[],
    plot: ChartRectangle,
    coveredAreas: readonly ChartRectangle[],
  ): void {
    const occupiedBoxes = [...coveredAreas];
    for (const { label, y } of visibleLabels.toSorted((a, b) => a.y - b.y)) {
      const width = (): number => getLabelWidth(label);
      const position = findFreeLabelPosition(y, width, plot, occupiedBoxes);
      occupiedBoxes.push(getLabelBox(position, width));
      translateElement(label.element, position.x, position.y - HALF_HEIGHT);
    }
  }
}
