/**
 * The standard theme: a bull and a bear show whether the portfolio rises or falls today. They appear behind the page's
 * panes and in the corner of the card with the portfolio's total.
 */
import { QZ } from '../../foundation/qz';
import type { Mood } from '../mood/moods';
import { createMoodTheme } from '../stage/theme';
import { flatFigures } from './flat-figures';
import { renderBullsIcon } from './icons';
import type { BullsPainter } from './painter';
import { DUEL_FRAME_COUNT, getDuelFrameUrl, BULLS_SPRITES } from './pictures';
import './bulls.css';

const CARD_FIGURES: Record<Mood, string | null> = {
  gold: BULLS_SPRITES.bull,
  sun: BULLS_SPRITES.bullUp,
  clouds: null,
  rain: BULLS_SPRITES.bearDown,
  storm: BULLS_SPRITES.bear,
};

/**
 * Returns the CSS value for the figure on the card with the portfolio's total. The URL is absolute, because a relative
 * one would be resolved against the style sheet's address.
 */
function cardFigure(mood: Mood): string {
  const path = CARD_FIGURES[mood];
  return path ? `url("${new URL(path, document.baseURI).href}")` : 'none';
}

const theme = createMoodTheme<{ mood: boolean }, BullsPainter>({
  skin: 'standard',
  key: 'bull',
  defaults: { mood: true },
  NAMES: { gold: 'Бычье ралли', sun: 'Быки', clouds: 'Боковик', rain: 'Медведи', storm: 'Медвежий обвал' },
  DESC: {
    gold: 'Портфель сильно растёт — бык идёт в атаку',
    sun: 'Портфель растёт — рынок за быками',
    clouds: 'Боковик — быки и медведи стоят друг против друга',
    rain: 'Портфель падает — рынок за медведями',
    storm: 'Обвал — медведь в ярости',
  },
  toasts: { gold: 'Быки в атаке: портфель {p} за день', storm: 'Медведи давят: портфель {p} за день', ms: 3600 },
  softFactor: 0.5,
  isMoodShown: (settings) => settings.mood,
  getRootMarks: (settings, mood) => ({ 'data-market': settings.mood ? mood : 'off', '--bb-art': cardFigure(mood) }),
  painter: { budget: { key: 'bull', maxRateWhileScrolling: 6 }, load: () => import('./painter') },
});

export const bull = {
  ...theme.face,
  icon: renderBullsIcon,
  art: flatFigures,
  SPRITES: BULLS_SPRITES,
  FRAMES: DUEL_FRAME_COUNT,
  frameUrl: getDuelFrameUrl,
  ambient: () => theme.painter()?.ambient() ?? { on: false, frames: 0 },
};
QZ.bull = bull;
