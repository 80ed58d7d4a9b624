/** The sheets with the short and the full release notes. */
import { isWideScreen } from '../../app/wide';
import { i18n, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { native } from '../../foundation/native';
import { html, type Markup } from '../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../foundation/ui/sheets/sheets';
import { tour } from '../../views/tour/tour';
import { renderAppLogoAndName } from '../app-header';
import { compareVersions } from '../update/versions';
import { collectReleaseNoteLines } from './select-notes';
import { getLatestReleaseNote, findReleaseNote, RELEASE_NOTES, type ReleaseNote } from './notes';
import './notes.css';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { closeTopSheet } from '../../foundation/ui/sheets/stack';
import { formatDate } from '../../foundation/time/date-text';

/** The tour starts after this time, when the closing sheets have disappeared. */
const TOUR_DELAY_MS = 300;

function createCloseButton(text: string): SheetButton {
  return { text, cls: 'primary', onClick: (sheet) => sheet.close() };
}

function renderNote({ v, d, full: all }: ReleaseNote): Markup {
  const sections = all[i18n.base()] ?? [];
  const parts = sections.map(
    ([title, points]) =>
      html`${(sections.length > 1 || title !== v) && html`<h4>${title}</h4>`}<ul>${points.map((point) => html`<li>${point}</li>`)}</ul>`,
  );
  return html`<section class="release"><h3><b class="title">${v}</b><span class="hint">${formatDate(d)}</span></h3>${parts}</section>`;
}

function showTour(): void {
  closeTopSheet();
  closeTopSheet();
  setTimeout(() => tour.start(true), TOUR_DELAY_MS);
}

/** Shows the full notes of `version`, by default the latest, and of all older versions. */
export function openFullReleaseNotes(version?: string): Sheet {
  const first = findReleaseNote(version) ?? getLatestReleaseNote();
  return openSheet({
    title: T('Что изменилось'),
    body: html`${RELEASE_NOTES.filter(({ v }) => compareVersions(v, first.v) <= 0).map(renderNote)}`,
    stack: true,
    buttons: [{ text: T('Показать подсказки'), icon: 'bulb', onClick: showTour }, createCloseButton(T('Закрыть'))],
  });
}

/**
 * Shows the short notes of `version`, by default the latest. If `since` is given, the notes of the versions between
 * `since` and `version` follow.
 */
export function openShortReleaseNotes(version?: string, since = ''): Sheet {
  const shown = findReleaseNote(version) ?? getLatestReleaseNote();
  const lines = collectReleaseNoteLines(RELEASE_NOTES, shown, since, {
    lang: i18n.base(),
    windows: native.desktop,
    wide: isWideScreen(),
  }).map(([sign, text]) => html`<li><span class="setting-sign lit">${icon(sign)}</span>${text}</li>`);
  return openSheet({
    title: T('Что нового в {v}', { v: shown.v }),
    body: html`${renderAppLogoAndName(`Jovimar ${shown.v}`, [formatDate(shown.d)])}<ul class="release-lines">${lines}</ul>`,
    buttons: [
      { text: T('Подробнее'), icon: 'note', onClick: () => openFullReleaseNotes(shown.v) },
      createCloseButton(T('Понятно')),
    ],
  });
}
