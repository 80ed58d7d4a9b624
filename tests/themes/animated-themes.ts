/** The themes that tests and benchmarks go through. Add each new theme to `ANIMATED_THEMES`. */
import type { Page } from 'playwright-core';
import type { Namespace } from '../../src/foundation/qz';
import type { Mood } from '../../src/themes/mood/moods';
import type { ThemeModule } from '../../src/themes/stage/theme';
import type { Skin } from '../open-in-browser';

declare const QZ: Required<Namespace>;

export interface AnimatedTheme {
  skin: Skin;
  /** The mood that takes the most drawing time; missing in a theme without moods. */
  heaviest?: Mood;
  /**
   * When the theme draws frames: all the time ("always"), only until the current mood is shown ("settles"), or not at
   * all ("never").
   */
  draws: 'always' | 'settles' | 'never';
  /** The times of day at which the theme is tested; missing if it looks the same all day. */
  times?: readonly string[];
  /**
   * Set if the theme's panels are nearly transparent, so that the contrast of the text on them has to be measured, too.
   */
  thinPanes?: true;
  /** The folder in `img/` with the theme's pictures. */
  pictures?: string;
}

export const ANIMATED_THEMES: readonly AnimatedTheme[] = [
  { skin: 'spb', heaviest: 'storm', draws: 'always', times: ['day', 'night'], pictures: 'spb3d' },
  { skin: 'standard', heaviest: 'storm', draws: 'settles', thinPanes: true, pictures: 'bb3d' },
  { skin: 'wallst', heaviest: 'gold', draws: 'never', thinPanes: true, pictures: 'wallst' },
  { skin: 'autumn', heaviest: 'gold', draws: 'always', times: ['day', 'night'] },
  { skin: 'winter', heaviest: 'storm', draws: 'always', times: ['day', 'night'], pictures: 'wn3d' },
  { skin: 'football', heaviest: 'storm', draws: 'always', times: ['day', 'night'], pictures: 'fb3d' },
  { skin: 'spring', draws: 'always' },
  { skin: 'summer', draws: 'always' },
];

/** Adds some coins and money to the diary, and waits for their prices. */
export async function addHoldings(page: Page): Promise<void> {
  await page.evaluate(() => {
    const d = QZ.util.today();
    QZ.engine.addOp({ d, type: 'deposit', asset: 'USDT', qty: 17_159 });
    for (const [id, qty] of Object.entries({ BTC: 0.9, ETH: 8, SOL: 60 })) {
      const coin = { id, ticker: id, name: id, sym: `${id}USDT`, cat: 'Криптовалюта', color: '#F7931A' };
      QZ.engine.get()?.assets.push({ ...coin, kind: 'market', createdAt: 0, archived: false });
      QZ.engine.addOp({ d, type: 'buy', asset: id, qty, price: 100, fund: 'ext' });
    }
    QZ.app.afterDataChange();
  });
  await page.waitForFunction(() => QZ.app.prices['SOL'] && QZ.app.live);
}

/** Selects a theme and the colour scheme `look`. If the theme is animated, waits until it is drawn. */
export async function selectTheme(page: Page, { skin, draws }: AnimatedTheme, look = 'dark'): Promise<void> {
  await page.evaluate(
    ([skin, theme]) => {
      Object.assign(QZ.engine.get()?.settings ?? {}, { theme });
      // The app shows only the seasonal theme of the server's current season, so the season is replaced.
      if (QZ.cond.seasonal(skin)) QZ.cond.season = () => skin;
      QZ.app.setSkin(skin);
    },
    [skin, look] as const,
  );
  if (draws !== 'never')
    await page.waitForFunction(() => ((QZ.app.mood() as ThemeModule | null) ?? QZ.seasonFx).state().painted);
}

/**
 * Changes the settings of the current theme: `fixed` is the mood to show whatever the market does, and `time` the time
 * of day.
 */
export function changeThemeSettings(
  page: Page,
  settings: { fixed?: Mood | undefined; time?: string | undefined },
): Promise<void> {
  return page.evaluate(({ fixed, time }) => {
    const theme = QZ.app.mood() as ThemeModule | null;
    Object.assign(theme?.cfg() ?? {}, fixed && { src: 'fixed', fixed }, time && { time });
    theme?.apply();
  }, settings);
}
