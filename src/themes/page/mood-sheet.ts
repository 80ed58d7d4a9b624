/** A sheet with the current mood and the list of all five, each with the range of today's change that brings it. */
import { app } from '../../app/app';
import { renderSettingRow } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { formatPercent } from '../../foundation/text/numbers';
import { isMoodMatchingChange, isMood, type Mood } from '../mood/moods';
import {
  getDisplayedTodayChange,
  saveMoodChoice,
  isMoodFixed,
  renderMoodIcon,
  type MoodTheme,
  getMoodTheme,
  renderMoodSourceChoice,
  startMoodPreview,
} from './mood-choice';
import { getThemeSection } from './sections';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { vibrate } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';

const PREVIEW_MS = 10_000;

function renderMoodButton(theme: MoodTheme, mood: Mood): Markup {
  const { sens, fixed } = theme.cfg();
  const marked = mood === (isMoodFixed(theme) ? fixed : theme.mode());
  return html`<button type="button" class="th-tile" data-th-pick="${mood}" aria-pressed="${String(marked)}">${theme.icon(mood, `s${mood}`)}
    <span class="setting-t"><b>${T(theme.NAMES[mood])}</b><small>${T(theme.DESC[mood])}</small></span>
    ${!isMoodFixed(theme) && html`<span class="hint num">${theme.rangeText(mood, sens)}</span>`}</button>`;
}

function renderMoodSheet(theme: MoodTheme): Markup {
  const mood = theme.mode();
  const own = isMoodFixed(theme);
  const ret = getDisplayedTodayChange();
  const told = !own && ret !== null && isMoodMatchingChange(mood, ret);
  const day = told ? `${T('Портфель {p} за день', { p: formatPercent(ret) })} · ` : '';
  const note = own
    ? T('Выбранное настроение остаётся, что бы ни делал рынок.')
    : T('Нажмите, чтобы посмотреть настроение на экране.');
  const hero = renderSettingRow({
    lead: renderMoodIcon(theme, 'sheet'),
    title: T(theme.NAMES[mood]),
    note: day + T(theme.DESC[mood]),
  });
  return html`<div class="th-scale">${hero}${renderMoodSourceChoice(theme)}${theme.MODES.map((each) => renderMoodButton(theme, each))}<p class="hint">${note}</p></div>`;
}

export function openMoodSheet(): void {
  const theme = getMoodTheme();
  if (!theme) return;
  const sheet = openSheet({
    title: T(getThemeSection(app.skin().id).moodSheetTitle ?? 'Погода на рынке'),
    buttons: [
      {
        text: T('Настройки'),
        icon: 'settings',
        onClick() {
          sheet.close();
          app.go('themes');
        },
      },
      { text: T('Готово'), cls: 'primary', onClick: () => sheet.close() },
    ],
  });
  reconcileHtml(sheet.body, renderMoodSheet(theme));
  sheet.body.addEventListener('click', ({ target }) => {
    const { thSrc, thPick } = (target instanceof Element && target.closest('button')?.dataset) || {};
    if (thSrc) saveMoodChoice(theme, { src: thSrc });
    else if (!isMood(thPick)) return;
    else if (isMoodFixed(theme)) {
      saveMoodChoice(theme, { fixed: thPick });
      vibrate();
    } else {
      sheet.close();
      startMoodPreview(theme, thPick, PREVIEW_MS);
    }
    reconcileHtml(sheet.body, renderMoodSheet(theme));
  });
}
