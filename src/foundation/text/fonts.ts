/**
 * Font names for canvases, and the loading of fonts. A canvas doesn't wait for a font, so the font must be loaded
 * before the canvas is painted.
 */

/**
 * The fonts of ordinary text. Must equal `--face-words` in `faces.css`. Charts need the value too often to read it from
 * there.
 */
export const SANS_FONT_STACK = `Inter, "JV Letters", system-ui, sans-serif, "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", "Noto Sans SC Variable"`;

/**
 * Returns a font with its fallbacks. If the font lacks some letters of the current language, returns another font
 * instead, so that no word mixes two fonts.
 */
export function getFontStack(name: 'prata' | 'gazette' | 'narrow' | 'spray'): string {
  return getComputedStyle(document.documentElement).getPropertyValue(`--face-${name}`).trim() || SANS_FONT_STACK;
}

/**
 * Lays out the texts' letters invisibly, so that the browser downloads the parts of the fonts that it needs. Returns
 * whether it had to download any.
 */
export async function loadFontsFor(texts: readonly string[]): Promise<boolean> {
  if (!('fonts' in document)) return false;
  const sample = document.createElement('div');
  sample.style.cssText = `position: fixed; visibility: hidden; overflow: hidden; width: 1px; height: 1px; font-family: ${SANS_FONT_STACK}`;
  sample.textContent = [...new Set(texts.join('').match(/\p{L}/gu))].join(' ');
  document.documentElement.append(sample);
  sample.getBoundingClientRect();
  const fetched = document.fonts.status === 'loading';
  await document.fonts.ready;
  sample.remove();
  return fetched;
}

/**
 * Loads a Chinese font for systems without one. It is loaded only when Chinese text is shown, because its style sheet
 * alone has 100 KB.
 */
export async function loadChineseFont(): Promise<void> {
  try {
    await import('@fontsource-variable/noto-sans-sc/index.css');
  } catch (error) {
    console.warn('Chinese face', error);
  }
}
