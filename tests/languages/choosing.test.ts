/** Choosing a language: its texts and fonts are loaded only then, and the fonts have all of its letters. */
import type { Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const OF_A_LANGUAGE = /\/assets\/(?:[a-z]{2}-[\w-]+\.json|noto-sans)/;
/** The operating systems' fonts for Chinese. The app prefers them to its own Chinese font. */
const SYSTEM_HAN = /PingFang|YaHei|Noto Sans CJK/;

function fetched(page: Page): Promise<string[]> {
  return page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name));
}

async function pick(page: Page, name: string): Promise<void> {
  await page.click('[data-key=lang] button');
  await page.locator('.lang-menu .vm-item', { hasText: name }).click();
}

test('a start in Russian loads no translation; a failed one is requested again, and the choice survives a restart', async () => {
  const page = await openInBrowser({ path: '#settings', skin: 'standard', expected: /Failed to load resource/ });
  await page.evaluate(() => document.fonts.ready);
  expect((await fetched(page)).filter((address) => OF_A_LANGUAGE.test(address))).toEqual([]);

  const portfolio = () => page.locator('[data-nav=portfolio]:visible').first().innerText();
  await page.getByText('Оформление', { exact: true }).first().click();
  // The texts stay out of reach until the page is in English, because the app requests them again by itself as soon as
  // the server answers.
  const georgian = /\/ka-[\w-]+\.json/;
  await page.route(georgian, (route) => route.abort());
  await Promise.all([
    page.waitForEvent('requestfailed', (one) => OF_A_LANGUAGE.test(one.url())),
    pick(page, 'ქართული'),
  ]);
  await expect.poll(portfolio).toBe('Portfolio');
  await page.unroute(georgian);
  await pick(page, '中文');
  await expect.poll(portfolio).toMatch(/组合/);
  await pick(page, 'ქართული');
  await expect.poll(portfolio).toBe('პორტფელი');

  await page.evaluate(() => QZ.app.afterDataChange());
  await page.reload();
  await expect.poll(portfolio).toBe('პორტფელი');
});

test('a new season is announced in the chosen language, and the lock screen is translated when the language arrives late', async () => {
  const page = await openInBrowser({ skin: 'winter', reducedMotion: true });
  await page.evaluate(async () => {
    // The app stores the season of the server's first response as already shown, so the test stores another season only
    // after that response.
    await QZ.cond.fetch(true);
    QZ.app.setLanguage('en');
    Object.assign(QZ.engine.get()?.settings ?? {}, { seasonSeen: 'autumn' });
    return QZ.app.afterDataChange();
  });
  await page.reload();
  await waitForToast(page, /^Winter/);

  const asked = new Promise<Route>((hold) => {
    void page.route(/\/de-[\w-]+\.json/, hold);
  });
  await page.evaluate(() => {
    QZ.store.saveAux('qz-lock', { v: 1, hash: '00', salt: '00' });
    QZ.app.setLanguage('de');
    QZ.lock.lockNow();
  });
  const lock = () => page.locator('.lock-screen').ariaSnapshot();
  expect(await lock()).toMatch(/Enter your PIN.*Erase.*Forgot your PIN/s);
  await (await asked).continue();
  await expect.poll(lock).not.toMatch(/Enter your PIN|Erase|Forgot your PIN/);
});

test('the app’s own fonts have every letter of every language, in normal text and in the newspaper theme', async () => {
  const page = await openInBrowser({ skin: 'standard' });
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('DOM.enable');
  await devtools.send('CSS.enable');
  const borrowed = async (): Promise<string[]> => {
    const { root } = await devtools.send('DOM.getDocument');
    const { nodeId } = await devtools.send('DOM.querySelector', { nodeId: root.nodeId, selector: '#letters' });
    const { fonts } = await devtools.send('CSS.getPlatformFontsForNode', { nodeId });
    if (fonts.length === 0) return ['no face at all'];
    return fonts
      .filter((font) => !font.isCustomFont && !SYSTEM_HAN.test(font.familyName))
      .map((font) => font.familyName);
  };

  for (const [code] of await page.evaluate(() => QZ.i18n.LANGS)) {
    await page.evaluate(async (lang) => {
      QZ.app.setLanguage(lang);
      await QZ.i18n.load(lang);
      const texts = lang === 'ru' ? Object.keys(QZ.i18n.dict['en'] ?? {}) : Object.values(QZ.i18n.dict[lang] ?? {});
      const letters = [...new Set(texts.join('').match(/\p{L}/gu))].filter(
        (one) => lang === 'zh' || !/\p{sc=Han}/u.test(one),
      );
      const sample = document.querySelector('#letters') ?? document.body.appendChild(document.createElement('p'));
      sample.id = 'letters';
      sample.replaceChildren(
        ...['sans', 'print'].map((face) => {
          const line = Object.assign(document.createElement('span'), { textContent: letters.join('') });
          line.style.fontFamily = `var(--face-${face})`;
          return line;
        }),
      );
    }, code);
    await expect.poll(borrowed, { message: code }).toEqual([]);
  }
});
