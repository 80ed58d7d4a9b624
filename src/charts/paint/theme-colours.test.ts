// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { type ChartColours, getChartColors } from './theme-colours';
import { adaptLineColorToTheme } from './monochrome';

it('the colours are read again only after the theme has changed', () => {
  const read = vi.spyOn(globalThis, 'getComputedStyle');
  const root = document.documentElement;
  root.style.setProperty('--pos', ' #010203 ');
  root.style.setProperty('--neg', ' ');
  const first = getChartColors();
  expect([first.pos, first.neg, first.ink]).toEqual(['#010203', '#FF4D5E', '']);
  expect(getChartColors()).toBe(first);
  expect(read).toHaveBeenCalledTimes(1);
  root.style.setProperty('--horizon', '300px');
  expect(getChartColors()).toBe(first);
  root.style.setProperty('--pos', '#040506');
  expect(getChartColors().pos).toBe('#040506');
});

it('a single line is drawn in ink colours on themes that look like printed paper', () => {
  const inks = { ink: 'ink', inkGold: 'gold', axis: 'grey', pos: 'pos', neg: 'neg' } as ChartColours;
  const colours = ['#22C97A', '#F7931A', '#2F80FF', '#A5C969', '#FF4D5E', '#777', 'red', ''];
  expect(colours.map((color) => adaptLineColorToTheme(color, inks))).toEqual([
    'pos',
    'gold',
    'ink',
    'ink',
    'neg',
    'grey',
    'red',
    '',
  ]);
  expect(adaptLineColorToTheme('#F7931A', { ...inks, inkGold: '' })).toBe('ink');
  expect(adaptLineColorToTheme('#F7931A', { ...inks, ink: '' })).toBe('#F7931A');
});
