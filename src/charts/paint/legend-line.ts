import { type Markup, setInnerHtml } from '../../foundation/text/markup';
import { maskDigits } from '../model/layout';

const MEASURE_EVERY = 1000;

/**
 * Writes the legend over the plot and returns its height. Measuring makes the browser compute the page's layout, so it
 * is done rarely, and not when only digits change. The height never shrinks, because the plot would move under the
 * pointer.
 */
export class LegendLine {
  private written = '';
  private due = true;
  private width = 0;
  private measuredAt = 0;
  private tallest = 0;
  /** The length of the longest markup that was measured. */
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
    // A longer text than before may wrap to another line, so it is measured at once; there may be no later frame.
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
