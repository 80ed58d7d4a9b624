/** A sheet with the current mood and the list of all five, each with the range of today's change that brings it. */
import { app } from '../../app/app';
import { settingRow } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { pct } from '../../foundation/text/numbers';
import { goesWith, isMood, type Mood } from '../mood/moods';
import {
  changeNow,
  choose,
  isOwn,
  moodNow,
  type MoodTheme,
  moodTheme,
  sourceChoice,
  startPreview,
} from './mood-choice';
import { sectionOf } from './sections';
import { renew } from '../../foundation/ui/reconcile-html';
import { haptic } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';

const PREVIEW_MS = 10_000;

function step(theme: MoodTheme, mood: Mood): Markup {
  const { sens, fixed } = theme.cfg();
  const marked = mood === (isOwn(theme) ? fixed : theme.mode());
  return html`<button type="button" class="th-tile" data-th-pick="${mood}" aria-pressed="${String(marked)}">${theme.icon(mood, `s${mood}`)}
    <span class="setting-t"><b>${T(theme.NAMES[mood])}</b><small>${T(theme.DESC[mood])}</small></span>
    ${!isOwn(theme) && html`<span class="hint num">${theme.rangeText(mood, sens)}</span>`}</button>`;
}

function body(theme: MoodTheme): Markup {
  const mood = theme.mode();
  const own = isOwn(theme);
  const ret = changeNow();
  const told = !own && ret !== null && goesWith(mood, ret);
  const day = told ? `${T('Портфель {p} за день', { p: pct(ret) })} · ` : '';
  const note = own
    ? T('Выбранное настроение остаётся, что бы ни делал рынок.')
    : T('Нажмите, чтобы посмотреть настроение на экране.');
  const hero = settingRow({
    lead: moodNow(theme, 'sheet'),
    title: T(theme.NAMES[mood]),
    note: day + T(theme.DESC[mood]),
  });
  return html`<div class="th-scale">${hero}${sourceChoice(theme)}${theme.MODES.map((each) => step(theme, each))}<p class="hint">${note}</p></div>`;
}

export function weatherSheet(): void {
  const theme = moodTheme();
  if (!theme) return;
  const sheet = openSheet({
    title: T(sectionOf(app.skin().id).sheet ?? 'Погода на рынке'),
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
  renew(sheet.body, body(theme));
  sheet.body.addEventListener('click', ({ target }) => {
    const { thSrc, thPick } = (target instanceof Element && target.closest('button')?.dataset) || {};
    if (thSrc) choose(theme, { src: thSrc });
    else if (!isMood(thPick)) return;
    else if (isOwn(theme)) {
      choose(theme, { fixed: thPick });
      haptic();
    } else {
      sheet.close();
      startPreview(theme, thPick, PREVIEW_MS);
    }
    renew(sheet.body, body(theme));
  });
}
