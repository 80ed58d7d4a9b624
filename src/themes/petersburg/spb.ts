/**
 * The Petersburg theme: six views of the city with the sun's real position there, in the weather of the portfolio's
 * day.
 */
import { QZ } from '../../foundation/qz';
import { type Mood, sample } from '../mood/moods';
import { shouldUseLargePictures } from '../scene/large-pictures';
import { darkenSplash } from '../scene/night-splash';
import type { RootMarks } from '../stage/root-marks';
import { createMoodTheme } from '../stage/theme';
import { renderPetersburgIcon } from './icon';
import { target } from './city-weather';
import { LINES } from './splash/lines';
import type { CityOptions, PetersburgPainter } from './painter';
import { bridgeUp, sun, getCityTime, TIMES } from './time';
import { parseWall, TAB_WALLS, getPageWall, WALLS } from './walls';
import './pictures';
import './petersburg.css';
import { lowGpu } from '../../foundation/ui/motion/gpu';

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

/** Whether this build of the app shows only the painted backdrop instead of the animated city. */
const groundOnly = Boolean((globalThis as { QZ_NO_CITY?: unknown }).QZ_NO_CITY);

let view = 'overview';
/** A moment that replaces the current time, in tests. */
let clock: number | undefined;

const outlook: CityOptions = {
  wall: () => getPageWall(view, face.cfg()),
  time: () => getCityTime(clock ?? Date.now(), face.cfg().time),
  openSky: () => view === 'overview',
  byTheClock: () => !TIMES.some(([time]) => time !== 'auto' && time === face.cfg().time),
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
    'data-glass': lowGpu || face.cfg().power === 'soft' ? 'off' : null,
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
 * Returns a small picture of a wallpaper, as a canvas with twice the given size. It is empty at first and painted a
 * moment later.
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
  const levels = target(mood, mood && sample(mood, sens), sens);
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
  TIMES,
  LINES,
  icon: renderPetersburgIcon,
  sun,
  bridgeUp,
  thumbWall,
  /** Whether the large copies of the pictures are used. */
  hd3: shouldUseLargePictures,
  wall: outlook.wall,
  state: () => ({ ...face.state(), wall: outlook.wall(), time: outlook.time() }),
  /** The graffito with the market's mood, which stands beside the portfolio's total. */
  tag: (): string | null => (face.active() && face.cfg().graffiti ? TAGS[face.tagMode()] : null),
  /** Called when another page is shown, which may have another wallpaper. */
  onView(id: string): void {
    if (id === view) return;
    view = id;
    callPainter((city) => city.hurry());
  },
  splash(host: HTMLElement): void {
    if (face.active()) darkenSplash(host);
    face.splash(host);
  },
  /** Shows the city at another moment, for tests; without one the clock counts again. */
  setClock(ms?: number | null): void {
    clock = ms || undefined;
    callPainter((city) => city.hurry());
  },
  /** These three start a gull, fireworks and the noon gun, for tests. */
  gull: (): void => callPainter((city) => city.gull()),
  burst: (): void => callPainter((city) => city.burst()),
  cannon: (): void => callPainter((city) => city.cannon()),
  /** Whether the city's pictures are loaded. */
  ready3d: (): boolean => painter()?.ready() ?? false,
  carsDebug: () => painter()?.avenue() ?? [],
  yardCarsDebug: () => painter()?.street() ?? [],
};
QZ.spb = spb;
QZ.spbIcon = renderPetersburgIcon;
