import { expect, test } from 'vitest';
import { clampSidePanelWidth } from './side-panel-width';

test.each([
  [800, 1000, 600],
  [800, 400, 320],
  [800, 0, 720],
  [100, 1000, 240],
])('a panel dragged to %i px where %i px are available becomes %i px wide', (wanted, room, width) => {
  expect(clampSidePanelWidth(wanted, room)).toBe(width);
});
