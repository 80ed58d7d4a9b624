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

test('a button that is pressed while the page is drawn anew still answers', async () => {
  const page = await open({ path: '#operations' });
  await page.getByRole('button', { name: 'Пополнение', exact: true }).hover();
  await page.mouse.down();
  await page.evaluate(() => QZ.app.rerender());
  await page.mouse.up();
  await expect.poll(() => page.getByRole('dialog').count()).toBe(1);
});
