import { expect, test } from 'vitest';
import { dropLabelPartsToFit } from './shorten-label';

test.each([
  [40, 'Ср. цена 90 000,00 $ · +5,0%'],
  [25, 'Ср. цена 90 000,00 $'],
  [15, 'Ср. цена'],
])('in the room of %i letters a label says "%s"', (room, said) => {
  expect(dropLabelPartsToFit('Ср. цена 90 000,00 $ · +5,0%', ({ length }) => length <= room)).toBe(said);
});
