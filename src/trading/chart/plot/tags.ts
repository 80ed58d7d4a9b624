/** The price labels at the right of the plot. Each line's label is created once and moved at each frame. */
import type { ChartLayout } from '../../../charts/model/types';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { type ChartRectangle, getTagBox, findFreeTagPosition, getMaxTagWidth } from './tag-placement';
import { isInPlot, translateElement } from './coordinates';
import type { TradeLine } from './trade-lines';
import { renew } from '../../../foundation/ui/reconcile-html';
import { el } from '../../../foundation/ui/elements';

/**
 * In pixels. A plot narrower than this gives the layer the class `tight`.
 */
const NARROW_PLOT_WIDTH = 620;
/** Half of a label's height. */
const HALF_HEIGHT = 12;

interface Tag {
  element: HTMLElement;
  line: TradeLine;
  /** Measured only if another label is at the same height, and again after the label's content has changed. */
  width: number | null;
}

function renderCloseButton(label: string): Markup {
  return html`<button type="button" class="ct-x" title="${label}" aria-label="${label}">${icon('close')}</button>`;
}

/**
 * The gestures rely on this markup: they find the cross by `ct-x` and the bracket buttons by
 * `data-role`. A `liq` label has neither, and a `pos` label has no grip.
 */
function renderTagContent({ kind, text, val, cls }: TradeLine): Markup {
  const texts = html`<b>${text}</b><span class="ct-val ${cls}">${val}</span>`;
  if (kind === 'liq') return texts;
  if (kind !== 'pos') return html`${icon('grip')}${texts}${renderCloseButton(T('Отменить'))}`;
  const tp = html`<button type="button" data-role="tp" title="${T('Тейк-профит: потяните или нажмите')}">TP</button>`;
  const sl = html`<button type="button" data-role="sl" title="${T('Стоп-лосс: потяните или нажмите')}">SL</button>`;
  return html`${texts}${tp}${sl}${renderCloseButton(T('Закрыть позицию'))}`;
}

/**
 * Reading `offsetWidth` can force a layout of the page, so the result is kept until something sets
 * `width` back to null.
 */
function getTagWidth(label: Tag): number {
  return (label.width ??= label.element.offsetWidth);
}

export class TradeTags {
  /**
   * By line id. Lines are matched by id between calls of `show`, so a label keeps its element even
   * if its line is a new object.
   */
  private readonly tags = new Map<string, Tag>();
  private maxTagWidth = 0;

  constructor(private readonly layer: HTMLElement) {}

  /** Returns the line whose label contains an element. */
  findLineByElement(inside: Element): TradeLine | undefined {
    return [...this.tags.values()].find(({ element }) => element.contains(inside))?.line;
  }

  /**
   * The class with the line's kind is set only when the element is created, so a line has to keep
   * its kind as long as it keeps its id.
   */
  private update(line: TradeLine): Tag {
    const oldLabel = this.tags.get(line.id);
    const element =
      oldLabel?.element ?? this.layer.appendChild(el(html`<div class="ct-tag num ct-${line.kind}"></div>`));
    if (oldLabel?.line.color !== line.color) element.style.setProperty('--c', line.color);
    element.classList.toggle('linked', line.linked === true);
    // The old width is carried over only if `renew` reports no change of the content.
    const label = { element, line, width: renew(element, renderTagContent(line)) ? null : (oldLabel?.width ?? null) };
    this.tags.set(line.id, label);
    return label;
  }

  /** Updates all labels. `coveredAreas` are rectangles that other elements cover. */
  show(lines: readonly TradeLine[], layout: ChartLayout, coveredAreas: readonly ChartRectangle[]): void {
    const { padL, padT, plotW, plotH } = layout;
    const plot = { left: padL, right: padL + plotW - 8, top: padT, bottom: padT + plotH };
    const isNarrow = plotW < NARROW_PLOT_WIDTH;
    const maxWidth = getMaxTagWidth(plot, coveredAreas);
    // Either change can alter the width of every label, even where the text stays the same.
    const isResized = this.layer.classList.contains('tight') !== isNarrow || this.maxTagWidth !== maxWidth;
    if (isResized) {
      this.maxTagWidth = maxWidth;
      this.layer.classList.toggle('tight', isNarrow);
      this.layer.style.setProperty('--room', `${maxWidth}px`);
    }
    for (const [id, label] of this.tags) {
      // Has to happen before `update`, which would otherwise carry the outdated width over.
      if (isResized) label.width = null;
      if (lines.some((line) => line.id === id)) continue;
      label.element.remove();
      this.tags.delete(id);
    }
    const all = lines.map((line) => ({ tag: this.update(line), y: layout.Y(line.price) }));
    // A label stays visible up to 2 pixels beyond the plot: with `padT` 10 and `plotH` 400, from 8
    // to 412. Hidden labels are left out of the placement, so they take no room from the others.
    for (const { tag: label, y } of all) label.element.toggleAttribute('hidden', !isInPlot(layout, y, 2));

    this.place(
      all.filter(({ tag: label }) => !label.element.hidden),
      plot,
      coveredAreas,
    );
  }

  private place(
    visibleLabels: readonly { tag: Tag; y: number }[],
    plot: ChartRectangle,
    coveredAreas: readonly ChartRectangle[],
  ): void {
    // A copy, because each placed label is added as an obstacle for those after it.
    const occupiedBoxes = [...coveredAreas];
    // From top to bottom, so the upper of two close labels gets the right edge. With lines at 100
    // and 110, a right edge of 792 and a first label 90 wide, the first covers 702 to 792. The
    // second then ends at 696, 6 pixels further left, if it fits there.
    for (const { tag: label, y } of visibleLabels.toSorted((a, b) => a.y - b.y)) {
      // Passed as a function, so that a label with nothing else at its height is never measured.
      const width = (): number => getTagWidth(label);
      const position = findFreeTagPosition(y, width, plot, occupiedBoxes);
      occupiedBoxes.push(getTagBox(position, width));
      // `position.y` is the middle of the label, while the element is moved by its top edge.
      translateElement(label.element, position.x, position.y - HALF_HEIGHT);
    }
  }
}
