import { expect, test } from 'vitest';
import { jvLogo, voiceMark } from './logo';
import { autumnLogo } from './logo/autumn';
import { LOGO_THEMES } from './logo/logo-colours';

const ids = (markup: unknown): string[] => [...String(markup).matchAll(/\bid="([^"]+)"/g)].map(([, id]) => id ?? '');
const used = (markup: unknown): string[] => [...String(markup).matchAll(/url\(#([^)]+)\)/g)].map(([, id]) => id ?? '');

test.each(Object.keys(LOGO_THEMES))(
  '%s: every id that a logo refers to exists, and no two logos on a page share an id',
  (skin) => {
    const drawings = [
      jvLogo(skin, { id: 'a', animated: true }),
      jvLogo(skin, { id: 'b' }),
      voiceMark(skin),
      autumnLogo(),
      autumnLogo(),
    ];
    for (const drawing of drawings) expect(used(drawing).filter((id) => !ids(drawing).includes(id))).toEqual([]);
    const all = drawings.flatMap(ids);
    expect(new Set(all).size).toBe(all.length);
  },
);

test('an unknown theme has the standard logo, and the newspaper theme its crest', () => {
  expect(String(jvLogo('constructor', { id: 'x' }))).toBe(String(jvLogo('standard', { id: 'x' })));
  expect(String(jvLogo('wallst', { animated: true }))).toContain('img/wallst/crest-mark.svg');
  expect(String(jvLogo('spb', { tile: false }))).not.toContain('<rect');
});
