/** The price tags beside the scale: made once for each line, and moved with every frame. */
import type { Layout } from '../../../charts/model/types';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { inPlot, moveTo } from './scale';
import type { TradeLine } from './trade-lines';
import { renew } from '../../../foundation/ui/renew';
import { el } from '../../../foundation/ui/elements';

/** Tags that are nearer than this stand side by side. */
const NEAR = 25;
const GAP = 6;
const TIGHT = 620;

interface Tag {
  element: HTMLElement;
  line: TradeLine;
  /** Measured only when a neighbour needs it, and again after its content has changed. */
  width: number | null;
}

function cross(label: string): Markup {
  return html`<button type="button" class="ct-x" title="${label}" aria-label="${label}">${icon('close')}</button>`;
}

function content({ kind, text, val, cls }: TradeLine): Markup {
  const words = html`<b>${text}</b><span class="ct-val ${cls}">${val}</span>`;
  if (kind === 'liq') return words;
  if (kind !== 'pos') return html`${icon('grip')}${words}${cross(T('Отменить'))}`;
  const tp = html`<button type="button" data-role="tp" title="${T('Тейк-профит: потяните или нажмите')}">TP</button>`;
  const sl = html`<button type="button" data-role="sl" title="${T('Стоп-лосс: потяните или нажмите')}">SL</button>`;
  return html`${words}${tp}${sl}${cross(T('Закрыть позицию'))}`;
}

export class Tags {
  private readonly tags = new Map<string, Tag>();

  constructor(private readonly layer: HTMLElement) {}

  /** Of the tag that holds an element. */
  lineOf(inside: Element): TradeLine | undefined {
    return [...this.tags.values()].find(({ element }) => element.contains(inside))?.line;
  }

  private update(line: TradeLine): Tag {
    const known = this.tags.get(line.id);
    const element = known?.element ?? this.layer.appendChild(el(html`<div class="ct-tag num ct-${line.kind}"></div>`));
    if (known?.line.color !== line.color) element.style.setProperty('--c', line.color);
    element.classList.toggle('linked', line.linked === true);
    const tag = { element, line, width: renew(element, content(line)) ? null : (known?.width ?? null) };
    this.tags.set(line.id, tag);
    return tag;
  }

  show(lines: readonly TradeLine[], layout: Layout): void {
    const tight = layout.plotW < TIGHT;
    const resized = this.layer.classList.contains('tight') !== tight;
    if (resized) this.layer.classList.toggle('tight');
    for (const [id, tag] of this.tags) {
      if (resized) tag.width = null;
      if (lines.some((line) => line.id === id)) continue;
      tag.element.remove();
      this.tags.delete(id);
    }
    const all = lines.map((line) => ({ tag: this.update(line), y: layout.Y(line.price) }));
    for (const { tag, y } of all) tag.element.toggleAttribute('hidden', !inPlot(layout, y, 2));

    let above: { tag: Tag; y: number } | null = null;
    let shift = 0;
    for (const { tag, y } of all.filter((one) => !one.tag.element.hidden).toSorted((a, b) => a.y - b.y)) {
      shift = above && y - above.y < NEAR ? shift + (above.tag.width ??= above.tag.element.offsetWidth) + GAP : 0;
      if (shift > layout.plotW * 0.7) shift = 0;
      // In a narrow chart a tag rather covers a part of its neighbour than leaves the plot.
      const least = shift > 0 ? layout.padL + (tag.width ??= tag.element.offsetWidth) : 0;
      moveTo(tag.element, Math.max(least, layout.padL + layout.plotW - 8 - shift), y - 12);
      above = { tag, y };
    }
  }
}
