/** Finds faults of a screen: horizontal scrolling, and problems for people who use screen readers or a keyboard. */
import axe from 'axe-core';
import type { Page } from 'playwright-core';

/**
 * Runs in the page: returns a description of each container that scrolls horizontally although it shouldn't. Rows of
 * chips and wide tables may scroll, so they aren't checked.
 */
export function findSidewaysScrolling(): string[] {
  const holders = document.querySelectorAll(
    'html, body, #view, .sheet.show, .sheet.show .sheet-body, .drawer.show, .chart-overlay, .setup-body',
  );
  return [...holders].flatMap((holder) => {
    const { left, right } = holder.getBoundingClientRect();
    const over = Math.round(Math.max(holder.scrollWidth - holder.clientWidth, -left, right - innerWidth));
    if (over <= 1) return [];
    const outermost = [...holder.querySelectorAll('*')].find((one) => one.getBoundingClientRect().right > right + 1);
    return [`${over} px too wide: ${(outermost ?? holder).outerHTML.slice(0, 160)}`];
  });
}

/**
 * Runs in the page: returns one visible element of each kind in the topmost layer, by a text that describes the kind.
 * Elements are of one kind if their tags, roles, classes and attribute names are the same, and those of their parents.
 * Elements with and without text, and those whose content does and doesn't overflow, are of different kinds.
 */
function collectSamples(): Map<string, Element> {
  const layers = ['.sheet.show', '.drawer.show', '.chart-overlay', '.tour.show', '.setup.show .setup-win', 'html'];
  const top = layers.map((layer) => [...document.querySelectorAll(layer)].at(-1)).find(Boolean);
  const { theme } = document.documentElement.dataset;
  const found = new Map<string, Element>();
  for (const one of top ? [top, ...top.querySelectorAll(':not(svg *)')] : []) {
    if (!one.checkVisibility()) continue;
    const marks = [one.parentElement ?? one, one].map((part) => [
      part.tagName,
      part.classList,
      part.role,
      part.getAttributeNames(),
    ]);
    const scrolls = one.scrollHeight > one.clientHeight || one.scrollWidth > one.clientWidth;
    const shape = [theme, marks, scrolls, !one.textContent?.trim()].join();
    if (!found.has(shape)) found.set(shape, one);
  }
  return found;
}

/**
 * Runs in the page: returns the serious faults that axe-core finds in the elements of these kinds and in their
 * ancestors. `all` is the result of `collectSamples`.
 */
async function findAccessibilityFaults(all: Map<string, Element>, shapes: string[]): Promise<string[]> {
  const [include] = all.values();
  if (!include?.isConnected) throw new Error('The place has gone');
  const wanted = new Set<Element>([include]);
  for (const shape of shapes) {
    for (let one = all.get(shape) ?? null; one && !wanted.has(one); one = one.parentElement) wanted.add(one);
  }
  const exclude = [...wanted].flatMap((one) => [...one.children]).filter((one) => !wanted.has(one));
  const { axe: auditor } = globalThis as unknown as { axe: typeof axe };
  const { violations } = await auditor.run(
    { include, exclude },
    { resultTypes: ['violations'], preload: false, selectors: false },
  );
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html.slice(0, 200)}\n${node.failureSummary}`));
}

export async function loadAxe(page: Page): Promise<void> {
  await page.evaluate(axe.source);
  // axe-core can't judge text over a gradient, so gradients are removed.
  await page.addStyleTag({
    content:
      '* { --pane-img: none !important; --fill-k: none !important } .bg-fx { background-image: none !important }',
  });
}

/** Runs in the page: returns whether all loading placeholders and spinners have disappeared. */
export function isLoaded(): boolean {
  return ![...document.querySelectorAll('.skeleton, .spinner')].some((one) => one.checkVisibility());
}

/**
 * Returns the containers that scroll horizontally. They are measured right before the page is painted, when a
 * `ResizeObserver` is called, because the app shrinks a changed figure that is too wide only then.
 */
function checkBeforePaint(page: Page): Promise<string[]> {
  return page.evaluate(`new Promise((tell) => {
    const painting = new ResizeObserver(() => (painting.disconnect(), tell((${String(findSidewaysScrolling)})())));
    painting.observe(document.body);
  })`);
}

/** The kinds of elements that are already checked. axe-core is slow, so each kind is checked only once. */
const judged = new Set<string>();

export async function findScreenFaults(page: Page): Promise<string[]> {
  await page.waitForFunction(isLoaded);
  const wide = await checkBeforePaint(page);
  const all = await page.evaluateHandle(collectSamples);
  const fresh = (await all.evaluate((found) => [...found.keys()])).filter((shape) => !judged.has(shape));
  for (const shape of fresh) judged.add(shape);
  return fresh.length > 0 ? [...wide, ...(await all.evaluate(findAccessibilityFaults, fresh))] : wide;
}
