/** Opens the app in a browser as a person would. A page with an error on its console fails the test. */
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import { afterAll, inject, onTestFinished } from 'vitest';
import type { SkinId } from '../src/app/look/skins';
import type { Namespace } from '../src/foundation/qz';
import { slowDownPage } from './hold-up';
import { WAIT_TIMEOUT_MS } from './patience';
import { skipSetup } from './returning';
import type { Kind } from './standins/host';
import { recordToasts } from './toasts';

declare const QZ: Required<Namespace>;

export type Skin = SkinId;

export interface PageOptions {
  /** A new person's start, with the set-up. */
  firstStart?: boolean;
  /** 390 is a phone, 1000 the first wide layout, 1440 a desk. */
  width?: number;
  height?: number;
  skin?: Skin;
  /** Chosen in the settings and preferred by the device. */
  theme?: 'dark' | 'light';
  /** "ru-RU", "en-US" … */
  locale?: string;
  timezone?: string;
  reducedMotion?: boolean;
  /** The device's storage before the first start, by key; records are written as JSON. */
  storage?: Readonly<Record<string, unknown>>;
  /** Page globals that change a timing or a switch, as QZ_SPLASH_MS. */
  globals?: Readonly<Record<string, unknown>>;
  /** The page runs inside the Android app or the Windows program; without it, in a plain browser. */
  host?: Kind;
  /**
   * A computer has the charts' workspace, whose strip of tabs stands over every page. `false` takes it away, so that an asset
   * or a quote opens as a sheet at any width; `true` makes also a window as narrow as a phone's that of a computer.
   */
  workspace?: boolean;
  /** With the living Petersburg; without it that skin keeps its painted ground, and decodes no pictures for each tab. */
  city?: boolean;
  /**
   * The test turns the page's clock, which else follows that of the machine. Taken over in a running page, it would stand
   * in 1970 for a moment, and the app would ask for that day's rates.
   */
  clock?: boolean;
  /** After the address: "#assets" opens a screen. */
  path?: string;
  /** Of a server of the test's own. */
  address?: string;
  /** Errors on the console that belong to what the test does. */
  expected?: RegExp;
}

/** A device that has started before: else the release notes open over a test, and the first conditions redraw its page. */
const SHOWN = { show: { free: true } };
const KNOWN = {
  'qz-whatsnew': { seen: '999.0' },
  'qz-conditions': { cfg: { items: { 'feature:library': SHOWN, 'feature:bot': SHOWN }, season: 'winter' } },
};
const STARTED_BEFORE = Object.fromEntries(
  Object.entries(KNOWN).flatMap(([name, record]) =>
    [`qz-aux-${name}`, `host:${name}.json`].map((key) => [key, record]),
  ),
);

let browser: Promise<Browser> | undefined;

afterAll(async () => {
  await (await browser)?.close();
  browser = undefined;
});

/** Runs in the page, before anything of the app. */
function prepare({ storage, globals }: { storage: Record<string, string>; globals: Record<string, unknown> }): void {
  if (!location.protocol.startsWith('http')) return;
  Object.assign(globalThis, globals);
  if (localStorage.getItem('tests-prepared')) return;
  localStorage.setItem('tests-prepared', '1');
  for (const [key, value] of Object.entries(storage)) localStorage.setItem(key, value);
}

/** Runs in the page: its requests have no time limit, which is meant for a slow network and not for a busy machine. */
function waitForAnswers(): void {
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

/** Nothing leaves this machine: pictures are grey dots, live streams stay silent, all else is refused. */
async function shutIn(context: BrowserContext, address: string): Promise<void> {
  await context.route(
    (url) => url.protocol.startsWith('http') && url.origin !== address,
    async (route) => {
      const answer =
        route.request().resourceType() === 'image'
          ? route.fulfill({ contentType: 'image/svg+xml', body: PICTURE })
          : route.abort('internetdisconnected');
      // The page may close meanwhile.
      await answer.catch(() => {});
    },
  );
  await context.routeWebSocket(/^wss:/, () => {});
}

/** The first screen stands, in the look that was asked for. */
async function started(page: Page, { skin, theme }: PageOptions): Promise<void> {
  await page.waitForSelector('#view[data-view]');
  if (!skin && !theme) return;
  await page.evaluate(
    ({ skin, theme }) => {
      const settings = QZ.engine.get()?.settings;
      if (settings && theme) settings.theme = theme;
      // The seasonal skins are one choice, which shows the server's season.
      if (skin && QZ.cond.seasonal(skin)) QZ.cond.season = () => skin;
      QZ.app.setSkin(skin ?? QZ.app.skin().id);
    },
    { skin, theme },
  );
}

/** `atEnd` takes what closes the page: at the end of the test, unless the tests of a file share one. */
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
  await shutIn(context, address);

  const storage = Object.entries({ 'qz-skin': skin, ...STARTED_BEFORE, ...look.storage });
  await context.addInitScript(prepare, {
    storage: Object.fromEntries(
      storage.map(([key, value]) => [key, typeof value === 'string' ? value : JSON.stringify(value)]),
    ),
    // Frosted glass, drawn without a graphics chip, costs more than all the rest of a test.
    // The living theme draws a frame a second, and no turn of the market puts its toast among those of a test.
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
  await context.addInitScript(waitForAnswers);
  if (process.env['SLOW']) await context.addInitScript(slowDownPage);
  if (!look.firstStart) await context.addInitScript(skipSetup);

  const errors: string[] = [];
  const note = (text: string) => {
    if (!look.expected?.test(text)) errors.push(text);
  };
  context.on('console', (message) => {
    const { url } = message.location();
    // What was shut out is no fault of the page, nor that the server offers no build.
    const absent = !url.startsWith(address) || url.startsWith(`${address}/v1/app/latest`);
    // On a busy machine a source may answer the server too late.
    const late = message.text().includes('status of 502');
    const refused = message.text().startsWith('Failed to load resource') && (absent || late);
    if (message.type() === 'error' && !refused) note(`${message.text()} (${url})`);
  });
  context.on('weberror', (error) => note(error.error().stack ?? String(error.error())));
  atEnd(async () => {
    // What a test still holds back or changes on its way belongs to nobody now.
    await Promise.all(context.pages().map((page) => page.unrouteAll({ behavior: 'ignoreErrors' })));
    await context.close();
    if (errors.length > 0) throw new Error(`The page reported:\n${errors.join('\n')}`);
  });

  const page = await context.newPage();
  await page.goto(`${address}/${look.host ? `?host=${look.host}` : ''}${path}`);
  await started(page, look);
  return page;
}
