/**
 * The Petersburg theme: six views of the city. By default, the light follows the sun's real position there, and the
 * weather shows how the portfolio's value has changed on the day.
 */
import { QZ } from '../../foundation/qz';
import { type Mood, getTypicalChange } from '../mood/moods';
import { shouldUseLargePictures } from '../scene/large-pictures';
import { darkenSplash } from '../scene/night-splash';
import type { RootMarks } from '../stage/root-marks';
import { createMoodTheme } from '../stage/theme';
import { renderPetersburgIcon } from './icon';
import { getCityWeather } from './city-weather';
import { SPLASH_QUOTATIONS } from './splash/lines';
import type { CityOptions, PetersburgPainter } from './painter';
import { isBridgeRaised, getPetersburgSun, getCityTime, PETERSBURG_TIMES } from './time';
import { parseWall, TAB_WALLS, getPageWall, WALLS } from './walls';
import './pictures';
import './petersburg.css';
import { hasNoGraphicsCard } from '../../foundation/ui/motion/gpu';

const TAGS: Record<Mood, string> = {
  gold: 'TO THE MOON',
  sun: 'HODL',
  clouds: 'СПБ',
  rain: 'НЕ ПАНИКУЙ',
  storm: 'ДЕРЖИСЬ',
};
const TAG_COLORS: Record<Mood, string> = {
  gold: '#FF4D6D',
  sun: '#F6C85A',
  clouds: '#7FD1C1',
  rain: '#8FB8FF',
  storm: '#FF6B5E',
};

const defaults = { wall: 'neva', time: 'auto', mood: true, graffiti: true, perTab: true };

/**
 * Whether only the painted backdrop is shown instead of the animated city. Tests set `QZ_NO_CITY` for this before the
 * app starts.
 */
const groundOnly = Boolean((globalThis as { QZ_NO_CITY?: unknown }).QZ_NO_CITY);

let view = 'overview';
/** The time in milliseconds that tests use instead of the current time. */
let clock: number | undefined;

const outlook: CityOptions = {
  wall: () => getPageWall(view, face.cfg()),
  time: () => getCityTime(clock ?? Date.now(), face.cfg().time),
  openSky: () => view === 'overview',
  byTheClock: () => !PETERSBURG_TIMES.some(([time]) => time !== 'auto' && time === face.cfg().time),
};

const { face, callPainter, painter } = createMoodTheme<typeof defaults, PetersburgPainter>({
  skin: 'spb',
  key: 'spb',
  defaults,
  NAMES: {
    gold: 'Алые паруса',
    sun: 'Солнце над Невой',
    clouds: 'Питерское небо',
    rain: 'Морось',
    storm: 'Наводнение',
  },
  DESC: {
    gold: 'Портфель сильно растёт — алые паруса и салют над Невой',
    sun: 'Портфель растёт — над Невой выглянуло солнце',
    clouds: 'Боковик — серое питерское небо и чайки',
    rain: 'Портфель падает — морось и туман',
    storm: 'Обвал — Нева выходит из берегов',
  },
  toasts: {
    gold: 'Алые паруса: портфель {p} за день',
    storm: 'Наводнение на рынке: портфель {p} за день. Нева вышла из берегов',
    ms: 3800,
  },
  softFactor: 0,
  isMoodShown: ({ mood }) => mood,
  getRootMarks: (settings, mood): RootMarks => ({
    'data-mood': settings.mood ? mood : 'off',
    'data-glass': hasNoGraphicsCard || face.cfg().power === 'soft' ? 'off' : null,
  }),
  ...(!groundOnly && {
    painter: {
      budget: { key: 'spb', maxRateWhileScrolling: 5 },
      load: async () => {
        const { PetersburgPainter } = await import('./painter');
        return { paint: (stage, moodState) => new PetersburgPainter(stage, moodState, outlook) };
      },
    },
  }),
});

/**
 * Returns a preview of a wallpaper: a canvas with twice the given width and height, for sharp display. The canvas is
 * empty at first and painted a moment later.
 */
function thumbWall(id: string, width: number, height: number): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), { width: 2 * width, height: 2 * height });
  const { graffiti, sens } = face.cfg();
  const mood = face.badgeMode();
  const wall = parseWall(id);
  const given = {
    wall,
    graffiti: graffiti && wall === 'yard',
    light: document.documentElement.dataset['theme'] === 'light',
  };
  const levels = getCityWeather(mood, mood && getTypicalChange(mood, sens), sens);
  import('./thumbnail')
    .then(({ paintThumbnail }) => paintThumbnail(canvas, given, outlook.time(), levels))
    .catch((error: unknown) => console.warn('theme', error));
  return canvas;
}

export const spb = {
  ...face,
  TAGS,
  TAG_COLORS,
  WALLS,
  TAB_WALLS,
  TIMES: PETERSBURG_TIMES,
  LINES: SPLASH_QUOTATIONS,
  icon: renderPetersburgIcon,
  sun: getPetersburgSun,
  bridgeUp: isBridgeRaised,
  thumbWall,
  /** Returns whether the large copies of the pictures are used. */
  hd3: shouldUseLargePictures,
  wall: outlook.wall,
  state: () => ({ ...face.state(), wall: outlook.wall(), time: outlook.time() }),
  /**
   * Returns the short text in graffiti style that is shown beside the portfolio's total and depends on the market's
   * mood; null if there is none to show.
   */
  tag: (): string | null => (face.active() && face.cfg().graffiti ? TAGS[face.tagMode()] : null),
  /**
   * Shows the wallpaper of the page `id`. This is called when the user opens a page, because each page can have its own
   * wallpaper.
   */
  onView(id: string): void {
    if (id === view) return;
    view = id;
    callPainter((city) => city.hurry());
  },
  splash(host: HTMLElement): void {
    if (face.active()) darkenSplash(host);
    face.splash(host);
  },
  /** Shows the city as it looks at the time `ms`, for tests. Without `ms`, the current time is used again. */
  setClock(ms?: number | null): void {
    clock = ms || undefined;
    callPainter((city) => city.hurry());
  },
  /** For tests: `gull`, `burst` and `cannon` start a gull's flight, fireworks and a shot of the noon gun. */
  gull: (): void => callPainter((city) => city.gull()),
  burst: (): void => callPainter((city) => city.burst()),
  cannon: (): void => callPainter((city) => city.cannon()),
  /** Returns whether the pictures of the current wallpaper are loaded and decoded. */
  ready3d: (): boolean => painter()?.ready() ?? false,
  carsDebug: () => painter()?.avenue() ?? [],
  yardCarsDebug: () => painter()?.street() ?? [],
};
QZ.spb = spb;
QZ.spbIcon = renderPetersburgIcon;
