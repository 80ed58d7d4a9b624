// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { createElementFromMarkup } from '../../foundation/ui/elements';
import { FormFields, renderOptionElements } from './form-fields';

it('a list asks to choose also if it has nothing to choose from', () => {
  const fields = new FormFields();
  const field = createElementFromMarkup(fields.select('asset', 'Актив', renderOptionElements([], null), undefined));
  fields.writeValues(field);
  expect(field.querySelector('select')?.selectedOptions[0]?.text).toBe('Выберите…');
});
