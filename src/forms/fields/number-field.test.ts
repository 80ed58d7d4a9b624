// @vitest-environment happy-dom
import { expect, onTestFinished, test } from 'vitest';
import { i18n } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { NumberFields } from './number-field';
import { createNumberFormatter } from './number-format';

function sheet() {
  const root = document.createElement('div');
  const numbers = new NumberFields(root, draw);
  const field = numbers.add(100 / 3, createNumberFormatter(1));
  function draw(): void {
    numbers.draw(html`${field.renderInput({ label: 'plan' })}<b>${field.value}</b>`);
  }
  draw();
  const input = root.querySelector('input') as HTMLInputElement;
  const type = (text: string): void => {
    input.value = text;
    input.dispatchEvent(new Event('input', { bubbles: true }));
  };
  return { root, field, input, draw, type };
}

test('a field keeps its exact number until the user types, even if the typed text is the same', () => {
  const { field, input, draw, type } = sheet();
  draw();
  expect([input.value, field.value]).toEqual(['33,3', 100 / 3]);
  type('33,3');
  expect(field.value).toBe(33.3);
});

test('an empty field has no value, invalid text is marked, and typing keeps the input element and its text', () => {
  const { root, field, input, draw, type } = sheet();
  type(' ');
  expect([field.value, field.isUnreadable]).toEqual([null, false]);
  type('1,2x');
  expect([field.isUnreadable, input.value, root.querySelector('.in.bad input')]).toEqual([true, '1,2x', input]);
  field.set(5);
  draw();
  expect([input.value, root.querySelector('.bad')]).toEqual(['5', null]);
});

test('a typed number stays the same after the language changes', () => {
  const { field, input, draw, type } = sheet();
  onTestFinished(() => i18n.set('ru'));
  i18n.set('en');
  type('1.500');
  i18n.set('de');
  draw();
  expect([field.value, input.value]).toEqual([1.5, '1,5']);
});
