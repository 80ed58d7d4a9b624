/** What may be wrong with a place that stands: it scrolls sideways, or shuts somebody out. */
import axe from 'axe-core';
import type { Page } from 'playwright-core';

/** Runs in the page. A row of chips or a wide table may scroll within itself; what holds them may not. */
export function sideways(): string[] {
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

/** Runs in the page: the first element of every shape in the uppermost layer. A shape leaves out texts and figures. */
function samples(): Map<string, Element> {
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

/** Runs in the page: judges the samples of these shapes, and what they lie in. */
async function barriers(all: Map<string, Element>, shapes: string[]): Promise<string[]> {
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

export async function bringAxe(page: Page): Promise<void> {
  await page.evaluate(axe.source);
  // It gives no verdict on text over a gradient: the painted ground and the faint lights on panes and buttons go.
  await page.addStyleTag({
    content:
      '* { --pane-img: none !important; --fill-k: none !important } .bg-fx { background-image: none !important }',
  });
}

/** Runs in the page. */
export function arrived(): boolean {
  return ![...document.querySelectorAll('.skeleton, .spinner')].some((one) => one.checkVisibility());
}

/**
 * What one would see: a figure that has changed shrinks to its place in the next frame, before anything is painted.
 * An observer of sizes is told after all that, and still before the painting.
 */
function seenSideways(page: Page): Promise<string[]> {
  return page.evaluate(`new Promise((tell) => {
    const painting = new ResizeObserver(() => (painting.disconnect(), tell((${String(sideways)})())));
    painting.observe(document.body);
  })`);
}

/** axe-core takes longer than all else, so it sees each shape once, in the round that meets it first. */
const judged = new Set<string>();

export async function faultsOf(page: Page): Promise<string[]> {
  await page.waitForFunction(arrived);
  const wide = await seenSideways(page);
  const all = await page.evaluateHandle(samples);
  const fresh = (await all.evaluate((found) => [...found.keys()])).filter((shape) => !judged.has(shape));
  for (const shape of fresh) judged.add(shape);
  return fresh.length > 0 ? [...wide, ...(await all.evaluate(barriers, fresh))] : wide;
}
