import { type Markup, setInnerHtml } from '../../foundation/text/markup';
import { replaceDigitsWithZeros } from '../model/prepare-frame';

const MEASURE_INTERVAL_MS = 1000;

/**
 * The legend over a chart's plot. Its height is measured rarely, because measuring makes the browser compute the page's
 * layout. The height shrinks only after `reset` or a change of the width, because otherwise the plot would move under
 * the pointer.
 */
export class ChartLegend {
  private written = '';
  private needsMeasuring = true;
  private width = 0;
  private measuredAt = 0;
  private greatestHeight = 0;
  /**
   * The length of the longest legend markup whose height was measured. If the markup becomes longer, its height is
   * measured at once, because it may need another line.
   */
  private longestMeasured = 0;

  constructor(private readonly el: HTMLElement) {}

  reset(): void {
    this.greatestHeight = this.longestMeasured = 0;
    this.needsMeasuring = true;
  }

  write(markup: Markup, width: number): number {
    const text = markup.toString();
    if (text !== this.written) {
      this.needsMeasuring ||= replaceDigitsWithZeros(text) !== replaceDigitsWithZeros(this.written);
      this.written = text;
      setInnerHtml(this.el, markup);
    }
    if (width !== this.width) this.reset();
    this.width = width;
    // A longer text than before may wrap to another line, so it is measured at once; there may be no later frame.
    const urgent = this.greatestHeight === 0 || text.length > this.longestMeasured;
    if (this.needsMeasuring && (urgent || performance.now() - this.measuredAt > MEASURE_INTERVAL_MS)) {
      this.needsMeasuring = false;
      this.longestMeasured = Math.max(this.longestMeasured, text.length);
      this.measuredAt = performance.now();
      this.greatestHeight = Math.max(this.greatestHeight, this.el.offsetHeight);
    }
    return Math.max(10, this.greatestHeight + 6);
  }
}
