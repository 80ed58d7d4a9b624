/** The choice of a mood, which the themes page and the mood sheet share. */
import { app } from '../../app/app';
import { calculateTodayChange } from '../../app/kit/today-change';
import { getDisplayCurrency } from '../../app/rates/display-currency';
import { choosePhraseForAmbiguousWord, T } from '../../foundation/i18n';
import { emit } from '../../foundation/bus';
import { html, type Markup } from '../../foundation/text/markup';
import type { Mood } from '../mood/moods';
import type { ThemeModule } from '../stage/theme';
import { renderChoice } from './controls';
import { toast } from '../../foundation/ui/toasts';

export type MoodTheme = ThemeModule & { icon(mood: string, key: string): Markup };

/**
 * Returns the active theme. Returns null if that theme doesn't show the market's mood, or if its code isn't loaded yet.
 */
export function getMoodTheme(): MoodTheme | null {
  return app.mood() as MoodTheme | null;
}

/**
 * Returns today's change of the portfolio as a fraction, in the currency in which the page shows it; null while the
 * change isn't known.
 */
export const getDisplayedTodayChange = (): number | null =>
  app.live ? calculateTodayChange(app.live, getDisplayCurrency()).ret : null;

/** Whether the user has fixed the mood, so that it doesn't follow the market. */
export const isMoodFixed = (theme: MoodTheme): boolean => theme.cfg().src === 'fixed';

export function renderMoodIcon(theme: MoodTheme, key: string): Markup {
  return html`<span class="kpi-icon wx">${theme.icon(theme.mode(), key)}</span>`;
}

export function renderMoodSourceChoice(theme: MoodTheme): Markup {
  const sources = [
    ['market', choosePhraseForAmbiguousWord('По рынку', 'Вслед за рынком')],
    ['fixed', 'Своё'],
  ] as const;
  return renderChoice(theme, 'src', sources, 'market');
}

export function saveMoodChoice(theme: MoodTheme, choice: { src: string } | { fixed: Mood }): void {
  Object.assign(theme.cfg(), choice);
  app.save();
  // A running preview would hide the choice. Ending the preview also decides the mood anew and announces it.
  if (theme.state().preview) return theme.preview(null);
  theme.recompute(true);
  emit('weather');
}

export function startMoodPreview(theme: MoodTheme, mood: Mood, ms: number): void {
  theme.preview(mood, ms);
  toast(T('Предпросмотр: {w}', { w: T(theme.NAMES[mood]) }));
}
