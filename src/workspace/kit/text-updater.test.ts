// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ElementTextUpdater } from './text-updater';

test('a figure goes on where a browser that translates the page has put an element in its place', () => {
  const element = document.createElement('b');
  const figure = new ElementTextUpdater(element);
  figure.write('1', 'pos');
  element.innerHTML = '<font>1</font>';
  figure.write('2', 'pos');
  expect(element.innerHTML).toBe('2');
});
