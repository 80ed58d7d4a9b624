/** The football theme: a stadium behind the page, in which the match goes as well as the portfolio's day. */
import type { LiveView } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { shouldUseLargePictures } from '../scene/large-pictures';
import { darkenSplash } from '../scene/night-splash';
import { createMoodTheme } from '../stage/theme';
import { renderFootballIcon } from './icons';
import { setTestTime, STADIUM_TIMES } from './match-time';
import type { PlayKind } from './match/plays';
import type { FootballPainter, FootballSettings } from './painter';
import './pictures';
import { getPortfolioScore, renderScoreboard } from './score';
import './football.css';
import { hasNoGraphicsCard } from '../../foundation/ui/motion/gpu';

const theme = createMoodTheme<FootballSettings & { power: string }, FootballPainter>({
  skin: 'football',
  key: 'fb',
  defaults: { crowd: true, score: true, time: 'auto', power: 'normal' },
  NAMES: { gold: 'Гол!', sun: 'Атака', clouds: 'Игра в центре', rain: 'Под давлением', storm: 'Красная карточка' },
  DESC: {
    gold: 'Портфель сильно растёт — гол, салют и волна на трибунах',
    sun: 'Портфель растёт — атака на ворота, трибуны шумят',
    clouds: 'Боковик — мяч в центре поля, игра спокойная',
    rain: 'Портфель падает — дождь, соперник забивает в наши ворота',
    storm: 'Обвал — ливень, гроза, красная карточка, болельщики уходят',
  },
  toasts: { gold: 'Гол! Портфель {p} за день', storm: 'Красная карточка: портфель {p} за день', ms: 3800 },
  softFactor: 0.5,
  getRootMarks: ({ power }, mood) => ({
    'data-match': mood,
    'data-glass': power === 'soft' || hasNoGraphicsCard ? 'off' : null,
  }),
  painter: {
    budget: { key: 'fb', maxRateWhileScrolling: 6 },
    load: async () => {
      const { FootballPainter } = await import('./painter');
      return { paint: (stage, moodState) => new FootballPainter(stage, moodState) };
    },
  },
});

const { face } = theme;
const starts = (kind: PlayKind) => (): void => theme.callPainter((painter) => painter.start(kind));

export const fb = {
  ...face,
  TIMES: STADIUM_TIMES,
  icon: renderFootballIcon,
  /**
   * Returns the theme's settings. `mood` is always true, because this theme has no switch that hides the portfolio's
   * mood.
   */
  cfg: () => Object.assign(face.cfg(), { mood: true }),
  state: () => ({ ...face.state(), ...theme.painter()?.report() }),
  splash(host: HTMLElement): void {
    if (face.active()) darkenSplash(host);
    face.splash(host);
  },
  /** Returns how many assets rise today and how many fall. */
  score: getPortfolioScore,
  scoreHtml: (live: LiveView | null | undefined): Markup =>
    live && face.active() && face.cfg().score ? renderScoreboard(live) : html``,
  onView: (): void => theme.callPainter((painter) => painter.pageChanged()),
  /** Each of these four functions starts a certain play of the match. They exist for tests. */
  goal: starts('goal'),
  shot: starts('shot'),
  concede: starts('concede'),
  card: starts('card'),
  setClock(moment?: number | Date | null): void {
    setTestTime(moment);
    theme.callPainter((painter) => painter.apply?.());
  },
  hdOn: shouldUseLargePictures,
  /** Whether all pictures are loaded and the scene is complete. */
  ready: (): boolean => theme.painter()?.settled() ?? false,
};
QZ.fb = fb;
QZ.fbIcon = renderFootballIcon;
