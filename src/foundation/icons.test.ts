// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { renderAssetIcon, icon } from './icons';

/**
 * Parses the badge in a real element, so that only its visible text is compared and not its
 * markup.
 */
function letters(ticker: string): string {
  const page = document.createElement('div');
  page.innerHTML = renderAssetIcon({ ticker }).toString();
  return page.textContent;
}

function drawing(name: string): string {
  return icon(name).toString();
}

function manual(asset: { name: string; cat?: string }): string {
  return renderAssetIcon({ kind: 'manual', ...asset }).toString();
}

/**
 * The ticker is fixed, so the result depends on the colour alone.
 */
function style(color: string): string {
  return /style="([^"]*)"/.exec(renderAssetIcon({ ticker: 'BTC', color }).toString())?.[1] ?? '';
}

test.each([
  ['NVDAon', 'NV'],
  ['DOGE', 'Ð'],
  ['SHIB', 'SHI'],
  ['ARB', 'ARB'],
  ['XAUT', 'Au'],
  ['btc', 'BTC'],
  ['constructor', 'CO'],
  ['', '?'],
])('the badge of "%s" shows "%s"', (ticker, shown) => {
  expect(letters(ticker)).toBe(shown);
});

test('a manual asset has an icon that fits its name and category', () => {
  // The name counts before the category: both assets are in the same category, but only the first
  // is recognised as a bot.
  expect(manual({ name: 'Мой Бот', cat: 'Трейдинг' })).toContain(drawing('bot'));
  expect(manual({ name: 'Счёт', cat: 'Трейдинг' })).toContain(drawing('zap'));
  expect(manual({ name: 'Квартира' })).toContain(drawing('wallet'));
  // An unknown name draws "info", so a misspelt name in `drawing` wouldn't throw.
  expect(drawing('no such icon')).toBe(drawing('info'));
});

test('only a valid colour is written into the style of a badge', () => {
  // The second colour has 55% of each channel: 247 → 136, 147 → 81, 26 → 14.
  expect(style('#F7931A')).toBe('--c:rgba(247,147,26,1);--c2:rgb(136,81,14)');
  // The given opacity is dropped and replaced by 1.
  expect(style('rgba(10, 20, 30, .5)')).toContain('--c:rgba(10,20,30,1);');
  for (const color of ['red;background:url(//x)', '#12', 'var(--x)', 'rgb(1,2)', ''])
    expect(style(color)).toContain('--c:rgba(90,110,150,1);');
});
