import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { open } from '../browser';

declare const QZ: Required<Namespace>;

test('the page runs under its policy and finds its server', async () => {
  const page = await open({ skin: 'winter' });
  expect(await page.getAttribute('html', 'data-skin')).toBe('winter');

  const health = await page.evaluate(async () => {
    const base = (globalThis as unknown as { QZ_SERVER_BASE: string }).QZ_SERVER_BASE;
    return (await fetch(`${base}/v1/health`)).json();
  });
  expect(health).toMatchObject({ ok: true });
});

test('no markup brings a script or a handler of its own', async () => {
  const page = await open({ expected: /Content Security Policy/ });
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

test('figures are as wide as each other, and a hyphen is as narrow as in a word', async () => {
  const page = await open();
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

test('a button that is pressed while the page is drawn anew still answers', async () => {
  const page = await open({ path: '#operations' });
  await page.getByRole('button', { name: 'Пополнение', exact: true }).hover();
  await page.mouse.down();
  await page.evaluate(() => QZ.app.rerender());
  await page.mouse.up();
  await expect.poll(() => page.getByRole('dialog').count()).toBe(1);
});
