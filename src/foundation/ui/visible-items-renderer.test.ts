// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { html, type Markup } from '../text/markup';
import { $$ } from './elements';
import { VisibleItemsRenderer } from './visible-items-renderer';
import { reconcileHtml } from './reconcile-html';

/** Simulates the browser's report that an element has become visible or hidden. */
let tell: (target: Element | undefined, isIntersecting: boolean) => void = () => {};
class Observer {
  constructor(heard: (entries: object[]) => void) {
    tell = (target, isIntersecting) => heard([{ target, isIntersecting }]);
  }
  observe(): void {}
  unobserve(): void {}
  disconnect(): void {}
}

test('every row is rendered when it is added, then only while it is visible, and hidden rows are updated when they appear', () => {
  vi.stubGlobal('IntersectionObserver', Observer);
  const sight = new VisibleItemsRenderer('row');
  const list = document.createElement('ul');
  document.body.append(list);
  const tick = (price: number, names: readonly string[]): string[] => {
    const row = (name: string): Markup =>
      html`<li data-row="${name}">${sight.deferItem(name, () => html`${name}${price}`)}</li>`;
    reconcileHtml(list, html`${names.map(row)}`);
    sight.render(list);
    return texts();
  };
  const texts = (): string[] => $$('li', list).map(({ textContent }) => textContent);

  expect(tick(1, ['a', 'b'])).toEqual(['a1', 'b1']);
  tell($$('li', list)[0], true);
  expect(tick(2, ['a', 'b'])).toEqual(['a2', 'b1']);
  expect(tick(3, ['b', 'a', 'c'])).toEqual(['b1', 'a3', 'c3']);
  tell($$('li', list)[0], true);
  tell($$('li', list)[1], false);
  expect(texts()).toEqual(['b3', 'a3', 'c3']);
  expect(tick(4, ['b', 'a'])).toEqual(['b4', 'a3']);
});
