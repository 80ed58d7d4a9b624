/**
 * The time that the workspace with tabs needs for a price update, with 16 tabs, 4 charts and 500 favourites whose
 * prices all change. Also the time for a key press in the search over 3,000 pairs. The charts' own work and painting
 * aren't included.
 */
import type { Page } from 'playwright-core';
import type { Namespace } from '../../src/foundation/qz';
import { reportTimes } from '../measure';
import { runInBuiltPage } from '../built-page';

declare const QZ: Required<Namespace>;

const RUNS = 15;
const STEPS = 20;
const FRAME_MS = 16;

function fillWorkspace(): void {
  const { app, engine, ex, term } = QZ;
  const coins = Array.from({ length: 3000 }, (_, i) => (i * 7919 + 1296).toString(36).toUpperCase());
  const quotes = coins.slice(0, 500).map((name) => ({ src: 'aggregate', sym: `${name}USDT`, name }));
  app.paused = true;
  ex.symbols = async () => coins.map((base) => ({ sym: `${base}USDT`, base, p: 1, stock: false }));
  QZ.tv.search = async () => [];
  Object.assign(engine.get()?.settings ?? {}, { watchlist: { groups: [{ items: quotes.map((q) => ({ q })) }] } });
  // The page pretends to run in the Windows program, because only there favourites are shown beside the charts.
  Object.defineProperty(QZ.native, 'desktop', { value: true });
  for (const q of quotes.slice(0, 16)) term.open({ q });
  document.querySelector<HTMLElement>('[data-wlay="4"]')?.click();
  Object.assign(QZ.vc.AssetChart?.prototype ?? {}, { live() {} });
}

/**
 * Runs in the page: repeats a price update or a key press in the search, and waits for the next frame after each one.
 */
async function repeatStep([what, steps]: readonly ['tick' | 'key', number]): Promise<void> {
  const favourites = QZ.watchlist.instruments();
  const field = document.querySelector<HTMLInputElement>('.pick-sheet input');
  for (let step = 0; step < steps; step++) {
    for (const [i, { sym }] of favourites.entries())
      QZ.app.quotes[`aggregate:${sym}`] = { p: 10 + i + Math.random(), open: (i % 2 ? 9 : 12) + i, ts: Date.now() };
    await new Promise((done) => {
      setTimeout(() => {
        if (what === 'tick') QZ.emit('quotes');
        else Object.assign(field ?? {}, { value: (10 + (step % 26)).toString(36) });
        field?.dispatchEvent(new Event('input'));
        requestAnimationFrame(() => setTimeout(done));
      });
    });
  }
}

/**
 * Returns the average time of a price update or key press in each run, in milliseconds: `scripts` is the script time,
 * and `drawn` also includes styles and layout.
 */
async function measureSteps(page: Page, what: 'tick' | 'key'): Promise<Record<'scripts' | 'drawn', number[]>> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async (): Promise<[scripts: number, drawn: number]> => {
    const { metrics } = await session.send('Performance.getMetrics');
    const ms = (part: string): number => 1000 * (metrics.find(({ name }) => name === part)?.value ?? NaN);
    return [ms('ScriptDuration'), ms('ScriptDuration') + ms('RecalcStyleDuration') + ms('LayoutDuration')];
  };
  const [scripts, drawn]: [number[], number[]] = [[], []];
  await page.evaluate(repeatStep, [what, 5 * STEPS] as const);
  for (let run = 0; run < RUNS; run++) {
    const before = await worked();
    await page.evaluate(repeatStep, [what, STEPS] as const);
    const after = await worked();
    scripts.push((after[0] - before[0]) / STEPS);
    drawn.push((after[1] - before[1]) / STEPS);
  }
  return { scripts, drawn };
}

await runInBuiltPage(async (open) => {
  const page = await open({}, { workspace: true });
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.evaluate(fillWorkspace);
  await page.waitForSelector('.wl-row >> nth=499', { state: 'attached' });
  const tick = await measureSteps(page, 'tick');
  reportTimes('tick of the workspace', tick.scripts);
  reportTimes('tick of the workspace, with styles and layout', tick.drawn, { limit: 4 });
  await page.keyboard.press('a');
  await page.waitForSelector('.pick-row >> nth=19');
  reportTimes('key in the search of 3,000 pairs, with styles and layout', (await measureSteps(page, 'key')).drawn, {
    limit: FRAME_MS,
  });
});
