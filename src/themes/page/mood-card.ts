/**
 * The settings of a theme with a mood: the mood now, the theme's own controls, then the mood's source, the sensitivity
 * and the strength of the animation.
 */
import { app } from '../../app/app';
import { settingContentRow, settingRow } from '../../app/kit/setting-rows';
import { shy } from '../../app/kit/soft-hyphens';
import { T } from '../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { pct } from '../../foundation/text/numbers';
import { goesWith, isMood } from '../mood/moods';
import { liveRefresh, reducedWarning, segments } from './controls';
import { changeNow, choose, isOwn, moodNow, type MoodTheme, sourceChoice, startPreview } from './mood-choice';
import type { Section } from './sections';
import { haptic } from '../../foundation/ui/elements';
import { lowGpu } from '../../foundation/ui/motion/gpu';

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

/** Explains where the current mood comes from. */
function why(theme: MoodTheme): MarkupPart {
  const ret = changeNow();
  if (theme.state().preview) return T('Предпросмотр — через несколько секунд вернётся настроение');
  if (isOwn(theme)) return T('Своё настроение — рынок на него не влияет');
  if (ret === null) return T('Настроение появится, когда загрузятся котировки');
  return goesWith(theme.mode(), ret) && T('Портфель {p} за день · меняется вместе с рынком', { p: pct(ret) });
}

function moods(theme: MoodTheme): Markup {
  const own = isOwn(theme);
  const active = own ? theme.cfg().fixed : theme.state().preview;
  const buttons = theme.MODES.toReversed().map(
    (mood) =>
      html`<button type="button" class="th-tile" data-th-pick="${mood}" aria-pressed="${String(mood === active)}">${theme.icon(mood, `p${mood}`)}<span>${shy(T(theme.NAMES[mood]), 7)}</span></button>`,
  );
  const note = own
    ? T('Нажмите на настроение — оно останется, что бы ни делал рынок.')
    : T('Нажмите, чтобы посмотреть. Настроение меняется по изменению портфеля за день.');
  return settingContentRow(
    html`<div class="th-line"><span class="setting-t"><b>${T('Настроение')}</b></span>${sourceChoice(theme)}</div>
      <div class="th-moods" role="group">${buttons}</div><p class="hint">${note}</p>`,
  );
}

function animationNote(theme: MoodTheme): MarkupPart {
  if (theme.cfg().power === 'off') return null;
  if (theme.state().reduced) return reducedWarning();
  return lowGpu && T('Видеокарта не используется — анимация облегчена. На слабом компьютере её можно выключить.');
}

export function moodCard(theme: MoodTheme, { controls, still }: Section): Markup {
  const title = T('Сейчас: {w}', { w: T(theme.NAMES[theme.mode()]) });
  return html`${[
    settingRow({ lead: moodNow(theme, 'atm'), title, note: why(theme) }),
    controls.map((control) => control.markup(theme)),
    moods(theme),
    !isOwn(theme) &&
      settingRow({ title: T('Чувствительность к рынку') }, segments(theme, 'sens', SENSITIVITIES, 'normal')),
    !still &&
      settingRow({ title: T('Анимация'), note: animationNote(theme) }, segments(theme, 'power', POWERS, 'normal')),
  ]}`;
}

/** What a click does, by the name after `data-th-` in the element's attribute. */
export const MOOD_PRESSES: Record<string, (theme: MoodTheme, value: string) => void> = {
  src(theme, src) {
    choose(theme, { src });
    liveRefresh();
  },
  pick(theme, mood) {
    if (!isMood(mood)) return;
    haptic();
    if (!isOwn(theme)) return startPreview(theme, mood, PREVIEW_MS);
    choose(theme, { fixed: mood });
    liveRefresh();
  },
  sens(theme, sens) {
    theme.cfg().sens = sens;
    app.save();
    theme.recompute(true);
    liveRefresh();
  },
  power(theme, power) {
    theme.cfg().power = power;
    app.save();
    theme.apply();
  },
};
