/*
 * Renders the logos to strings and reads ids and `url(#...)` references from them with regular
 * expressions, so no browser is needed. For each theme, five drawings stand for one page: each
 * must define the ids it uses, and none may repeat an id of another. A second test compares the
 * markup of single themes.
 */
import { expect, test } from 'vitest';
import { renderAppLogoOfTheme, renderCommunityLogoOfTheme } from './logo';
import { renderAutumnLogo } from './logo/autumn';
import { LOGO_THEMES } from './logo/logo-colours';

const ids = (markup: unknown): string[] => [...String(markup).matchAll(/\bid="([^"]+)"/g)].map(([, id]) => id ?? '');
const used = (markup: unknown): string[] => [...String(markup).matchAll(/url\(#([^)]+)\)/g)].map(([, id]) => id ?? '');

test.each(Object.keys(LOGO_THEMES))(
  '%s: every id that a logo refers to exists, and no two logos on a page share an id',
  (skin) => {
    const drawings = [
      renderAppLogoOfTheme(skin, { id: 'a', animated: true }),
      renderAppLogoOfTheme(skin, { id: 'b' }),
      renderCommunityLogoOfTheme(skin),
      renderAutumnLogo(),
      renderAutumnLogo(),
    ];
    for (const drawing of drawings) expect(used(drawing).filter((id) => !ids(drawing).includes(id))).toEqual([]);
    const all = drawings.flatMap(ids);
    expect(new Set(all).size).toBe(all.length);
  },
);

test('an unknown theme has the standard logo, and the newspaper theme its crest', () => {
  // Plain objects inherit a property called `constructor`, so a careless lookup by theme name
  // would find it instead of falling back to the standard colours.
  expect(String(renderAppLogoOfTheme('constructor', { id: 'x' }))).toBe(
    String(renderAppLogoOfTheme('standard', { id: 'x' })),
  );
  expect(String(renderAppLogoOfTheme('wallst', { animated: true }))).toContain('img/wallst/crest-mark.svg');
  expect(String(renderAppLogoOfTheme('spb', { tile: false }))).not.toContain('<rect');
});
