/** An element whose font size is reduced if its text is too wide for it. */
export interface FitTextItem {
  el: HTMLElement | null | undefined;
  /** The smallest font size in pixels. */
  min: number;
}

interface OverflowingText {
  el: HTMLElement;
  min: number;
  available: number;
  needed: number;
  size: number;
}

/**
 * The text and width of each element when it was last fitted. Elements that haven't changed since are skipped. Digits
 * are stored as zeros, because all digits have the same width.
 */
let fittedKeys = new WeakMap<Element, string>();

function getFittedKey(el: Element): string {
  return `${el.textContent.replace(/\d/g, '0')}|${el.clientWidth}`;
}

function isTooWide({ available, needed }: OverflowingText): boolean {
  return needed > available + 0.5;
}

/**
 * Measures how much wider a text is than its element. Returns null if the text fits or the element is hidden. A hidden
 * element is measured again when it is shown.
 */
function measureOverflow({ el, min }: FitTextItem): OverflowingText | null {
  if (!el || el.clientWidth === 0) return null;
  fittedKeys.set(el, getFittedKey(el));
  const tight = { el, min, available: el.clientWidth, needed: el.scrollWidth, size: 16 };
  if (!isTooWide(tight)) return null;
  tight.size = parseFloat(getComputedStyle(el).fontSize) || 16;
  return tight;
}

/** The font size at which the text should fit, rounded down to half a pixel. */
function getProportionalSize({ size, available, needed }: OverflowingText): number {
  return Math.floor(((size * (available - 0.5)) / needed) * 2) / 2;
}

function setFontSize(item: OverflowingText, size: number): void {
  item.size = Math.max(item.min, size);
  item.el.style.fontSize = `${item.size}px`;
}

/**
 * Reduces the font size of each text that is too wide for its element. All sizes are read before any is written, so
 * that a whole screen needs only a few layouts.
 */
export function fitTexts(items: readonly FitTextItem[]): void {
  const fresh = items.filter(({ el }) => el?.isConnected && fittedKeys.get(el) !== getFittedKey(el));
  for (const { el } of fresh) el?.style.removeProperty('font-size');
  let tight = fresh.map(measureOverflow).filter((item) => item !== null);
  for (const item of tight) setFontSize(item, getProportionalSize(item));

  // The width isn't exactly proportional to the font size, so the result is checked up to two times.
  for (let look = 0; look < 2 && tight.length > 0; look++) {
    tight = tight.filter((item) => item.size > item.min);
    for (const item of tight) item.needed = item.el.scrollWidth;
    tight = tight.filter(isTooWide);
    for (const item of tight) setFontSize(item, Math.min(item.size - 0.5, getProportionalSize(item)));
  }
}

export function fitText(el: HTMLElement | null | undefined, min = 11): void {
  fitTexts([{ el, min }]);
}

/**
 * An element with `data-either` contains a wide and a narrow control for the same choice. Shows the wide one where it
 * fits.
 */
function chooseWideOrNarrow(root: ParentNode): void {
  const rows = [...root.querySelectorAll<HTMLElement>('[data-either]')].filter(
    (row) => fittedKeys.get(row) !== getFittedKey(row),
  );
  for (const row of rows) row.classList.remove('narrow');
  const tight = rows.filter((row) => row.scrollWidth > row.clientWidth);
  for (const row of rows) fittedKeys.set(row, getFittedKey(row));
  for (const row of tight) row.classList.add('narrow');
}

/**
 * Reduces the font size of texts marked with `data-fit` that are too wide. The value of this attribute is the smallest
 * font size in pixels. In elements marked with `data-either`, shows the narrow control where the wide one doesn't fit.
 */
export function fitMarkedTexts(root: ParentNode = document): void {
  chooseWideOrNarrow(root);
  const marked = [...root.querySelectorAll<HTMLElement>('[data-fit]')];
  fitTexts(marked.map((el) => ({ el, min: Number(el.dataset['fit']) || 11 })));
}

/**
 * Fits all texts again, even those that haven't changed. This is needed after a font has loaded, because it changes the
 * width of texts.
 */
export function refitAllText(): void {
  fittedKeys = new WeakMap();
  fitMarkedTexts();
}
