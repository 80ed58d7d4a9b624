// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { i18n } from '../i18n';
import { installAmbiguousNumberHints } from './number-field-hints';

afterEach(() => i18n.set('ru'));

function said(): (string | undefined)[] {
  const boxes = [...document.querySelectorAll<HTMLElement>('.in')];
  return boxes.map(({ dataset }) => dataset['reading']?.replace('\u00a0', ' '));
}

test('a field shows how it understood an ambiguous number, as long as the field contains that number', async () => {
  i18n.set('de');
  installAmbiguousNumberHints();
  document.body.innerHTML =
    '<span class="in"><input inputmode="decimal"></span><span class="in"><input inputmode="decimal" data-sure></span>';
  const fields = [...document.querySelectorAll('input')];
  const type = (text: string): void => {
    for (const field of fields) {
      field.value = text;
      field.dispatchEvent(new Event('input', { bubbles: true }));
    }
  };
  type('109.500');
  expect(said()).toEqual(['= 109 500,00', '109500 / 109,5?']);
  type('109.5');
  expect(said()).toEqual([undefined, undefined]);
  type('1,250');
  expect(said()).toEqual(['= 1,25', '= 1,25']);
  // A button beside a field may change the field's value without an event, as this line does.
  for (const field of fields) field.value = '3';
  await vi.waitFor(() => expect(said()).toEqual([undefined, undefined]));
});
