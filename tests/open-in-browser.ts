/**
 * Opens the app in a browser. An error in the page's console fails the test.
 *
 * Tests set no timeouts of their own, because `timeouts.ts` adapts them to how busy the machine is. They check toasts
 * through `toasts.ts`, since a toast may be gone before a slow machine looks.
 */
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import { afterAll, afterEach, inject, onTestFinished } from 'vitest';
import type { SkinId } from '../src/app/appearance/skins';
import type { Namespace } from '../src/foundation/qz';
import { slowDownPage } from './slow-page';
import { WAIT_TIMEOUT_MS } from './timeouts';
import { skipSetup } from './skip-setup';
import type { HostKind } from './fakes/simulated-host';
import { recordToasts } from './toasts';

declare const QZ: Required<Namespace>;

export type Skin = SkinId;

export interface PageOptions {
  /** Shows the set-up, as for a new user. By default it is skipped. */
  firstStart?: boolean;
  /** The window's width in pixels, such as 390 for a phone or 1440 for a computer. The wide layout begins at 980. */
  width?: number;
  height?: number;
  skin?: Skin;
  /** The colour scheme, chosen in the settings and preferred by the device. */
  theme?: 'dark' | 'light';
  /** The browser's language and region, for example "ru-RU" or "en-US". */
  locale?: string;
  timezone?: string;
  reducedMotion?: boolean;
  /** Records in `localStorage` before the first start. Objects are stored as JSON. */
  storage?: Readonly<Record<string, unknown>>;
  /** Global variables that change timings or turn parts of the app off, such as QZ_SPLASH_MS. */
  globals?: Readonly<Record<string, unknown>>;
  /** Runs the page in a simulated Android app or Windows program instead of a plain browser. */
  host?: HostKind;
  /**
   * On a computer, charts open in the tabs of a workspace. `false` turns the workspace off, so that an asset opens as a
   * sheet at any width. `true` turns it on in a window as narrow as a phone, too.
   */
  workspace?: boolean;
  /**
   * Shows the animated city of the Petersburg theme. Without it the theme has a static background and loads no
   * pictures.
   */
  city?: boolean;
  /**
   * Lets the test control the page's clock. The clock is replaced before the app starts, because otherwise the page
   * would be in 1970 for a moment and request exchange rates of that day.
   */
  clock?: boolean;
  /** The end of the page's address, for example "#assets" to open the assets. */
  path?: string;
  /** The address of the test's own server. By default, all tests share one server. */
  address?: string;
  /** Errors in the console that match this pattern don't fail the test. */
  expected?: RegExp;
}

/**
 * Records that the page finds at its start, as if the app had been used before. Without them, the release notes would
 * cover the page, and the first feature settings from the server would make the app draw the page again.
 */
const SHOWN = { show: { free: true } };
const KNOWN_RECORDS = {
  'qz-whatsnew': { seen: '999.0' },
  'qz-conditions': { cfg: { items: { 'feature:library': SHOWN, 'feature:bot': SHOWN }, season: 'winter' } },
};
const STARTED_BEFORE = Object.fromEntries(
  Object.entries(KNOWN_RECORDS).flatMap(([name, record]) =>
    [`qz-aux-${name}`, `host:${name}.json`].map((key) => [key, record]),
  ),
);

let browser: Promise<Browser> | undefined;
let screenshotCount = 0;

/**
 * If a test has failed, stores a screenshot of every open page in `.cache/failed/`. `setup.ts` deletes those of earlier
 * runs.
 */
afterEach(async ({ task }) => {
  if (task.result?.state !== 'fail') return;
  const name = task.name.replace(/[^\p{L}\d]+/gu, '-').slice(0, 80);
  for (const page of (await browser)?.contexts().flatMap((context) => context.pages()) ?? [])
    await page.screenshot({ path: `.cache/failed/${name}-${++screenshotCount}.png`, timeout: 5000 }).catch(() => {});
});

afterAll(async () => {
  await (await browser)?.close();
  browser = undefined;
});

/**
 * Runs in the page before the app: sets the global variables at every start, and the records in `localStorage` only at
 * the first.
 */
function prepareStorage({
  storage,
  globals,
}: {
  storage: Record<string, string>;
  globals: Record<string, unknown>;
}): void {
  if (!location.protocol.startsWith('http')) return;
  Object.assign(globalThis, globals);
  if (localStorage.getItem('tests-prepared')) return;
  localStorage.setItem('tests-prepared', '1');
  for (const [key, value] of Object.entries(storage)) localStorage.setItem(key, value);
}

/** Runs in the page: removes the app's time limits for requests, which would fail on a busy machine. */
function removeRequestTimeouts(): void {
  const ask = window.fetch;
  window.fetch = (what, { signal, ...how } = {}) => {
    const ended = new AbortController();
    const end = (): void => {
      if (!String(signal?.reason).startsWith('Error: timeout')) ended.abort(signal?.reason);
    };
    if (signal?.aborted) end();
    signal?.addEventListener('abort', end);
    return ask(what, { ...how, signal: ended.signal });
  };
}

const PICTURE =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 40"><circle cx="20" cy="20" r="20" fill="#888"/></svg>';

/** Blocks all requests to other servers: images become grey dots, web sockets stay silent, everything else fails. */
async function blockOtherServers(context: BrowserContext, address: string): Promise<void> {
  await context.route(
    (url) => url.protocol.startsWith('http') && url.origin !== address,
    async (route) => {
      const answer =
        route.request().resourceType() === 'image'
          ? route.fulfill({ contentType: 'image/svg+xml', body: PICTURE })
          : route.abort('internetdisconnected');
      // An error is ignored, because the page may have been closed meanwhile.
      await answer.catch(() => {});
    },
  );
  await context.routeWebSocket(/^wss:/, () => {});
}

/** Waits for the first screen, then selects the theme (`skin`) and the colour scheme (`theme`) if they are given. */
async function waitForStart(page: Page, { skin, theme }: PageOptions): Promise<void> {
  await page.waitForSelector('#view[data-view]');
  if (!skin && !theme) return;
  await page.evaluate(
    ({ skin, theme }) => {
      const settings = QZ.engine.get()?.settings;
      if (settings && theme) settings.theme = theme;
      // The app shows only the seasonal theme of the server's current season, so the season is replaced.
      if (skin && QZ.cond.seasonal(skin)) QZ.cond.season = () => skin;
      QZ.app.setSkin(skin ?? QZ.app.skin().id);
    },
    { skin, theme },
  );
}

/**
 * Opens the app in a new browser profile. `atEnd` gets the function that closes it; by default that happens at the end
 * of the test.
 */
export async function openInBrowser(
  look: PageOptions = {},
  atEnd: (close: () => Promise<void>) => void = onTestFinished,
): Promise<Page> {
  const {
    width = 1440,
    height = 900,
    skin = 'spb',
    theme = 'dark',
    locale = 'ru-RU',
    timezone = 'UTC',
    path = '',
  } = look;
  const phone = width < 600 && !look.workspace;
  const address = look.address ?? inject('address');
  browser ??= chromium.connect(inject('browser'));
  const context = await (
    await browser
  ).newContext({
    viewport: { width, height },
    colorScheme: theme,
    locale,
    timezoneId: timezone,
    reducedMotion: look.reducedMotion ? 'reduce' : 'no-preference',
    hasTouch: phone,
    isMobile: phone,
  });
  context.setDefaultTimeout(WAIT_TIMEOUT_MS);
  if (look.clock) await context.clock.install();
  await blockOtherServers(context, address);

  const storage = Object.entries({ 'qz-skin': skin, ...STARTED_BEFORE, ...look.storage });
  await context.addInitScript(prepareStorage, {
    storage: Object.fromEntries(
      storage.map(([key, value]) => [key, typeof value === 'string' ? value : JSON.stringify(value)]),
    ),
    // `QZ_LOW_GPU` turns off blurred panels, which are very slow without a graphics card. The animated theme draws only
    // one frame per second. Toasts about the market's mood are turned off, so that they don't appear among those that a
    // test expects.
    globals: {
      QZ_SPLASH_MS: process.env['SLOW'] ? 2500 : 1,
      QZ_LOW_GPU: true,
      QZ_LOW_GPU_FPS: 1,
      QZ_NO_MOOD_TOAST: true,
      QZ_NO_CITY: !look.city,
      QZ_NO_TERM: look.workspace === false,
      ...look.globals,
    },
  });

  await context.addInitScript(recordToasts);
  await context.addInitScript(removeRequestTimeouts);
  if (process.env['SLOW']) await context.addInitScript(slowDownPage);
  if (!look.firstStart) await context.addInitScript(skipSetup);

  const errors: string[] = [];
  const note = (text: string) => {
    if (!look.expected?.test(text)) errors.push(text);
  };
  context.on('console', (message) => {
    const { url } = message.location();
    // Failed requests to blocked addresses aren't faults of the page, and neither is a missing app update.
    const absent = !url.startsWith(address) || url.startsWith(`${address}/v1/app/latest`);
    // On a busy machine a data source may respond to the server too late, and the server then responds with 502.
    const late = message.text().includes('status of 502');
    const refused = message.text().startsWith('Failed to load resource') && (absent || late);
    if (message.type() === 'error' && !refused) note(`${message.text()} (${url})`);
  });
  context.on('weberror', (error) => note(error.error().stack ?? String(error.error())));
  atEnd(async () => {
    // Removes the request handlers first, because one that is still running would fail when the context is closed.
    await Promise.all(context.pages().map((page) => page.unrouteAll({ behavior: 'ignoreErrors' })));
    await context.close();
    if (errors.length > 0) throw new Error(`The page reported:\n${errors.join('\n')}`);
  });

  const page = await context.newPage();
  await page.goto(`${address}/${look.host ? `?host=${look.host}` : ''}${path}`);
  await waitForStart(page, look);
  return page;
}
