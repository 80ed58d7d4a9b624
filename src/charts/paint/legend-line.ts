import { type Markup, setInnerHtml } from '../../foundation/text/markup';
import { maskDigits } from '../model/layout';

const MEASURE_EVERY = 1000;

/**
 * Writes the legend line and tells how much room it takes. Measuring costs a layout of the page, so running
 * figures cause none, and the room never shrinks: a plot that jumps under the pointer can't be read.
 */
export class LegendLine {
  private written = '';
  private due = true;
  private width = 0;
  private measuredAt = 0;
  private tallest = 0;
  /** Of the longest markup that was measured. */
  private longest = 0;

  constructor(private readonly el: HTMLElement) {}

  reset(): void {
    this.tallest = this.longest = 0;
    this.due = true;
  }

  write(markup: Markup, width: number): number {
    const text = markup.toString();
    if (text !== this.written) {
      this.due ||= maskDigits(text) !== maskDigits(this.written);
      this.written = text;
      setInnerHtml(this.el, markup);
    }
    if (width !== this.width) this.reset();
    this.width = width;
    // A line longer than any before may wrap, and no later frame is sure to come.
    const urgent = this.tallest === 0 || text.length > this.longest;
    if (this.due && (urgent || performance.now() - this.measuredAt > MEASURE_EVERY)) {
      this.due = false;
      this.longest = Math.max(this.longest, text.length);
      this.measuredAt = performance.now();
      this.tallest = Math.max(this.tallest, this.el.offsetHeight);
    }
    return Math.max(10, this.tallest + 6);
  }
}
