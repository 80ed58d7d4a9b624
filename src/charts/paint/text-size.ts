import { SANS_FONT_STACK } from '../../foundation/text/fonts';

let wide: MediaQueryList | null | undefined;

/** The size of a chart's texts in px; it follows the window. */
export function fontPx(): number {
  wide ??= typeof matchMedia === 'function' ? matchMedia('(min-width: 980px)') : null;
  return wide?.matches ? 12 : 10.5;
}

/** Scales are written in 500, tags in 600. */
export function getChartFont(weight: number, size = fontPx()): string {
  return `${weight} ${size}px ${SANS_FONT_STACK}`;
}
