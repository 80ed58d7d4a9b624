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
/** Of a tag's height. */
const HALF = 12;
/** Less is room for no tag. */
const LEAST_ROOM = 150;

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

/** In the chart. */
export interface Box {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

function widthOf(tag: Tag): number {
  return (tag.width ??= tag.element.offsetWidth);
}

/** Between which places tags can be seen at a height: beside the window, on the scale's side of it if there is room. */
function roomAt(y: number, { padL, plotW }: Layout, covered: Box | null): { from: number; to: number } {
  const to = padL + plotW - 8;
  if (!covered || y + HALF < covered.top || y - HALF > covered.bottom) return { from: padL, to };
  const beside = covered.right + GAP;
  return to - beside >= LEAST_ROOM ? { from: beside, to } : { from: padL, to: Math.min(to, covered.left - GAP) };
}

/** Tags that stand side by side; `to` is where the last one ends. */
interface Row {
  y: number;
  from: number;
  to: number;
  last: Tag;
}

function nextIn(row: Row, tag: Tag, layout: Layout, covered: Box | null): Row {
  const to = row.to - widthOf(row.last) - GAP;
  if (to - widthOf(tag) >= row.from) return { ...row, to, last: tag };
  const y = row.y + NEAR;
  return { y, last: tag, ...roomAt(y, layout, covered) };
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

  /** `covered`: by the trading window. */
  show(lines: readonly TradeLine[], layout: Layout, covered: Box | null): void {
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

    this.place(
      all.filter(({ tag }) => !tag.element.hidden),
      layout,
      covered,
    );
  }

  /** Near ones stand in a row, from the scale as far as there is room, and the rest in another row under it. */
  private place(shown: readonly { tag: Tag; y: number }[], layout: Layout, covered: Box | null): void {
    let row: Row | null = null;
    for (const { tag, y } of shown.toSorted((a, b) => a.y - b.y)) {
      row =
        row && y - row.y < NEAR ? nextIn(row, tag, layout, covered) : { y, last: tag, ...roomAt(y, layout, covered) };
      moveTo(tag.element, row.to, Math.max(row.y, y) - HALF);
    }
  }
}
