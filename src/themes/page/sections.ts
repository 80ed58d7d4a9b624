/**
 * The settings that each theme has on the themes page. For a new theme, add an entry. Texts are phrases to translate.
 */
import type { SkinId } from '../../app/appearance/skins';
import { getColorScheme } from '../../app/appearance/theme';
import { T } from '../../foundation/i18n';
import { type ThemeControl, createThemeSwitch, createTimeOfDayControl } from './controls';
import { wallpaperControl } from './wallpapers';

export interface ThemeSection {
  controls: readonly ThemeControl[];
  /** The title of the mood sheet. Missing for a theme that doesn't show the market's mood. */
  moodSheetTitle?: string;
  /** Set for a theme that isn't animated. Its settings don't offer the strength of the animation. */
  isStill?: true;
}

const SECTIONS: Readonly<Record<SkinId, ThemeSection>> = {
  spb: {
    moodSheetTitle: 'Петербург и рынок',
    controls: [
      createThemeSwitch(
        'perTab',
        'Свои обои на каждой вкладке',
        'Набережная, Дворцовая, мосты, Невский, Спас на Крови и двор-колодец',
      ),
      wallpaperControl,
      createTimeOfDayControl('Время суток', () =>
        T('Небо — по настоящему солнцу над Петербургом, в июне — белые ночи.'),
      ),
      createThemeSwitch('mood', 'Настроение в обоях'),
      createThemeSwitch('graffiti', 'Граффити'),
    ],
  },
  autumn: {
    moodSheetTitle: 'Погода на рынке',
    controls: [
      createThemeSwitch('leaves', 'Листопад', 'Листья падают и ложатся на панель вкладок, их можно сдуть пальцем', 3),
      createThemeSwitch('weather', 'Погода', 'Солнце, тучи, дождь и гроза'),
      createTimeOfDayControl('Время суток', () =>
        T('День, закат и ночь со звёздами и луной — по часам вашего устройства.'),
      ),
    ],
  },
  winter: {
    moodSheetTitle: 'Зима и рынок',
    controls: [
      createThemeSwitch(
        'snow',
        'Снегопад',
        'Снежинки падают и ложатся на панель вкладок; нажмите на снежинку — она растает',
        6,
      ),
      createThemeSwitch('weather', 'Погода', 'Солнце и луна, снегопад, обледенение и метель'),
      createThemeSwitch('garland', 'Гирлянда', 'Зажигается, когда портфель растёт, и бежит огнями на сильном росте'),
      createThemeSwitch('guests', 'Санта-Клаус', 'Пролетает в санях с подарками на сильном росте'),
      createTimeOfDayControl('Время суток', () =>
        T('Короткий зимний день, розовый закат и ночь со звёздами и луной — по часам вашего устройства.'),
      ),
    ],
  },
  spring: {
    controls: [createThemeSwitch('fx', 'Лепестки сакуры', 'Лепестки летят по ветру; коснитесь экрана — подует ветер')],
  },
  summer: { controls: [createThemeSwitch('fx', 'Солнечные блики', 'Солнце с лучами и блики света над морем')] },
  standard: {
    moodSheetTitle: 'Быки и медведи',
    controls: [createThemeSwitch('mood', 'Быки и медведи', 'Рост — синий бык, падение — красный медведь')],
  },
  football: {
    moodSheetTitle: 'Матч и рынок',
    controls: [
      createThemeSwitch('crowd', 'Болельщики', 'Трибуны, вспышки камер, флаги и волна на голах'),
      createThemeSwitch(
        'score',
        'Табло на главной',
        'Сколько активов растёт и сколько падает за день — как счёт матча',
      ),
      createTimeOfDayControl('Время матча', () => {
        const note = T('Днём — дневной матч, вечером и ночью — под прожекторами, по часам вашего устройства.');
        return getColorScheme() === 'light' ? `${note} ${T('В светлой теме — дневной матч.')}` : note;
      }),
    ],
  },
  wallst: {
    moodSheetTitle: 'Газета и рынок',
    isStill: true,
    controls: [
      createThemeSwitch(
        'head',
        'Заголовок на фоне',
        'Обвал — экстренный выпуск о крахе, ралли — золотая эпоха, рост и падение — заголовок поменьше',
      ),
      createThemeSwitch('art', 'Гравюра на главной', 'Здание биржи, толпа у биржи на обвале, башня в лучах на ралли'),
    ],
  },
};

export function getThemeSection(skin: SkinId): ThemeSection {
  return SECTIONS[skin];
}
