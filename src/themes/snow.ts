/**
 * The winter theme. It shows the portfolio's change today as weather, from garlands and Santa after a strong rise to a
 * blizzard after a crash.
 */
import { QZ } from '../foundation/qz';
import { html, type Markup } from '../foundation/text/markup';
import { getMoodOfChange, getTypicalChange, MOOD_SENSITIVITIES, type Mood } from './mood/moods';
import { createThemeClock, getSunAltitude, DAYTIME_OPTIONS, type ThemeClock } from './sky/daytime';
import { createMoodTheme } from './stage/theme';
import { renderWinterIcon } from './winter/icon';
import { getWinterWeather } from './winter/winter-weather';
import type { WinterPainter } from './winter/painter';
import './winter/winter.css';

const defaults = { snow: true, weather: true, garland: true, guests: true, time: 'auto' };
const hours: ThemeClock = createThemeClock(14, () => face.cfg().time);

const ICE: Partial<Record<Mood, string>> = { rain: '1', storm: '2' };

const { face, callPainter, painter } = createMoodTheme<typeof defaults, WinterPainter>({
  skin: 'winter',
  key: 'winter',
  defaults,
  NAMES: { gold: 'Новогоднее чудо', sun: 'Ясный мороз', clouds: 'Снегопад', rain: 'Обледенение', storm: 'Метель' },
  DESC: {
    gold: 'Сильный рост — гирлянды и Санта-Клаус с подарками',
    sun: 'Портфель растёт — гирлянда и солнце или луна',
    clouds: 'Боковик — обычная зима, идёт снег',
    rain: 'Портфель падает — лёд на карточках и сосульки',
    storm: 'Обвал — снежная буря и белая мгла',
  },
  toasts: { gold: 'Новогоднее чудо: портфель {p} за день', storm: 'Метель на рынке: портфель {p} за день', ms: 3600 },
  isMoodShown: ({ weather }) => weather,
  getRootMarks: ({ weather }, mood) => ({
    'data-weather': weather ? mood : 'off',
    'data-wn-ice': (weather && ICE[mood]) || null,
  }),
  painter: {
    budget: { key: 'winter', maxRateWhileScrolling: 30 },
    load: async () => {
      const { WinterPainter } = await import('./winter/painter');
      return { paint: (stage, moodState) => new WinterPainter(stage, moodState, hours) };
    },
  },
});

/** Calls `deed` with the painter and returns its result, or false while the painter isn't loaded. */
function did(deed: (winter: WinterPainter) => boolean): boolean {
  let done = false;
  callPainter((winter) => (done = deed(winter)));
  return done;
}

export const snow = {
  ...face,
  SENS: MOOD_SENSITIVITIES,
  TIMES: DAYTIME_OPTIONS,
  classify: getMoodOfChange,
  sample: getTypicalChange,
  target: getWinterWeather,
  sunAlt: getSunAltitude,
  daytime: hours.at,
  icon: (mood: string, key?: string | number): Markup =>
    renderWinterIcon(mood, face.active() && hours.day.night > 0.6, key),
  thumb: (): Markup => html`<span class="th3d wn3d"><img src="img/wn3d/thumb.webp" alt="" loading="lazy"></span>`,
  /** For tests: shows the sky as it is at the moment `ms`. Without `ms`, the sky follows the current time again. */
  setClock(ms?: number | null): void {
    hours.clock = ms || undefined;
    callPainter((winter) => winter.forget());
  },
  drop: (count = 4): void => callPainter((winter) => winter.drop(count)),
  flakes: () => painter()?.flakes() ?? [],
  /** Returns the line on which snowflakes come to lie, or null while the painter isn't loaded. */
  ground: () => painter()?.ground() ?? null,
  meltAt: (x: number, y: number): boolean => did((winter) => winter.meltAt(x, y)),
  santa: (): boolean => did((winter) => winter.santa()),
  /** Returns whether the image with the pictures of Santa, the gifts and the snowflakes is loaded. */
  sprites3d: (): boolean => painter()?.sheetLoaded() ?? false,
  /** Draws the frost patterns for the page's cards again, in the colours of the current light or dark mode. */
  frostVars: (): void => painter()?.frostVars(true),
};
QZ.snow = snow;
