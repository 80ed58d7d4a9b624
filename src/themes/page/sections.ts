/**
 * The settings that each theme has on the themes page. For a new theme, add an entry. Texts are phrases to translate.
 */
import type { SkinId } from '../../app/look/skins';
import { effectiveTheme } from '../../app/look/theme';
import { T } from '../../foundation/i18n';
import { type Control, themeSwitch, timeOfDay } from './controls';
import { wallpapers } from './wallpapers';

export interface Section {
  controls: readonly Control[];
  /** The title of the mood sheet. */
  sheet?: string;
  /** The theme isn't animated, so there is no choice of the animation's strength. */
  still?: true;
}

const SECTIONS: Readonly<Record<SkinId, Section>> = {
  spb: {
    sheet: 'Петербург и рынок',
    controls: [
      themeSwitch(
        'perTab',
        'Свои обои на каждой вкладке',
        'Набережная, Дворцовая, мосты, Невский, Спас на Крови и двор-колодец',
      ),
      wallpapers,
      timeOfDay('Время суток', () => T('Небо — по настоящему солнцу над Петербургом, в июне — белые ночи.')),
      themeSwitch('mood', 'Настроение в обоях'),
      themeSwitch('graffiti', 'Граффити'),
    ],
  },
  autumn: {
    sheet: 'Погода на рынке',
    controls: [
      themeSwitch('leaves', 'Листопад', 'Листья падают и ложатся на панель вкладок, их можно сдуть пальцем', 3),
      themeSwitch('weather', 'Погода', 'Солнце, тучи, дождь и гроза'),
      timeOfDay('Время суток', () => T('День, закат и ночь со звёздами и луной — по часам вашего устройства.')),
    ],
  },
  winter: {
    sheet: 'Зима и рынок',
    controls: [
      themeSwitch(
        'snow',
        'Снегопад',
        'Снежинки падают и ложатся на панель вкладок; нажмите на снежинку — она растает',
        6,
      ),
      themeSwitch('weather', 'Погода', 'Солнце и луна, снегопад, обледенение и метель'),
      themeSwitch('garland', 'Гирлянда', 'Зажигается, когда портфель растёт, и бежит огнями на сильном росте'),
      themeSwitch('guests', 'Санта-Клаус', 'Пролетает в санях с подарками на сильном росте'),
      timeOfDay('Время суток', () =>
        T('Короткий зимний день, розовый закат и ночь со звёздами и луной — по часам вашего устройства.'),
      ),
    ],
  },
  spring: {
    controls: [themeSwitch('fx', 'Лепестки сакуры', 'Лепестки летят по ветру; коснитесь экрана — подует ветер')],
  },
  summer: { controls: [themeSwitch('fx', 'Солнечные блики', 'Солнце с лучами и блики света над морем')] },
  standard: {
    sheet: 'Быки и медведи',
    controls: [themeSwitch('mood', 'Быки и медведи', 'Рост — синий бык, падение — красный медведь')],
  },
  football: {
    sheet: 'Матч и рынок',
    controls: [
      themeSwitch('crowd', 'Болельщики', 'Трибуны, вспышки камер, флаги и волна на голах'),
      themeSwitch('score', 'Табло на главной', 'Сколько активов растёт и сколько падает за день — как счёт матча'),
      timeOfDay('Время матча', () => {
        const note = T('Днём — дневной матч, вечером и ночью — под прожекторами, по часам вашего устройства.');
        return effectiveTheme() === 'light' ? `${note} ${T('В светлой теме — дневной матч.')}` : note;
      }),
    ],
  },
  wallst: {
    sheet: 'Газета и рынок',
    still: true,
    controls: [
      themeSwitch(
        'head',
        'Заголовок на фоне',
        'Обвал — экстренный выпуск о крахе, ралли — золотая эпоха, рост и падение — заголовок поменьше',
      ),
      themeSwitch('art', 'Гравюра на главной', 'Здание биржи, толпа у биржи на обвале, башня в лучах на ралли'),
    ],
  },
};

export function sectionOf(skin: SkinId): Section {
  return SECTIONS[skin];
}
