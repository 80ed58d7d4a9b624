/** The account's fills on their candles: a purchase under its price, a sale over it. */
import { indexOfMoment } from '../../../charts/model/points';
import type { Layout } from '../../../charts/model/types';
import { clamp } from '../../../foundation/helpers';
import { html } from '../../../foundation/text/markup';
import { DAY } from '../../../foundation/time/durations';
import { ui } from '../../../foundation/ui';
import type { Fill } from '../../account/types';
import type { Trader } from '../trader';
import { candleTrades, fillTitle, LETTERS } from './fill-texts';
import { inPlot, moveTo } from './scale';

const MARKED = 200;
const EDGE = 6;

export class FillMarks {
  private marks = new Map<Fill, HTMLElement>();
  private pop: { el: HTMLElement; life: AbortController } | null = null;

  constructor(
    private readonly trader: Trader,
    private readonly layer: HTMLElement,
  ) {}

  get popOpen(): boolean {
    return this.pop !== null;
  }

  /** Newest first. */
  private fills(): Fill[] {
    const { account, key } = this.trader;
    return account.d.fills.filter((fill) => fill.key === key);
  }

  private add(fill: Fill): HTMLElement {
    const title = fillTitle(fill, this.trader.fmt);
    const mark = ui.el(
      html`<button type="button" class="ct-mark ${fill.side} ${fill.liq && 'liq'}" tabindex="-1" title="${title}">${LETTERS[fill.side]}</button>`,
    );
    mark.addEventListener('click', (event) => {
      event.stopPropagation();
      this.openPop(fill, mark);
    });
    return this.layer.appendChild(mark);
  }

  /** Null takes them all away. */
  show(layout: Layout | null): void {
    const listed = new Map<Fill, HTMLElement>();
    const bars = this.trader.widget.chart.points();
    for (const fill of layout ? this.fills().slice(0, MARKED) : []) {
      const bar = indexOfMoment(bars, fill.at);
      if (!layout || bar < 0) continue;
      const mark = this.marks.get(fill) ?? this.add(fill);
      const [x, y] = [layout.X(bar), layout.Y(fill.price)];
      const inside = inPlot(layout, y, 2) && x >= layout.padL - 2 && x <= layout.padL + layout.plotW + 2;
      if (mark.hidden === inside) mark.hidden = !inside;
      if (inside) moveTo(mark, x - 7, fill.side === 'buy' ? y + 3 : y - 31);
      listed.set(fill, mark);
    }
    for (const [fill, mark] of this.marks) if (!listed.has(fill)) mark.remove();
    this.marks = listed;
  }

  private openPop(pressed: Fill, mark: HTMLElement): void {
    this.closePop();
    const { chart } = this.trader.widget;
    const bars = chart.points();
    const bar = indexOfMoment(bars, pressed.at);
    const start = bars[bar]?.t;
    const fills = this.fills().filter(({ at }) => indexOfMoment(bars, at) === bar);
    if (start === undefined || fills.length === 0) return;
    const el = ui.el(candleTrades(fills.toReversed(), start, chart.data?.tfMs ?? DAY, this.trader.fmt));
    chart.el.append(el);

    const [box, from] = [chart.el.getBoundingClientRect(), mark.getBoundingClientRect()];
    const top = from.top - box.top;
    const fitsBelow = top - EDGE + el.offsetHeight <= box.height - EDGE;
    el.style.left = `${clamp(from.left - box.left + 18, EDGE, box.width - el.offsetWidth - EDGE)}px`;
    el.style.top = `${Math.max(EDGE, fitsBelow ? top - EDGE : top - el.offsetHeight + EDGE)}px`;

    this.pop = { el, life: new AbortController() };
    const outside = ({ target }: Event): void => {
      if (!(target instanceof Element && target.closest('.ct-trades, .ct-mark'))) this.closePop();
    };
    document.addEventListener('pointerdown', outside, { capture: true, signal: this.pop.life.signal });
    ui.$('button', el)?.addEventListener('click', () => this.closePop());
  }

  closePop(): void {
    this.pop?.life.abort();
    this.pop?.el.remove();
    this.pop = null;
  }
}
