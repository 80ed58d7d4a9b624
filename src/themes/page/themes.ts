/** The themes page: the gallery of themes, and the settings of the active one. */
import { app } from '../../app/app';
import { renderSettingContentRow, renderSettingCard } from '../../app/kit/setting-rows';
import { views } from '../../app/views';
import { T } from '../../foundation/i18n';
import { on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { renderReducedMotionWarning } from './controls';
import { renderThemeGallery, switchTheme } from './gallery';
import { MOOD_CLICK_HANDLERS, renderMoodSettings } from './mood-card';
import { getDisplayedTodayChange, getMoodTheme } from './mood-choice';
import { openMoodSheet } from './mood-sheet';
import { getThemeSection } from './sections';
import './themes.css';
import { $, setHtml } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

let pageElement: HTMLElement | null = null;
/**
 * Whether the settings were drawn before today's change was known. They are then drawn again as soon as it is known.
 */
let isTodayChangeMissing = false;

function renderSeasonSettings(): Markup | null {
  const layer = QZ.seasonFx;
  const { id } = app.skin();
  if (!layer?.IDS.some((season) => season === id)) return null;
  const { on: isOn, reduced } = layer.state();
  const note = html`<p class="hint">${T('Сезонная тема меняется сама: весна, лето, осень и зима — по решению команды Jovimar.')}</p>`;
  const warning = isOn && reduced && html`<p class="hint">${renderReducedMotionWarning()}</p>`;
  return html`${getThemeSection(id).controls.map((control) => control.markup(layer))}${renderSettingContentRow(html`${note}${warning}`)}`;
}

function drawSettings(): void {
  if (!pageElement) return;
  const { id, name } = app.skin();
  const theme = getMoodTheme();
  isTodayChangeMissing = getDisplayedTodayChange() === null;
  const rows = theme ? renderMoodSettings(theme, getThemeSection(id)) : renderSeasonSettings();
  const card = rows && renderSettingCard({ title: T('Настройки темы «{n}»', { n: T(name) }) }, rows);
  reconcileHtml($('#th-settings', pageElement), html`${card}`);
  for (const control of getThemeSection(id).controls) control.onDrawn?.(pageElement);
}

function handleClick({ target }: Event): void {
  const button = target instanceof Element ? target.closest('button') : null;
  const valueOf = (field: string): string | null => button?.getAttribute(`data-th-${field}`) ?? null;
  const skin = valueOf('skin');
  if (skin) return switchTheme(skin);
  const theme = getMoodTheme();
  const tuned = theme ?? QZ.seasonFx;
  for (const control of getThemeSection(app.skin().id).controls) {
    const value = valueOf(control.field);
    if (value === null || !tuned) continue;
    control.onClick(tuned, value);
    app.save();
  }
  for (const [field, answer] of Object.entries(MOOD_CLICK_HANDLERS)) {
    const value = valueOf(field);
    if (value && theme) answer(theme, value);
  }
  drawSettings();
}

views['themes'] = {
  render(host) {
    pageElement = host;
    const skins = renderSettingCard({ title: T('Выберите тему') }, renderSettingContentRow(renderThemeGallery()));
    setHtml(
      host,
      html`<div class="th-page"><div class="win">${skins}</div><div class="win" id="th-settings"></div></div>`,
    );
    // An image that fails to load is removed, so that the theme's own colour shows. The "error" event doesn't bubble,
    // so the listener uses the capture phase.
    $('.th-gallery', host)?.addEventListener('error', ({ target }) => (target as Element).remove(), true);
    drawSettings();
    host.addEventListener('click', handleClick);
  },
  // New prices redraw the settings only if today's change was unknown before. A change of the mood redraws them through
  // the event "weather".
  update() {
    if (isTodayChangeMissing && getDisplayedTodayChange() !== null) drawSettings();
  },
  destroy() {
    pageElement?.removeEventListener('click', handleClick);
    pageElement = null;
  },
};

on('weather', drawSettings);
export const themeForms = { weatherSheet: openMoodSheet };

QZ.forms = Object.assign(QZ.forms ?? {}, themeForms);
