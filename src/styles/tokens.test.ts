import { readFileSync } from 'node:fs';
import { describe, expect, test } from 'vitest';
import { SKINS } from '../app/appearance/skins';

type Color = [red: number, green: number, blue: number, alpha: number];
type Palette = (name: string) => string;

const PALETTES = SKINS.flatMap(({ id }) => [[id, 'dark'] as const, [id, 'light'] as const]);

/**
 * The CSS variables whose colours scripts read for drawing. The scripts can't parse every CSS colour, so these must be
 * written as #rrggbb or as rgba() with commas.
 */
const FOR_SCRIPTS = [
  'pos',
  'neg',
  'accent',
  'accent2',
  'warn',
  'flat',
  'text',
  'text2',
  'muted',
  'grid',
  'cross',
  'cross-bg',
  'cross-text',
  'card-solid',
  'bg1',
  'track',
  'on-pos',
  'on-neg',
];
const FOR_THE_NEWSPAPER = ['chart-ink', 'chart-ink-gold', 'candle-edge'];

/**
 * The text of the style sheets with colours that `index.css` imports, without comments. The colours of a theme whose
 * style sheet isn't imported are missing here, as they are in the app.
 */
const sheets = [...readFileSync('src/styles/index.css', 'utf8').matchAll(/'(.+)' layer\(tokens\)/g)]
  .map(([, path]) => readFileSync(`src/styles/${path}`, 'utf8'))
  .join('')
  .replace(/\/\*[\s\S]*?\*\//g, '');

const rules = [...sheets.matchAll(/([^{}]+)\{([^{}]*)\}/g)].map(([, selectors = '', body = '']) => ({
  selectors: selectors.split(',').map((selector) => selector.trim()),
  values: [...body.matchAll(/--([\w-]+)\s*:\s*([^;]+)/g)].map(
    ([, name = '', value = '']) => [name, value.trim()] as const,
  ),
}));

function palette(skin: string, theme: string): Palette {
  const own = [':root', `[data-skin='${skin}']`, `[data-skin='${skin}'][data-theme='${theme}']`];
  const values = new Map(
    rules
      .filter(({ selectors }) => selectors.some((selector) => own.includes(selector)))
      .flatMap((rule) => rule.values),
  );
  const read: Palette = (name) =>
    (values.get(name) ?? '').replace(/var\(--([\w-]+)\)/g, (_, other: string) => read(other));
  return read;
}

function color(text: string): Color {
  if (/^#[0-9a-f]{6}$/i.test(text))
    return [1, 3, 5].map((at) => parseInt(text.slice(at, at + 2), 16)).concat(1) as Color;
  const parts = /^rgba\(([\d.,\s]+)\)$/.exec(text)?.[1]?.split(',').map(Number);
  if (parts?.length !== 4) throw new Error(`not a colour: "${text}"`);
  return parts as Color;
}

function over(top: Color, ground: Color): Color {
  const mixed = [0, 1, 2].map((i) => (top[i] ?? 0) * top[3] + (ground[i] ?? 0) * (1 - top[3]));
  return [...mixed, 1] as Color;
}

function linear(part: number): number {
  return part / 255 <= 0.04045 ? part / 255 / 12.92 : ((part / 255 + 0.055) / 1.055) ** 2.4;
}

function light([red, green, blue]: Color): number {
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue);
}

function contrast(ink: Color, ground: Color): number {
  const [low = 0, high = 0] = [light(over(ink, ground)), light(ground)].toSorted((a, b) => a - b);
  return (high + 0.05) / (low + 0.05);
}

/**
 * The backdrops with the least contrast to the text: the lightest in dark mode and the darkest in light mode.
 * `BEHIND_PANES` is for text on a pane, `OPEN_SKY` for text directly on the backdrop.
 */
const BEHIND_PANES: Record<'dark' | 'light', Color> = { dark: [112, 130, 150, 1], light: [120, 126, 128, 1] };
const OPEN_SKY: Record<'dark' | 'light', Color> = { dark: [96, 112, 132, 1], light: [196, 194, 184, 1] };

/** Themes whose light mode is also shown over a night scene. */
const NIGHTS = ['spb', 'autumn', 'winter', 'football'];
const NIGHT: Color = [20, 28, 46, 1];

interface Text {
  ink: string;
  color: Color;
  where: string;
  ground: Color;
}

/**
 * Lists the text colours together with the backgrounds on which the style sheets use them. `night` adds the backgrounds
 * over a night scene.
 */
function texts(read: Palette, theme: 'dark' | 'light', night: boolean): Text[] {
  const is = (name: string): Color => color(read(name));
  const on = (layer: string, ground: Color): Color => over(is(layer), ground);
  const tint = (name: string, alpha: number, ground: Color): Color =>
    over(color(`rgba(${read(name)},${alpha})`), ground);
  const text = (ink: string, where: string, ground: Color): Text => ({ ink, color: is(ink), where, ground });

  const pane = on('pane', BEHIND_PANES[theme]);
  const atNight = on('pane', NIGHT);
  const [solid, sheet] = [is('card-solid'), is('pop')];
  const grounds = Object.entries({
    'a pane over the place': pane,
    'a pane in lamplight': on('light', pane),
    'a solid card': solid,
    'a hovered row': on('lift', solid),
    'a field in a pane': on('well', solid),
    'a sheet': sheet,
    'a hovered button in a sheet': on('lift', sheet),
    'a field in a sheet': on('well', sheet),
    'a chosen row': on('accent-soft', solid),
    'a chosen row in a sheet': on('accent-soft', sheet),
    'the page': is('bg1'),
    ...(night && {
      'a pane over a night': atNight,
      'a field over a night': on('well', atNight),
      'a hovered row over a night': on('lift', atNight),
    }),
  });
  const everywhere = ['text', 'text2', 'muted', 'pos-text', 'neg-text', 'flat', 'accent-text', 'warn'];
  const sky = tint('scrim-rgb', 0.7, OPEN_SKY[theme]);
  // In a tooltip, the colour of a change is mixed from 30 % of its usual colour and 70 % of the tooltip's text colour.
  const inTip = (ink: string): Text => ({
    ink,
    color: over([...is(ink).slice(0, 3), 0.3] as Color, is('cross-text')),
    where: 'a tip',
    ground: is('cross-bg'),
  });

  return [
    ...grounds.flatMap(([where, ground]) => everywhere.map((ink) => text(ink, where, ground))),
    ...['text', 'text2', 'pos-text', 'neg-text'].map((ink) => text(ink, 'the open sky', sky)),
    text('accent-ink', 'the main button', is('accent-fill')),
    text('plate-ink', 'the chosen one', is('plate')),
    text('cross-text', 'a tip', is('cross-bg')),
    inTip('pos-text'),
    inTip('neg-text'),
    text('on-pos', 'a rise', is('pos')),
    text('on-neg', 'a fall', is('neg')),
    text('neg-text', 'a dangerous button', tint('neg-rgb', 0.13, sheet)),
  ];
}

describe.each(PALETTES)('%s, %s', (skin, theme) => {
  const read = palette(skin, theme);

  test('every text stands out from its ground by 4.5 : 1', () => {
    const weak = texts(read, theme, theme === 'light' && NIGHTS.includes(skin))
      .map(({ ink, color, where, ground }) => ({ ink, where, ratio: contrast(color, ground) }))
      .filter(({ ratio }) => ratio < 4.5);
    expect(weak).toEqual([]);
  });

  test('scripts can read their colours', () => {
    const names = [...FOR_SCRIPTS, ...(skin === 'wallst' ? FOR_THE_NEWSPAPER : [])];
    const values = names.map((name) => [name, read(name)]);
    expect(values.filter(([, value = '']) => !/^(#[0-9a-f]{6}|rgba\([\d.,\s]+\))$/i.test(value))).toEqual([]);
  });
});
