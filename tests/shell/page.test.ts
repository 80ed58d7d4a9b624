import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';

declare const QZ: Required<Namespace>;

test('the page runs under its policy and finds its server', async () => {
  const page = await openInBrowser({ skin: 'winter' });
  expect(await page.getAttribute('html', 'data-skin')).toBe('winter');

  const health = await page.evaluate(async () => {
    const base = (globalThis as unknown as { QZ_SERVER_BASE: string }).QZ_SERVER_BASE;
    return (await fetch(`${base}/v1/health`)).json();
  });
  expect(health).toMatchObject({ ok: true });
});

test('no module is missing', async () => {
  const modules = readFileSync('src/modules.ts', 'utf8').matchAll(/^ +(\w+):/gm);
  const page = await openInBrowser();
  const missing = await page.evaluate(
    (names) => names.filter((name) => !(name in QZ)),
    [...modules].map(([, name = '']) => name),
  );
  expect(missing).toEqual([]);
});

test('no markup brings a script or a handler of its own', async () => {
  const page = await openInBrowser({ expected: /Content Security Policy/ });
  const ran = await page.evaluate(async () => {
    const place = document.createElement('div');
    place.innerHTML = '<img src="data:," onerror="globalThis.broken = true">';
    const script = document.createElement('script');
    script.textContent = 'globalThis.broken = true';
    document.body.append(place, script);
    await new Promise((done) => {
      setTimeout(done, 200);
    });
    return 'broken' in globalThis;
  });
  expect(ran).toBe(false);
});

test('all digits have the same width, and a hyphen is as narrow as in a word', async () => {
  const page = await openInBrowser();
  for (const skin of ['standard', 'wallst']) {
    const widths = await page.evaluate(async (id) => {
      QZ.app.setSkin(id);
      const text = document.createElement('span');
      text.style.cssText = 'position: absolute; font-size: 100px';
      document.body.append(text);
      const widthOf = (written: string): number => {
        text.textContent = written.repeat(10);
        return Math.round(text.getBoundingClientRect().width);
      };
      widthOf('0-');
      await document.fonts.ready;
      const figures = new Set([...'0123456789'].map(widthOf));
      const hyphen = widthOf('-');
      text.style.fontVariantNumeric = 'normal';
      return [figures.size, hyphen - widthOf('-')];
    }, skin);
    expect(widths).toEqual([1, 0]);
  }
});

test('an older browser gets what it lacks: functions, plain colours instead of mixed ones, digits of equal width', async () => {
  const page = await openInBrowser();
  await page.route('**/*.css', async (route) => {
    const answer = await route.fetch();
    // Removes the font settings for equal digits, as in a browser that ignores them.
    await route.fulfill({ response: answer, body: (await answer.text()).replace(/font-feature-settings:[^;}]+/g, '') });
  });
  await page.addInitScript(() => {
    for (const { prototype } of [Array, Object.getPrototypeOf(Uint8Array)])
      for (const name of ['toReversed', 'toSorted', 'toSpliced']) Reflect.deleteProperty(prototype, name);
    for (const [owner, name] of [
      [Uint8Array, 'fromBase64'],
      [URL, 'canParse'],
      [Element.prototype, 'checkVisibility'],
    ] as const)
      Reflect.deleteProperty(owner, name);
    const supports = CSS.supports.bind(CSS);
    CSS.supports = (...asked: string[]) => !asked.join().includes('color-mix') && supports(...(asked as [string]));
  });
  await page.reload();
  await expect.poll(() => page.locator('#view').getAttribute('data-view')).toBe('overview');
  await expect.poll(() => page.getAttribute('html', 'data-figures')).toBe('by-text');

  const seen = await page.evaluate(() => {
    const place = document.createElement('div');
    place.innerHTML = `<div class="plan-bar"><i style="--c: rgb(1, 2, 3)"></i></div><span class="badge liq-long"></span>
      <span>1111</span><span>8888</span>`;
    document.body.append(place);
    const [bar, badge, ones, eights] = ['i', '.badge', 'span:nth-last-child(2)', 'span:last-child'].map((selector) =>
      place.querySelector(selector),
    ) as [Element, Element, Element, Element];
    return {
      bar: getComputedStyle(bar).backgroundImage,
      badge: getComputedStyle(badge).backgroundColor,
      wider: eights.getBoundingClientRect().width - ones.getBoundingClientRect().width,
      copies: [
        [3, 1, 2].toSorted(),
        [1, 2].toReversed(),
        [1, 2, 3].toSpliced(1, 1),
        Array.from(Float64Array.of(2, 1).toSorted()),
      ],
      addresses: [URL.canParse('https://site.example'), URL.canParse('site')],
    };
  });
  expect(seen).toEqual({
    bar: 'linear-gradient(90deg, rgb(1, 2, 3), rgb(1, 2, 3))',
    badge: 'rgba(0, 0, 0, 0)',
    wider: 0,
    copies: [
      [1, 2, 3],
      [2, 1],
      [1, 3],
      [1, 2],
    ],
    addresses: [true, false],
  });
});

test('only a browser that is too old gets that message, also where no script runs', async () => {
  const page = await openInBrowser({ expected: /Failed to load/ });
  let unit = 'dvh';
  // Only the HTML document is loaded. All other requests fail, including those for scripts.
  await page.route('**/*', async (route) => {
    if (route.request().resourceType() !== 'document') return route.abort();
    const response = await route.fetch();
    await route.fulfill({ response, body: (await response.text()).replace('1dvh', `1${unit}`) });
  });
  const line = async (): Promise<string> => {
    await page.reload();
    return page.evaluate(() => getComputedStyle(document.documentElement, '::after').content);
  };
  expect(await line()).toBe('none');
  unit = 'unknown';
  expect(await line()).toMatch(/нужен браузер новее.*needs a newer browser/);
});

test('a button that is pressed while the page is drawn anew still answers', async () => {
  const page = await openInBrowser({ path: '#operations' });
  await page.getByRole('button', { name: 'Пополнение', exact: true }).hover();
  await page.evaluate(() => addEventListener('pointerdown', () => QZ.app.rerender(), { once: true }));
  // The release is sent together with the press, because the app waits for it only for a second and a half.
  await Promise.all([page.mouse.down(), page.mouse.up()]);
  await expect.poll(() => page.getByRole('dialog').count()).toBe(1);
});
