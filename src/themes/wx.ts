/** The autumn theme, which shows today's change of the portfolio as weather, from golden leaves to a thunderstorm. */
import { MAPLE_LEAF_PATH } from '../app/appearance/maple-leaf-path';
import { QZ } from '../foundation/qz';
import type { Markup } from '../foundation/text/markup';
import { renderAutumnIcon } from './autumn/icon';
import type { AutumnPainter } from './autumn/painter';
import { getMoodOfChange, getTypicalChange, MOOD_SENSITIVITIES } from './mood/moods';
import { getAutumnWeather } from './mood/autumn-weather';
import { createThemeClock, getSunAltitude, DAYTIME_OPTIONS, type ThemeClock } from './sky/daytime';
import { createMoodTheme } from './stage/theme';

const defaults = { leaves: true, weather: true, time: 'auto' };
const hours: ThemeClock = createThemeClock(30, () => face.cfg().time);

const { face, callPainter, painter } = createMoodTheme<typeof defaults, AutumnPainter>({
  skin: 'autumn',
  key: 'autumn',
  defaults,
  NAMES: { gold: 'Золотая осень', sun: 'Ясно', clouds: 'Пасмурно', rain: 'Дождь', storm: 'Гроза' },
  DESC: {
    gold: 'Портфель сильно растёт — солнце и золотой листопад',
    sun: 'Портфель растёт — выглянуло солнце',
    clouds: 'Боковик — хмурые тучи',
    rain: 'Портфель падает — идёт дождь',
    storm: 'Обвал — буря с грозой',
  },
  toasts: { gold: 'Золотая осень: портфель {p} за день', storm: 'Гроза на рынке: портфель {p} за день', ms: 3600 },
  isMoodShown: ({ weather }) => weather,
  getRootMarks: ({ weather }, mood) => ({ 'data-weather': weather ? mood : 'off' }),
  painter: {
    budget: { key: 'autumn', maxRateWhileScrolling: 30 },
    load: async () => {
      const { AutumnPainter } = await import('./autumn/painter');
      return { paint: (stage, moodState) => new AutumnPainter(stage, moodState, hours) };
    },
  },
});

export const wx = {
  ...face,
  SENS: MOOD_SENSITIVITIES,
  TIMES: DAYTIME_OPTIONS,
  LEAF_PATH: MAPLE_LEAF_PATH,
  classify: getMoodOfChange,
  sample: getTypicalChange,
  target: getAutumnWeather,
  sunAlt: getSunAltitude,
  daytime: hours.at,
  icon: (mood: string, key?: string | number): Markup =>
    renderAutumnIcon(mood, face.active() && hours.day.night > 0.6, key),
  /** Shows the sky at the time `ms`, for tests. Without `ms`, the sky follows the real clock again. */
  setClock(ms?: number | null): void {
    hours.clock = ms || undefined;
    callPainter((autumn) => autumn.forget());
  },
  /** Adds `count` falling leaves at once, or three if `count` is absent. */
  drop: (count?: number): void => callPainter((autumn) => autumn.drop(count || 3)),
  /** Starts a flash of lightning. */
  strike: (): void => callPainter((autumn) => autumn.strike()),
  leaves: () => painter()?.leaves() ?? [],
  /** Returns the line on which falling leaves come to lie, or null while the theme isn't drawn. */
  ground: () => painter()?.ground() ?? null,
};
QZ.wx = wx;
