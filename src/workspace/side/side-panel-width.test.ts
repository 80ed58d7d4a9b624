import { expect, test } from 'vitest';
import { clampSidePanelWidth } from './side-panel-width';

test.each([
  [800, 1000, 600],
  [800, 400, 320],
  [800, 0, 720],
  [100, 1000, 240],
])('dragged to %i px in a room of %i, the panel is %i wide', (wanted, room, width) => {
  expect(clampSidePanelWidth(wanted, room)).toBe(width);
});
