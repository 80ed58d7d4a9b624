import { SANS_FONT_STACK } from '../../foundation/text/fonts';

let wideWindowQuery: MediaQueryList | null | undefined;

/** Returns the font size of a chart in pixels, which depends on the width of the window. */
export function getChartFontSize(): number {
  wideWindowQuery ??= typeof matchMedia === 'function' ? matchMedia('(min-width: 980px)') : null;
  return wideWindowQuery?.matches ? 12 : 10.5;
}

/** Returns the CSS font for a chart's texts. The scales use the weight 500 and labels 600. */
export function getChartFont(weight: number, size = getChartFontSize()): string {
  return `${weight} ${size}px ${SANS_FONT_STACK}`;
}
