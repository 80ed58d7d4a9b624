/** The app's frame: start, pages, side menu, back button, swipes, themes and languages. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { type PageOptions, openInBrowser } from '../open-in-browser';
import { sendTouches } from '../touch';

declare const QZ: Required<Namespace>;

const TABS = ['overview', 'portfolio', 'assets', 'analytics', 'operations'] as const;

/** Opens the app with simple test pages, so that these tests don't depend on the real screens. */
async function frame(look: PageOptions = {}): Promise<Page> {
  const page = await openInBrowser(look);
  await page.evaluate(
    (ids) => {
      for (const id of ids) {
        QZ.views[id] = {
          render(host) {
            host.innerHTML = `<section class="card" style="min-height: 3000px">${id}<button id="on-page">${id}</button></section>`;
            host.addEventListener('click', () => {
              document.body.dataset['clicks'] = String(Number(document.body.dataset['clicks'] ?? 0) + 1);
            });
          },
          update() {},
          destroy() {},
        };
      }
      QZ.app.renderShell();
      QZ.app.go('overview');
    },
    [...TABS, 'opsall', 'settings', 'set-look', 'themes', 'markets', 'voice'] as const,
  );
  return page;
}

const shown = (page: Page): Promise<string | null> => page.getAttribute('#view', 'data-view');
const lit = (page: Page): Promise<string[]> =>
  page
    .locator('[data-nav].active:visible')
    .evaluateAll((buttons) => buttons.map((button) => (button as HTMLElement).dataset['nav'] ?? ''));
const hash = (page: Page): string => new URL(page.url()).hash;

test('the first screen is the one of the address, and only what exists is offered', async () => {
  const page = await openInBrowser({ path: '#constructor' });
  expect(await shown(page)).toBe('overview');
  const offered = await page
    .locator('[data-nav]')
    .evaluateAll((buttons) => buttons.map((button) => (button as HTMLElement).dataset['nav'] ?? ''));
  const there = await page.evaluate(() => Object.keys(QZ.views));
  expect(offered.filter((id) => !there.includes(id))).toEqual([]);
  await page.waitForSelector('#splash', { state: 'detached' });
});

test('nothing moves while the app starts', async () => {
  const page = await openInBrowser({ width: 390 });
  await page.waitForSelector('#splash', { state: 'detached' });
  const moved = await page.evaluate(async () => {
    const shifts: PerformanceEntry[] = [];
    new PerformanceObserver((list) => shifts.push(...list.getEntries())).observe({
      type: 'layout-shift',
      buffered: true,
    });
    await new Promise((done) => {
      setTimeout(done, 300);
    });
    return shifts.reduce((sum, shift) => sum + (shift as PerformanceEntry & { value: number }).value, 0);
  });
  expect(moved).toBeLessThan(0.01);
});

test('on a desk the side bar leads from page to page', async () => {
  const page = await frame({ width: 1440 });
  await page.click('.side-nav [data-nav=assets]');
  expect([await shown(page), await lit(page), hash(page), await page.textContent('#top-title')]).toEqual([
    'assets',
    ['assets'],
    '#assets',
    'Активы',
  ]);

  // A page that is drawn again keeps its scroll position, the focus and a single handler; another page begins at its
  // top.
  const header = () => page.evaluate(() => document.getElementById('app')?.classList.contains('scrolled'));
  await page.focus('#on-page');
  await page.evaluate(() => {
    document.getElementById('view')?.scrollTo(0, 500);
  });
  await expect.poll(header).toBe(true);
  await page.evaluate(() => QZ.app.setSkin('winter'));
  expect(await page.evaluate(() => [document.activeElement?.id, document.getElementById('view')?.scrollTop])).toEqual([
    'on-page',
    500,
  ]);
  await page.keyboard.press('Enter');
  expect(await page.evaluate(() => document.body.dataset['clicks'])).toBe('1');
  await page.click('.side-nav [data-nav=operations]');
  expect(await header()).toBe(false);

  await page.evaluate(() => QZ.app.go('themes', { dir: 1 }));
  expect(await lit(page)).toEqual(['settings']);
  await page.click('#env-back');
  expect(await shown(page)).toBe('set-look');

  await page.evaluate(() => {
    location.hash = '#operations';
  });
  await expect.poll(() => shown(page)).toBe('operations');
  await page.evaluate(() => {
    location.hash = '#nowhere';
  });
  expect(await shown(page)).toBe('operations');

  await page.evaluate(() => QZ.app.setCategories(false));
  expect(await page.locator('.side-nav [data-nav=portfolio]').count()).toBe(0);
  await page.evaluate(() => QZ.app.go('portfolio'));
  expect(await shown(page)).toBe('overview');
});

test('the side menu opens, leads on, and closes with Escape and a tap beside it', async () => {
  const page = await frame({ width: 1000 });
  const panel = page.locator('.drawer.show');
  await page.click('#side-menu-btn');
  await panel.waitFor();
  expect(await panel.locator('.active').getAttribute('data-menu')).toBe('overview');
  await panel.locator('[data-menu=markets]').click();
  await expect.poll(() => shown(page)).toBe('markets');

  await page.click('#side-menu-btn');
  await panel.waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => page.locator('.drawer').count()).toBe(0);
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('side-menu-btn');

  await page.click('#side-menu-btn');
  await panel.waitFor();
  await page.mouse.click(900, 400);
  await expect.poll(() => page.locator('.drawer').count()).toBe(0);
  expect(await shown(page)).toBe('markets');
});

/** Moves one finger along a path and lifts it. `beforeLift` runs while the finger still touches the screen. */
async function drag(page: Page, path: readonly [number, number][], beforeLift = async () => {}): Promise<void> {
  const device = await page.context().newCDPSession(page);
  await sendTouches(device, ...path.map(([x, y]) => [{ x, y }]));
  await beforeLift();
  await sendTouches(device, []);
}

test('on a phone a finger turns the pages', async () => {
  const page = await frame({ width: 390 });
  expect(await page.locator('.sidebar').isVisible()).toBe(false);
  // The splash screen covers the page and would receive the touches.
  await page.waitForSelector('#splash', { state: 'detached' });
  // The page is drawn again during the swipe, as happens after new logos arrive.
  const left = () =>
    drag(
      page,
      [
        [300, 400],
        [280, 401],
        [200, 403],
        [100, 404],
      ],
      () => page.evaluate(() => QZ.app.rerender()),
    );
  const right = () =>
    drag(page, [
      [100, 400],
      [120, 401],
      [200, 403],
      [300, 404],
    ]);
  // A page that is still sliding in can't be touched yet.
  const inPlace = () =>
    expect.poll(() => page.locator('#view').evaluate((view) => getComputedStyle(view).transform)).toBe('none');

  await left();
  await expect.poll(() => shown(page)).toBe('portfolio');
  expect(await lit(page)).toEqual(['portfolio']);
  await inPlace();
  await right();
  await expect.poll(() => shown(page)).toBe('overview');
  await inPlace();
  await right();
  await drag(page, [
    [200, 600],
    [202, 560],
    [160, 300],
  ]);
  await page.waitForTimeout(500);
  await expect
    .poll(() => page.locator('#view').evaluate((view) => [view.style.transform, view.style.opacity, view.className]))
    .toEqual(['', '', 'view']);
  expect(await shown(page)).toBe('overview');

  await page.evaluate(() => QZ.app.go('themes'));
  await inPlace();
  await right();
  await expect.poll(() => shown(page)).toBe('set-look');

  await page.evaluate(() => QZ.app.go('voice'));
  expect(await page.locator('.tabbar').isVisible()).toBe(false);
  expect(await page.evaluate(() => [QZ.onBack(), QZ.app.view, QZ.onBack(), QZ.app.view])).toEqual([
    true,
    'overview',
    false,
    'overview',
  ]);
});

test('skin, look and language change at once and are there at the next start', async () => {
  const page = await frame({ width: 1440 });
  const root = () =>
    page.evaluate(() => {
      const { skin, theme } = document.documentElement.dataset;
      return [skin, theme, document.querySelector('meta[name=theme-color]')?.getAttribute('content')];
    });
  await page.evaluate(() => QZ.app.setSkin('winter'));
  // The winter theme appears only after the server has reported the season. Until then, the app assumes autumn.
  await expect.poll(root).toEqual(['winter', 'dark', '#0A1426']);

  await page.evaluate(() => {
    const settings = QZ.engine.get()?.settings;
    if (settings) settings.theme = 'system';
    QZ.app.applyTheme();
  });
  await page.emulateMedia({ colorScheme: 'light' });
  await expect.poll(root).toEqual(['winter', 'light', '#EAF2FA']);

  await page.evaluate(() => QZ.app.setLanguage('en'));
  expect([await page.textContent('.side-nav [data-nav=assets]'), await page.getAttribute('html', 'lang')]).toEqual([
    'Assets',
    'en',
  ]);

  await page.evaluate(() => QZ.store.saveNow());
  // Most scripts are replaced by empty files, so that the page keeps the colours of its first frame.
  await page.route('**/*.js', (route) =>
    /early|server/.test(route.request().url())
      ? route.continue()
      : route.fulfill({ contentType: 'text/javascript', body: '' }),
  );
  await page.reload();
  expect((await root()).slice(0, 2)).toEqual(['winter', 'light']);
});

test('a window that crosses the wide layout draws its page once more', async () => {
  const page = await frame({ width: 1000 });
  await page.evaluate(() => {
    const view = QZ.views['assets'];
    QZ.app.go('assets');
    if (view)
      view.render = () => {
        document.body.dataset['drawn'] = `${document.body.dataset['drawn'] ?? ''}x`;
      };
  });
  const drawn = () => page.evaluate(() => document.body.dataset['drawn'] ?? '');
  await page.setViewportSize({ width: 1200, height: 800 });
  await page.waitForTimeout(300);
  expect(await drawn()).toBe('');
  await page.setViewportSize({ width: 700, height: 800 });
  await expect.poll(drawn).toBe('x');
});

test('Android sleeps while it is away, Windows works on in the tray', async () => {
  const android = await frame({
    host: 'android',
    width: 390,
    expected: /ERR_INTERNET_DISCONNECTED|Failed to load resource/,
  });
  const asleep = await android.evaluate(() => {
    QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: 'just typed' });
    localStorage.setItem('host:fg.json', '1');
    QZ.onPause();
    QZ.onPause();
    return [
      QZ.app.paused,
      localStorage.getItem('host:qz-diary.json')?.includes('just typed'),
      localStorage.getItem('host:fg.json'),
    ];
  });
  expect(asleep).toEqual([true, true, null]);
  expect(
    await android.evaluate(() => {
      QZ.onResume();
      return QZ.app.paused;
    }),
  ).toBe(false);

  const windows = await frame({
    host: 'windows',
    width: 1440,
    expected: /ERR_INTERNET_DISCONNECTED|Failed to load resource/,
  });
  expect(
    await windows.evaluate(() => {
      QZ.onPause();
      return [QZ.app.paused, QZ.ui.hiddenWin()];
    }),
  ).toEqual([false, true]);
  await windows.evaluate(() => {
    QZ.onResume();
    QZ.app.go('themes');
  });
  await windows.keyboard.press('Escape');
  expect(await shown(windows)).toBe('set-look');
});

test('a phone on its side keeps the page, its bar and its menu clear of the camera', async () => {
  const page = await openInBrowser({ width: 852, height: 393 });
  const side = 59;
  const device = await page.context().newCDPSession(page);
  await device.send('Emulation.setSafeAreaInsetsOverride', { insets: { left: side, right: side } });
  await page.click('#menu-btn');
  await page.waitForSelector('.drawer.show');
  const beyond = (): Promise<string[]> =>
    page.evaluate(
      (inset) =>
        ['.topbar > *', '#view > *', '.tabbar > *', '.drawer > *']
          .flatMap((selector) => [...document.querySelectorAll(selector)])
          .filter((one) => one.checkVisibility())
          .map((one) => ({ name: one.className || one.id || one.tagName, box: one.getBoundingClientRect() }))
          .filter(({ box }) => box.width > 0 && (box.left < inset || box.right > innerWidth - inset))
          .map(({ name }) => name),
      side,
    );
  // The menu needs a moment to slide in.
  await expect.poll(beyond).toEqual([]);
});
