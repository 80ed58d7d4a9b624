/** The eight themes of the app: their list, the chosen one and the active one. */
import { engine } from '../../diary/engine';
import { html, type Markup } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { renderAutumnThemePreview } from './autumn-theme-preview';
import type { AnimatedTheme } from './animated-theme';

/**
 * The ids of all themes. Tables by theme are typed as a `Record` of these ids, so that the compiler reports a missing
 * theme.
 */
export type SkinId = 'spb' | 'autumn' | 'winter' | 'spring' | 'summer' | 'standard' | 'football' | 'wallst';

export interface Skin {
  id: SkinId;
  /** The name as a Russian phrase, which is translated when it is shown. */
  name: string;
  /** The description as a Russian phrase, which is translated when it is shown. */
  desc: string;
  colors: readonly [string, string, string, string];
  season?: true;
  /** The preview image in the list of themes; undefined while the code that draws it isn't loaded. */
  thumb(): Markup | undefined;
}

const SPB: Skin = {
  id: 'spb',
  name: 'Петербург',
  desc: 'Нева, мосты, Дворцовая и Невский в 3D, небо по настоящему солнцу Петербурга',
  colors: ['#0C121D', '#DDA944', '#5CCBA8', '#EF5E55'],
  thumb: () => QZ.spbThumb?.(),
};

const STANDARD: Skin = {
  id: 'standard',
  name: 'Стандартная',
  desc: 'Глубокий синий; быки и медведи в 3D по рынку',
  colors: ['#060D1D', '#0F1D39', '#2F80FF', '#FF4D5E'],
  thumb: () =>
    QZ.bull && html`<span class="bb-thumb"><img src="${QZ.bull.frameUrl(QZ.bull.FRAMES - 1)}" alt=""></span>`,
};

export const SKINS: readonly Skin[] = [
  SPB,
  {
    id: 'autumn',
    name: 'Осень',
    desc: 'Оранжевый и серый, листопад, погода, день и ночь',
    colors: ['#161514', '#FF8A3D', '#F2B53F', '#EC4D63'],
    season: true,
    thumb: renderAutumnThemePreview,
  },
  {
    id: 'winter',
    name: 'Зима',
    desc: 'Снегопад, гирлянды, Санта-Клаус и метель по рынку, день и ночь',
    colors: ['#0A1426', '#62B6FF', '#5CE1A8', '#FF6B81'],
    season: true,
    thumb: () => QZ.snow?.thumb?.(),
  },
  {
    id: 'spring',
    name: 'Весна',
    desc: 'Цветущая сакура: розовый и молодая зелень, лепестки по ветру',
    colors: ['#15111A', '#FF8FB8', '#6EDB9C', '#FF6B81'],
    season: true,
    thumb: () => QZ.seasonFx?.thumb('spring'),
  },
  {
    id: 'summer',
    name: 'Лето',
    desc: 'Солнце над морем: золото и бирюза, солнечные блики',
    colors: ['#061A22', '#FFB23E', '#3FE0C5', '#FF6B6B'],
    season: true,
    thumb: () => QZ.seasonFx?.thumb('summer'),
  },
  STANDARD,
  {
    id: 'football',
    name: 'Футбол',
    desc: 'Стадион под прожекторами: гол на росте, ливень и красная карточка на падении',
    colors: ['#06120D', '#0E2A1D', '#C6F432', '#FF5C6C'],
    thumb: () => QZ.fbThumb?.(),
  },
  {
    id: 'wallst',
    name: 'Уолл-стрит 1930',
    desc: 'Газета тридцатых: гравюры биржи, котировки по телеграфу; на обвале — заголовок о крахе, на ралли — о золотой эпохе',
    colors: ['#EDE3CC', '#1E1812', '#8C2A1E', '#C9A13B'],
    thumb: () => QZ.wsThumb?.(),
  },
];

function findSkin(id: string | undefined): Skin {
  return SKINS.find((skin) => skin.id === id) ?? SPB;
}

/**
 * The theme that the user has chosen. If that is one of the four seasonal themes, the one of the current season is
 * returned.
 */
export function getChosenSkin(): Skin {
  const chosen = engine.get()?.settings.skin ?? STANDARD.id;
  return findSkin(QZ.cond?.seasonal(chosen) ? QZ.cond.season() : chosen);
}

/** The active theme: the chosen one, or the standard theme if the chosen one isn't available to this account. */
export function getActiveSkin(): Skin {
  const chosen = getChosenSkin();
  return QZ.cond?.skinOpen(chosen.id) === false ? STANDARD : chosen;
}

/** Whether this is a seasonal theme of another season. */
export function isOutOfSeasonSkin(id: string): boolean {
  return Boolean(QZ.cond?.seasonal(id) && QZ.cond.season() !== id);
}

/** The themes that this account can choose in the current season. */
export function listAvailableSkins(): Skin[] {
  return SKINS.filter(({ id }) => QZ.cond?.skinVisible(id) !== false && !isOutOfSeasonSkin(id));
}

/**
 * For each theme, a function that returns its animation. Spring and summer have none here, because their animated
 * background doesn't depend on the market.
 */
const ANIMATED_THEMES: Readonly<Record<SkinId, () => AnimatedTheme | null | undefined>> = {
  spb: () => QZ.spb,
  autumn: () => QZ.wx,
  winter: () => QZ.snow,
  spring: () => null,
  summer: () => null,
  standard: () => QZ.bull,
  football: () => QZ.fb,
  wallst: () => QZ.ws,
};

/**
 * The active theme's animation that depends on the market. Null for spring and summer, which have no such animation,
 * and while the theme's code isn't loaded.
 */
export function getAnimatedTheme(): AnimatedTheme | null {
  return ANIMATED_THEMES[getActiveSkin().id]() ?? null;
}
