// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ElementTextUpdater } from './text-updater';

test('a figure is still updated after the browser’s page translation has replaced its text node', () => {
  const element = document.createElement('b');
  const figure = new ElementTextUpdater(element);
  figure.write('1', 'pos');
  element.innerHTML = '<font>1</font>';
  figure.write('2', 'pos');
  expect(element.innerHTML).toBe('2');
});
