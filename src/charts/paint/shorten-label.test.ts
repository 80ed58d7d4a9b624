import { expect, test } from 'vitest';
import { dropLabelPartsToFit } from './shorten-label';

test.each([
  [40, 'Ср. цена 90 000,00 $ · +5,0%'],
  [25, 'Ср. цена 90 000,00 $'],
  [15, 'Ср. цена'],
])('a label with room for %i characters is shortened to "%s"', (room, said) => {
  expect(dropLabelPartsToFit('Ср. цена 90 000,00 $ · +5,0%', ({ length }) => length <= room)).toBe(said);
});
