import { expect, test } from 'vitest';
import { getTourCardPosition } from './tour-position';

// Each case has the window's height, the top and bottom of the highlighted element, the height of the card, and its
// expected top.
test.each([
  ['under it', 900, 302, 682, 193, 696],
  ['above, where under it is no room', 900, 254, 840, 193, 47],
  ['over the foot, where above it would hide the title', 900, 140, 842, 193, 699],
  ['as far under it as the window lets it', 700, 116, 424, 256, 436],
  ['above, where it hides no more than a bare edge', 768, 183, 669, 193, 8],
  ['over the foot that ends outside the window', 900, 184, 927, 196, 696],
  ['above, where over the foot it would hide the title, too', 390, 147, 290, 203, 8],
])('the card of the highlighted element stands %s', (_, height, top, end, card, expected) => {
  const lit = { left: 266, top, width: 734, height: end - top };
  expect(getTourCardPosition(lit, card, { width: 1440, height, above: 0 }).top).toBe(expected);
});
