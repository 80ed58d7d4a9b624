/**
 * Clicks the controls of every page and checks that each does something. On the overview, each control must do the same
 * in every theme.
 */
// oxlint-disable unicorn/consistent-function-scoping -- what runs in the page brings all that it needs
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { SHORT_TIMEOUT_MS } from '../timeouts';
import { ANIMATED_THEMES } from '../themes/animated-themes';
import { loadSampleDiary } from './sample-diary';

declare const QZ: Required<Namespace>;

interface Pressed {
  /** The label or text of the control, with a number that distinguishes controls with the same text. */
  name: string;
  /** What happened after the click, "nothing", or what covered the control. */
  answer: string;
}

interface Asked {
  view: string;
  /** What each control did in the themes that were checked before, by the control's name. */
  known: Record<string, string>;
  /** How many milliseconds to wait before concluding that something won't happen. */
  moment: number;
}

/**
 * Runs in the page: clicks the controls of a screen one by one and returns what each did. After a click that led to
 * another screen, the first one is opened again. If `known` says that a control opens something, the function waits
 * longer for this.
 */
async function pressAll({ view, known, moment }: Asked): Promise<Pressed[]> {
  // The selector leaves out long texts and tables that can have the focus only so that they can be scrolled with the
  // keyboard.
  const CONTROLS =
    'button, a[href], [role="button"], :is(tr, [role])[tabindex="0"], tr[data-asset], .row[data-op], .kpi[data-category]';
  /** How many milliseconds to wait at most until the app has loaded missing prices or given up. */
  const WAITED_FOR = 60_000;
  const until = async (done: () => boolean, ms: number): Promise<void> => {
    for (const end = performance.now() + ms; !done() && performance.now() < end;)
      await new Promise((then) => setTimeout(then, 10));
  };
  const controls = (): HTMLElement[] =>
    [...document.querySelectorAll<HTMLElement>(`#view :is(${CONTROLS})`)].filter(
      (one) =>
        one.checkVisibility({ visibilityProperty: true }) &&
        // A control that is already selected or disabled does nothing.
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
  /** Returns the titles of all open sheets, menus and other layers, including those that are still fading in. */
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
  // Market pages have to load their data first.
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
    // Waits until "—" is replaced by a figure or known to stay.
    await until(() => !QZ.app.catchingUp, WAITED_FOR);
    let control = find();
    // An earlier click may have changed a setting that hides this control.
    if (!control) continue;
    let hit: Element | null = null;
    // Waits until nothing covers the control, since rows move while prices arrive and closed layers fade out.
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

/** Attributes of the root element that other elements may have, too, to look as in another theme. */
const LOOK = ['data-skin', 'data-theme'];

async function home(width: number): Promise<Page> {
  const page = await openInBrowser({ width, skin: 'spb', reducedMotion: true });
  await loadSampleDiary(page);
  // Prevents price updates from changing the page during a click.
  await page.evaluate(() => Object.assign(QZ.engine.get()?.settings ?? {}, { pollSec: 3600 }));
  return page;
}

test('every control on every page does something when clicked', async () => {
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

test.each([390, 1440])('at %i px the overview’s controls do the same in every theme', async (width) => {
  const page = await home(width);
  const known: Record<string, string> = {};
  for (const { skin } of ANIMATED_THEMES) {
    // Clicks in the previous theme have changed the diary's settings.
    await loadSampleDiary(page);
    await page.evaluate((id) => {
      if (QZ.cond.seasonal(id)) QZ.cond.season = () => id;
      QZ.app.setSkin(id);
    }, skin);
    const found = await page.evaluate(pressAll, { view: 'overview', known, moment: SHORT_TIMEOUT_MS });
    // "a change" means that no sheet was noticed. The sheet may only have opened too late, so the result of a later
    // theme replaces this one.
    for (const { name, answer } of found) if ((known[name] ?? 'a change') === 'a change') known[name] = answer;
    expect([skin, found]).toEqual([skin, found.map(({ name }) => ({ name, answer: known[name] }))]);
    expect(found.length).toBeGreaterThan(20);
    // Except for those in `LOOK`, no element of the page may have a data attribute that the root element has, because
    // a theme's styles for this attribute would apply to that element, too.
    const alike = await page.evaluate(() =>
      document.documentElement
        .getAttributeNames()
        .filter((name) => document.querySelector(`body [${name}]:not(style)`)),
    );
    expect([skin, alike.filter((name) => name.startsWith('data-') && !LOOK.includes(name))]).toEqual([skin, []]);
  }
});
