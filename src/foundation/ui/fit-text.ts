/** A figure that is too wide for its place shrinks instead of being cut. */
export interface FitTextItem {
  el: HTMLElement | null | undefined;
  /** The smallest size allowed, in px. */
  min: number;
}

interface Tight {
  el: HTMLElement;
  min: number;
  available: number;
  needed: number;
  size: number;
}

/** Text and width at the last fitting: while they stand, there is nothing to do. All digits are equally wide. */
let fitted = new WeakMap<Element, string>();

function keyOf(el: Element): string {
  return `${el.textContent.replace(/\d/g, '0')}|${el.clientWidth}`;
}

function tooWide({ available, needed }: Tight): boolean {
  return needed > available + 0.5;
}

/** Null for a hidden element, which is measured again when it shows. */
function measure({ el, min }: FitTextItem): Tight | null {
  if (!el || el.clientWidth === 0) return null;
  fitted.set(el, keyOf(el));
  const tight = { el, min, available: el.clientWidth, needed: el.scrollWidth, size: 16 };
  if (!tooWide(tight)) return null;
  tight.size = parseFloat(getComputedStyle(el).fontSize) || 16;
  return tight;
}

/** The size in proportion, down to the half pixel. */
function proportional({ size, available, needed }: Tight): number {
  return Math.floor(((size * (available - 0.5)) / needed) * 2) / 2;
}

function write(item: Tight, size: number): void {
  item.size = Math.max(item.min, size);
  item.el.style.fontSize = `${item.size}px`;
}

/** Every read of sizes comes before any write, so a whole screen costs one or two layouts. */
export function fitList(items: readonly FitTextItem[]): void {
  const fresh = items.filter(({ el }) => el?.isConnected && fitted.get(el) !== keyOf(el));
  for (const { el } of fresh) el?.style.removeProperty('font-size');
  let tight = fresh.map(measure).filter((item) => item !== null);
  for (const item of tight) write(item, proportional(item));

  // Letters don't shrink quite in proportion: two looks back at most.
  for (let look = 0; look < 2 && tight.length > 0; look++) {
    tight = tight.filter((item) => item.size > item.min);
    for (const item of tight) item.needed = item.el.scrollWidth;
    tight = tight.filter(tooWide);
    for (const item of tight) write(item, Math.min(item.size - 0.5, proportional(item)));
  }
}

export function fit(el: HTMLElement | null | undefined, min = 11): void {
  fitList([{ el, min }]);
}

/** A row marked `data-either` holds a wide and a narrow form of one choice. The wide one shows wherever it fits. */
function chooseForms(root: ParentNode): void {
  const rows = [...root.querySelectorAll<HTMLElement>('[data-either]')].filter((row) => fitted.get(row) !== keyOf(row));
  for (const row of rows) row.classList.remove('narrow');
  const tight = rows.filter((row) => row.scrollWidth > row.clientWidth);
  for (const row of rows) fitted.set(row, keyOf(row));
  for (const row of tight) row.classList.add('narrow');
}

/** Fits everything marked with `data-fit`, whose value is the smallest size in px, and the rows with two forms. */
export function fitAll(root: ParentNode = document): void {
  chooseForms(root);
  const marked = [...root.querySelectorAll<HTMLElement>('[data-fit]')];
  fitList(marked.map((el) => ({ el, min: Number(el.dataset['fit']) || 11 })));
}

/** A face has arrived: the same texts have other widths now. */
export function refitAllText(): void {
  fitted = new WeakMap();
  fitAll();
}
