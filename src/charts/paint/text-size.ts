let wide: MediaQueryList | null | undefined;

/** The size of a chart's texts in px; it follows the window. */
export function fontPx(): number {
  wide ??= typeof matchMedia === 'function' ? matchMedia('(min-width: 980px)') : null;
  return wide?.matches ? 12 : 10.5;
}
