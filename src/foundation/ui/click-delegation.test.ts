// @vitest-environment happy-dom
import { afterEach, expect, it } from 'vitest';
import { findClosestTarget } from './click-delegation';

const listening = new AbortController();

afterEach(() => listening.abort());

it('a click finds the closest matching element inside the listening element, never one around it', () => {
  document.documentElement.dataset['row'] = 'theme';
  document.body.innerHTML =
    '<div data-row="outer"><main><b data-row="inner"><i id="in"></i></b><i id="beside"></i></main></div><i id="out"></i>';
  const found: unknown[] = [];
  for (const place of [document, document.querySelector('main')])
    place?.addEventListener(
      'click',
      (event) => found.push(findClosestTarget(event, '[data-row]')?.dataset['row']),
      listening,
    );
  for (const id of ['in', 'beside', 'out']) document.getElementById(id)?.click();
  expect(found).toEqual(['inner', 'inner', undefined, 'outer', undefined]);
});
