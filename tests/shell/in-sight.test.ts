/** Checks the layout: nothing may cover or move what the user is reading or touching. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { type PageOptions, openInBrowser } from '../open-in-browser';

declare const QZ: Required<Namespace>;

/**
 * Opens the app with two coins at constant prices. The colour of their category contains additional CSS, as in a
 * manipulated file, to check that this CSS isn't applied.
 */
async function withCoins(look: PageOptions): Promise<Page> {
  // `look` is spread first, so a caller can choose the size of the window but can't change the
  // globals or the reduced motion set here.
  const page = await openInBrowser({ ...look, globals: { QZ_LOW_GPU: true }, reducedMotion: true });
  await page.evaluate(async () => {
    const { app, engine } = QZ;
    // The app is paused before the prices are written by hand, as the tests compare positions and
    // amounts that mustn't change by themselves.
    app.paused = true;
    engine.ensureCategory('Крипта');
    // This runs after `ensureCategory`, so that the category of the two coins gets the manipulated
    // colour as well.
    for (const category of engine.get()?.categories ?? []) category.color = 'red;position:fixed;inset:0';
    // The amounts have many digits to make the columns wide: 12.3456 × 101,234.56 is about 1.25
    // million.
    for (const [ticker, qty, price] of [
      ['BTC', 12.3456, 101_234.56],
      ['ETH', 123.456, 3456.78],
    ] as const) {
      const { id } = engine.addAsset({ ticker, sym: `${ticker}USDT`, source: 'aggregate', cat: 'Крипта' });
      engine.addOp({ d: QZ.util.today(), type: 'deposit', asset: id, qty, price });
      app.prices[id] = { p: price };
    }
    await app.afterDataChange();
    await app.tick(true);
  });
  return page;
}

test.each([
  [1366, 650],
  [360, 640],
])('at %i × %i the form’s total covers no field that has the focus or the fault', async (width, height) => {
  const page = await withCoins({ width, height });
  await page.evaluate(() => QZ.forms.opForm?.('buy'));
  await page.getByLabel('Количество').first().fill('1');
  // Without this wait, a total that isn't there yet would count as covering nothing, and the test
  // would pass without having checked anything.
  await page.locator('.slip > .total').waitFor();
  const covered = await page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>('.sheet input:not([type="checkbox"])')].flatMap((field) => {
      // On a phone, this scrolls the field into view, as the app does with an invalid field. In a wide window, the
      // field gets the focus, as with Tab.
      if (innerWidth < 600) field.scrollIntoView({ block: 'nearest' });
      else field.focus();
      // The total is measured again for each field, because scrolling or focusing may have moved
      // it. One pixel of overlap is tolerated for rounding. The result names the covered fields,
      // so a failure shows which they are.
      const total = document.querySelector('.slip > .total')?.getBoundingClientRect();
      return total && field.getBoundingClientRect().bottom > total.top + 1 ? [field.dataset['f']] : [];
    }),
  );
  expect(covered).toEqual([]);
});

test('on a phone the overview stays where it is when drawn again, and the tiles let a finger turn the page', async () => {
  const page = await withCoins({ width: 390, height: 700 });
  await page.locator('#ov-struct .sw').first().waitFor({ state: 'attached' });
  // The swatches must be in the page before this check, otherwise the CSS hidden in the colour
  // would be missing simply because nothing had been drawn.
  expect(await page.locator('#view').innerHTML()).not.toContain('position:fixed');
  const place = (): Promise<number | undefined> =>
    page.evaluate(async () => {
      // Lets three frames pass before measuring, so that a pending redraw and its scrolling are
      // included in the position.
      for (let i = 0; i < 3; i++) await new Promise(requestAnimationFrame);
      return document.querySelector('#ov-quotes')?.getBoundingClientRect().top;
    });
  // The page is scrolled first, because a redraw that loses the scroll position wouldn't show at
  // the very top.
  await page.evaluate(() => document.querySelector('#ov-quotes')?.scrollIntoView());
  const before = await place();
  await page.evaluate(() => QZ.app.rerender());
  expect(await place()).toBe(before);

  await page.evaluate(() => QZ.app.go('operations'));
  // All touch events are sent in one task. With a pause between them on a slow machine, the app would begin to drag the
  // tile.
  await page
    .locator('.op-tile')
    .first()
    .evaluate((target) => {
      // The finger moves 200 px to the right at a constant height, which is a horizontal swipe.
      // The events bubble, so that listeners on elements around the tile receive them, too.
      for (const [type, clientX] of [
        ['touchstart', 40],
        ['touchmove', 240],
        ['touchend', 240],
      ] as const) {
        const touches = [new Touch({ identifier: 1, target, clientX, clientY: 200 })];
        target.dispatchEvent(new TouchEvent(type, { touches, changedTouches: touches, bubbles: true }));
      }
    });
  await page.locator('#view:not([data-view="operations"])').waitFor();
});

test('on a computer an asset’s value doesn’t touch its price', async () => {
  const page = await withCoins({ width: 1440 });
  const gap = await page.locator('tr[data-asset="BTC"] .v').evaluate((value) => {
    // Measures the text itself with a range, because neighbouring cells touch each other anyway.
    // Text ending at 700 px and a price starting at 720 px give 20. Without a next cell, the value
    // is compared with itself, the gap is negative and the test fails.
    const [left, right] = [value, value.nextElementSibling ?? value].map((cell) => {
      const text = document.createRange();
      text.selectNodeContents(cell);
      return text.getBoundingClientRect();
    });
    return (right?.left ?? 0) - (left?.right ?? 0);
  });
  expect(gap).toBeGreaterThanOrEqual(15);
});

test.each([1440, 390])(
  'at %i px an asset far down the list has its price of now when it is scrolled to',
  async (width) => {
    const page = await withCoins({ width, height: 700 });
    await page.evaluate(() => {
      const { app, engine } = QZ;
      // Falling quantities at a price of 1 give each asset its own value, from 100 for C0 to 41
      // for C59, which puts C59 far down the list.
      for (let i = 0; i < 60; i++) {
        const { id } = engine.addAsset({ ticker: `C${i}`, sym: '', source: 'aggregate', cat: 'Крипта' });
        engine.addOp({ d: QZ.util.today(), type: 'deposit', asset: id, qty: 100 - i, price: 1 });
        app.prices[id] = { p: 1 };
      }
      app.refreshLive();
      app.go('assets');
    });
    const last = page.locator('[data-asset="C59"]');
    await expect.poll(() => last.textContent()).toContain('41,00');
    // Waits until elements outside the window have reported that they aren't visible.
    await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done, 100))));
    await page.evaluate(() => {
      // Doubling makes the values 200 and 82. The next lines expect the new value at once in the
      // visible row, but still the old 41 in the row outside the window, which catches up only
      // when scrolled to.
      for (const price of Object.values(QZ.app.prices)) if (price) price.p *= 2;
      QZ.app.refreshLive();
    });
    expect(await page.locator('[data-asset="C0"]').textContent()).toContain('200,00');
    expect(await last.textContent()).toContain('41,00');
    await last.scrollIntoViewIfNeeded();
    await expect.poll(() => last.textContent()).toContain('82,00');
  },
);

test('the tour shows a tall panel from its top, and its own card doesn’t cover that', async () => {
  const page = await withCoins({ height: 650 });
  await page.evaluate(() => QZ.tour.start(true));
  const card = page.locator('.tour.placed .tour-card');
  while ((await card.locator('.title').innerText()) !== 'Активы') await card.locator('[data-tour="next"]').click();
  // The expected order of edges from top to bottom. The panel starts inside the spotlight, its
  // table head ends above the tour's card, and its lower end lies below the view, which proves
  // that the panel is really too tall.
  const fromAbove = [
    ['#view', 'top'],
    ['.tour-spot', 'top'],
    ['#ov-assets-card', 'top'],
    ['#ov-assets thead', 'bottom'],
    ['.tour-card', 'top'],
    ['#view', 'bottom'],
    ['#ov-assets-card', 'bottom'],
    ['.tour-spot', 'bottom'],
  ] as const;
  // Compares the order of the edges, not their pixels. Sorting is stable, so edges at the same
  // height keep the expected order. The list is passed as an argument because the function runs in
  // the page and can't see variables of the test.
  const seen = (): Promise<unknown> =>
    page.evaluate(
      (edges) =>
        edges
          .map((edge) => ({ edge, y: document.querySelector(edge[0])?.getBoundingClientRect()[edge[1]] ?? 0 }))
          .toSorted((a, b) => a.y - b.y)
          .map(({ edge }) => edge),
      fromAbove,
    );
  await expect.poll(seen).toEqual(fromAbove);
});
