/*
 * Runs chooseBotPanelPosition on charts whose upper left corner is the origin, with a panel 372
 * pixels wide and at least 240 high.
 */
import { expect, test } from 'vitest';
import { chooseBotPanelPosition } from './panel-placement';

const box = (left: number, top: number, width: number, height: number) => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
});

test.each([
  ['alone', [785, 427], null, [4, 44]],
  ['the trading window stands beside it', [785, 427], box(392, 90, 272, 72), [4, 44]],
  ['the person has put that at the left', [785, 427], box(14, 90, 328, 268), [350, 44]],
  ['at the right is no room for the box', [600, 427], box(14, 20, 272, 72), [4, 100]],
  ['nowhere is room', [405, 294], box(14, 90, 272, 72), [4, 44]],
  ['the chart is low', [672, 270], null, [4, 22]],
] as const)('the position of the bot panel where %s', (_, [w, h], trading, [x, y]) => {
  const spot = chooseBotPanelPosition(box(0, 0, w, h), trading, 372, 240);
  // The panel ends 8 pixels above the chart's bottom: the low chart leaves 270 - 8 - 22 = 240,
  // exactly the minimum.
  expect(spot).toEqual({ x, y, h: h - 8 - y });
});
