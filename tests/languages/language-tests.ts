/**
 * Opens every screen and sheet in each language at one width, and checks the texts. The loop runs inside the page,
 * because sending each step from the test would take minutes.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { LANGUAGE_NAMES } from '../../src/foundation/text/languages';
import { openInBrowser } from '../open-in-browser';
import { WAIT_TIMEOUT_MS } from '../timeouts';
import { isLoaded, findSidewaysScrolling } from '../whole/screen-faults';
import { loadSampleDiary } from '../whole/sample-diary';
import { closeAllLayers, type Place, listPlaces } from '../whole/app-places';
import { findCutFigures, findSpoiltLabels, findUntranslated } from './text-faults';

declare const QZ: Required<Namespace>;

interface Way {
  places: (Place & { open: () => unknown })[];
  judges: (() => string[])[];
  arrived: typeof isLoaded;
  closeAll: typeof closeAllLayers;
  patience: number;
}

/** Runs in the page. Returns the faults in one language, each with the first place where it occurs. */
async function checkLanguage(way: Way, code: string): Promise<string[]> {
  async function sought<Found>(what: string, find: () => Found): Promise<NonNullable<Found>> {
    const end = performance.now() + way.patience;
    for (let found = find(); ; found = find()) {
      if (found) return found;
      if (performance.now() > end) throw new Error(`${what} didn't come`);
      await new Promise((next) => setTimeout(next, 40));
    }
  }
  const judged = (): string[] => way.judges.flatMap((judge) => judge());

  await sought('The end of the round before', () => !document.querySelector('.setup'));
  QZ.app.setLanguage(code);
  await QZ.i18n.load(code);
  const faults = new Map<string, string>();
  for (const { name, open: enter, press = [], shows } of way.places) {
    await enter();
    for (const selector of press) {
      const button = await sought(`${selector} of ${name}`, () => document.querySelector(selector));
      // A switch may still be on from the test of the previous language.
      if (button.ariaPressed !== 'true') button.dispatchEvent(new MouseEvent('click', { bubbles: true }));
    }
    await sought(name, () =>
      [...document.querySelectorAll(shows)].some(
        (one) => one.checkVisibility({ visibilityProperty: true }) && one.getClientRects().length > 0,
      ),
    );
    await sought(`All of ${name}`, way.arrived);
    await document.fonts.ready;
    let found = judged();
    // A text that is too wide is shrunk in the next frame, so the check is then repeated.
    if (found.length > 0) {
      await new Promise(requestAnimationFrame);
      found = judged();
    }
    for (const fault of found) if (!faults.has(fault)) faults.set(fault, `${name}: ${fault}`);
    way.closeAll();
  }
  return [...faults.values()];
}

/** Returns a function that checks one language in the page. The page gets the functions for this as source code. */
async function createLanguageCheck(page: Page): Promise<(code: string) => Promise<string[]>> {
  const places = (await listPlaces(page)).map(({ name, open: enter, press, shows }) => {
    const way = enter ?? `() => QZ.app.go(${JSON.stringify(name)})`;
    return `{ ...${JSON.stringify({ name, press, shows })}, open: ${String(way)} }`;
  });
  const judges = [findSidewaysScrolling, findSpoiltLabels, findCutFigures, findUntranslated].map(String);
  const walk = await page.evaluateHandle<(code: string) => Promise<string[]>>(
    `((way) => (code) => (${String(checkLanguage)})(way, code))({
      places: [${places.join()}], judges: [${judges.join()}], patience: ${WAIT_TIMEOUT_MS},
      arrived: ${String(isLoaded)}, closeAll: ${String(closeAllLayers)} })`,
  );
  return (code) => walk.evaluate((go, lang) => go(lang), code);
}

export function testEveryLanguage(width: number): void {
  let close: (() => Promise<void>) | undefined;
  let walk: (code: string) => Promise<string[]>;

  beforeAll(async () => {
    const page = await openInBrowser(
      { width, skin: 'standard', reducedMotion: true, globals: { QZ_NO_TOUR: true } },
      (end) => (close = end),
    );
    await loadSampleDiary(page);
    walk = await createLanguageCheck(page);
  });
  afterAll(() => close?.());

  test.for(LANGUAGE_NAMES)(
    '%s: every screen is translated, none scrolls sideways, and no text is cut off',
    async ([code]) => {
      expect(await walk(code)).toEqual([]);
    },
  );
}
