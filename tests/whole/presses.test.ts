/** Every visible control of every page is pressed once. One that answers in one skin answers in all. */
// oxlint-disable unicorn/consistent-function-scoping -- what runs in the page brings all that it needs
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../browser';
import { SHORT_TIMEOUT_MS } from '../patience';
import { LIVING } from '../themes/skins';
import { loadSampleDiary } from './lived-in';

declare const QZ: Required<Namespace>;

interface Pressed {
  /** What a person reads on the control, and its place among those that read alike. */
  name: string;
  /** What came of it; "nothing", or what lay over the control. */
  answer: string;
}

interface Asked {
  view: string;
  /** What has come of the controls before, by name. */
  known: Record<string, string>;
  /** So many milliseconds for what may never come. */
  moment: number;
}

/**
 * Runs in the page: presses the controls of that screen one by one, each on a fresh screen. A slow machine takes its time
 * to show a sheet that is known to come.
 */
async function pressAll({ view, known, moment }: Asked): Promise<Pressed[]> {
  // Long texts and tables are stops, too, but only so that keys can scroll them.
  const CONTROLS =
    'button, a[href], [role="button"], :is(tr, [role])[tabindex="0"], tr[data-asset], .row[data-op], .kpi[data-category]';
  /** The app gives up by then what doesn't come. */
  const WAITED_FOR = 60_000;
  const until = async (done: () => boolean, ms: number): Promise<void> => {
    for (const end = performance.now() + ms; !done() && performance.now() < end;)
      await new Promise((then) => setTimeout(then, 10));
  };
  const controls = (): HTMLElement[] =>
    [...document.querySelectorAll<HTMLElement>(`#view :is(${CONTROLS})`)].filter(
      (one) =>
        one.checkVisibility({ visibilityProperty: true }) &&
        // What is chosen already, or can't be chosen now, has nothing to answer.
        !one.matches(':disabled, .active, [aria-pressed="true"], [aria-current], [aria-selected="true"]'),
    );
  const textOf = (one: HTMLElement): string =>
    (one.ariaLabel ?? one.title ?? '').trim() ||
    one.innerText.replace(/[\d\s.,:%$₽+−-]+/g, ' ').trim() ||
    one.className;
  const namesOf = (all: HTMLElement[]): string[] => {
    const seen = new Map<string, number>();
    return all.map((one) => {
      const text = textOf(one).slice(0, 60);
      seen.set(text, (seen.get(text) ?? 0) + 1);
      return `${text} ${seen.get(text)}`;
    });
  };
  const closeAll = (): void => {
    for (let layers = 0; layers < 6 && QZ.ui.closeTopSheet(); layers++);
    QZ.ui.closePop();
    QZ.app.overlay?.close();
    QZ.app.drawer.close();
    QZ.tour.close();
    QZ.term.home();
  };
  /** Layers count once they are there, not once they have faded in. */
  const layers = (): string =>
    [
      ...document.querySelectorAll<HTMLElement>(
        '.sheet.show, .drawer.show, .chart-overlay, .tour.show, .ui-menu, .toast',
      ),
    ]
      .map((one) => one.querySelector('h2, .title')?.textContent ?? one.className)
      .join(' + ');

  const found: Pressed[] = [];
  QZ.app.go(view);
  // A page of the market first asks for its figures.
  await until(() => controls().length > 0, moment);
  const names = namesOf(controls());
  for (const name of names) {
    closeAll();
    document.querySelectorAll('.toast').forEach((one) => one.remove());
    if (QZ.app.view !== view) {
      QZ.app.go(view);
      await until(() => controls().length > 0, moment);
    }
    const find = (): HTMLElement | undefined => {
      const all = controls();
      return all[namesOf(all).indexOf(name)];
    };
    // "—" stays "—" in whatever way the figure is written that is still on its way.
    await until(() => !QZ.app.catchingUp, WAITED_FOR);
    let control = find();
    // A press before it may have changed a switch that this one hung on.
    if (!control) continue;
    let hit: Element | null = null;
    // Rows come, go and are written anew while prices arrive, and what was closed before fades out for a moment.
    const isFree = (): boolean => {
      control = find() ?? control;
      control?.scrollIntoView({ block: 'center', inline: 'center' });
      const { left = 0, top = 0, width = 0, height = 0 } = control?.getBoundingClientRect() ?? {};
      hit = document.elementFromPoint(left + width / 2, top + height / 2);
      return Boolean(hit && control?.contains(hit));
    };
    await until(isFree, moment);
    if (!hit || !isFree()) {
      found.push({ name, answer: `covered by ${(hit as Element | null)?.outerHTML.slice(0, 80)}` });
      continue;
    }
    let changed = control instanceof HTMLAnchorElement;
    const watcher = new MutationObserver(() => (changed = true));
    watcher.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });
    (hit as Element).dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, composed: true }));
    await until(() => changed, moment);
    await until(
      () => layers() !== '' || QZ.app.view !== view,
      (known[name] ?? 'a change') === 'a change' ? 100 : 10 * moment,
    );
    watcher.disconnect();
    const answer = QZ.app.view !== view ? `page ${QZ.app.view}` : layers() || (changed ? 'a change' : 'nothing');
    found.push({ name, answer });
  }
  closeAll();
  return found;
}

/** The app's own, which any piece may wear to look as in another skin. */
const LOOK = ['data-skin', 'data-theme'];

async function home(width: number): Promise<Page> {
  const page = await openInBrowser({ width, skin: 'spb', reducedMotion: true });
  await loadSampleDiary(page);
  // No tick changes the page while a press is being judged.
  await page.evaluate(() => Object.assign(QZ.engine.get()?.settings ?? {}, { pollSec: 3600 }));
  return page;
}

test('every press on every page answers', async () => {
  const page = await home(1440);
  const out: string[] = [];
  for (const view of await page.evaluate(() => Object.keys(QZ.views))) {
    const found = await page.evaluate(pressAll, { view, known: {}, moment: SHORT_TIMEOUT_MS });
    out.push(
      ...found
        .filter((one) => /^(nothing|covered)/.test(one.answer))
        .map((one) => `${view}: ${one.name}: ${one.answer}`),
    );
  }
  expect(out).toEqual([]);
});

test.each([390, 1440])('at %i px the overview answers alike in every skin', async (width) => {
  const page = await home(width);
  const known: Record<string, string> = {};
  for (const { skin } of LIVING) {
    // What was pressed in the skin before has changed the diary's settings.
    await loadSampleDiary(page);
    await page.evaluate((id) => {
      if (QZ.cond.seasonal(id)) QZ.cond.season = () => id;
      QZ.app.setSkin(id);
    }, skin);
    const found = await page.evaluate(pressAll, { view: 'overview', known, moment: SHORT_TIMEOUT_MS });
    // What seemed a mere change on the first press may have been a sheet that came late.
    for (const { name, answer } of found) if ((known[name] ?? 'a change') === 'a change') known[name] = answer;
    expect([skin, found]).toEqual([skin, found.map(({ name }) => ({ name, answer: known[name] }))]);
    expect(found.length).toBeGreaterThan(20);
    // A mark of the theme on the page's root is named like nothing that stands on a page.
    const alike = await page.evaluate(() =>
      document.documentElement
        .getAttributeNames()
        .filter((name) => document.querySelector(`body [${name}]:not(style)`)),
    );
    expect([skin, alike.filter((name) => name.startsWith('data-') && !LOOK.includes(name))]).toEqual([skin, []]);
  }
});
