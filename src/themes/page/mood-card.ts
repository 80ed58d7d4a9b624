/**
 * The settings of a theme with a mood: the mood now, the theme's own controls, then the mood's source, the sensitivity
 * and the strength of the animation.
 */
import { app } from '../../app/app';
import { renderSettingContentRow, renderSettingRow } from '../../app/kit/setting-rows';
import { addSoftHyphens } from '../../app/kit/soft-hyphens';
import { T } from '../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { formatPercent } from '../../foundation/text/numbers';
import { isMoodMatchingChange, isMood } from '../mood/moods';
import { refreshFigures, renderReducedMotionWarning, renderChoice } from './controls';
import {
  getDisplayedTodayChange,
  saveMoodChoice,
  isMoodFixed,
  renderMoodIcon,
  type MoodTheme,
  renderMoodSourceChoice,
  startMoodPreview,
} from './mood-choice';
import type { ThemeSection } from './sections';
import { vibrate } from '../../foundation/ui/elements';
import { hasNoGraphicsCard } from '../../foundation/ui/motion/gpu';

const PREVIEW_MS = 12_000;

const SENSITIVITIES = [
  ['high', 'Чуткая'],
  ['normal', 'Обычная'],
  ['low', 'Спокойная'],
] as const;

const POWERS = [
  ['off', 'Выкл.'],
  ['soft', 'Мягко'],
  ['normal', 'Обычно'],
  ['max', 'Максимум'],
] as const;

/**
 * Returns a note that says where the current mood comes from: a preview, the user's choice or the market. There is no
 * note if the mood would contradict the change that the page shows, which can happen in another currency than dollars.
 */
function explainMood(theme: MoodTheme): MarkupPart {
  const ret = getDisplayedTodayChange();
  if (theme.state().preview) return T('Предпросмотр — через несколько секунд вернётся настроение');
  if (isMoodFixed(theme)) return T('Своё настроение — рынок на него не влияет');
  if (ret === null) return T('Настроение появится, когда загрузятся котировки');
  return (
    isMoodMatchingChange(theme.mode(), ret) &&
    T('Портфель {p} за день · меняется вместе с рынком', { p: formatPercent(ret) })
  );
}

function renderMoodButtons(theme: MoodTheme): Markup {
  const own = isMoodFixed(theme);
  const active = own ? theme.cfg().fixed : theme.state().preview;
  const buttons = theme.MODES.toReversed().map(
    (mood) =>
      html`<button type="button" class="th-tile" data-th-pick="${mood}" aria-pressed="${String(mood === active)}">${theme.icon(mood, `p${mood}`)}<span>${addSoftHyphens(T(theme.NAMES[mood]), 7)}</span></button>`,
  );
  const note = own
    ? T('Нажмите на настроение — оно останется, что бы ни делал рынок.')
    : T('Нажмите, чтобы посмотреть. Настроение меняется по изменению портфеля за день.');
  return renderSettingContentRow(
    html`<div class="th-line"><span class="setting-t"><b>${T('Настроение')}</b></span>${renderMoodSourceChoice(theme)}</div>
      <div class="th-moods" role="group">${buttons}</div><p class="hint">${note}</p>`,
  );
}

function renderAnimationNote(theme: MoodTheme): MarkupPart {
  if (theme.cfg().power === 'off') return null;
  if (theme.state().reduced) return renderReducedMotionWarning();
  return (
    hasNoGraphicsCard && T('Видеокарта не используется — анимация облегчена. На слабом компьютере её можно выключить.')
  );
}

export function renderMoodSettings(theme: MoodTheme, { controls, isStill: still }: ThemeSection): Markup {
  const title = T('Сейчас: {w}', { w: T(theme.NAMES[theme.mode()]) });
  return html`${[
    renderSettingRow({ lead: renderMoodIcon(theme, 'atm'), title, note: explainMood(theme) }),
    controls.map((control) => control.markup(theme)),
    renderMoodButtons(theme),
    !isMoodFixed(theme) &&
      renderSettingRow({ title: T('Чувствительность к рынку') }, renderChoice(theme, 'sens', SENSITIVITIES, 'normal')),
    !still &&
      renderSettingRow(
        { title: T('Анимация'), note: renderAnimationNote(theme) },
        renderChoice(theme, 'power', POWERS, 'normal'),
      ),
  ]}`;
}

/**
 * The click handlers of the mood's settings. A click on an element with the attribute `data-th-<key>` calls the handler
 * with that key and passes the attribute's value.
 */
export const MOOD_CLICK_HANDLERS: Record<string, (theme: MoodTheme, value: string) => void> = {
  src(theme, src) {
    saveMoodChoice(theme, { src });
    refreshFigures();
  },
  pick(theme, mood) {
    if (!isMood(mood)) return;
    vibrate();
    if (!isMoodFixed(theme)) return startMoodPreview(theme, mood, PREVIEW_MS);
    saveMoodChoice(theme, { fixed: mood });
    refreshFigures();
  },
  sens(theme, sens) {
    theme.cfg().sens = sens;
    app.save();
    theme.recompute(true);
    refreshFigures();
  },
  power(theme, power) {
    theme.cfg().power = power;
    app.save();
    theme.apply();
  },
};
