/** The themes page: the gallery of themes, and the settings of the active one. */
import { app } from '../../app/app';
import { settingContentRow, settingCard } from '../../app/kit/setting-rows';
import { views } from '../../app/views';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { reducedWarning } from './controls';
import { gallery, wear } from './gallery';
import { MOOD_PRESSES, moodCard } from './mood-card';
import { changeNow, moodTheme } from './mood-choice';
import { weatherSheet } from './mood-sheet';
import { sectionOf } from './sections';
import './themes.css';
import { $, setHtml } from '../../foundation/ui/elements';
import { renew } from '../../foundation/ui/reconcile-html';

let shown: HTMLElement | null = null;
/** Whether the settings were drawn before today's change was known. */
let awaitsDay = false;

function seasonCard(): Markup | null {
  const layer = QZ.seasonFx;
  const { id } = app.skin();
  if (!layer?.IDS.some((season) => season === id)) return null;
  const { on, reduced } = layer.state();
  const note = html`<p class="hint">${T('Сезонная тема меняется сама: весна, лето, осень и зима — по решению команды Jovimar.')}</p>`;
  const warning = on && reduced && html`<p class="hint">${reducedWarning()}</p>`;
  return html`${sectionOf(id).controls.map((control) => control.markup(layer))}${settingContentRow(html`${note}${warning}`)}`;
}

function drawSettings(): void {
  if (!shown) return;
  const { id, name } = app.skin();
  const theme = moodTheme();
  awaitsDay = changeNow() === null;
  const rows = theme ? moodCard(theme, sectionOf(id)) : seasonCard();
  const card = rows && settingCard({ title: T('Настройки темы «{n}»', { n: T(name) }) }, rows);
  renew($('#th-settings', shown), html`${card}`);
  for (const control of sectionOf(id).controls) control.drawn?.(shown);
}

function press({ target }: Event): void {
  const button = target instanceof Element ? target.closest('button') : null;
  const valueOf = (field: string): string | null => button?.getAttribute(`data-th-${field}`) ?? null;
  const skin = valueOf('skin');
  if (skin) return wear(skin);
  const theme = moodTheme();
  const tuned = theme ?? QZ.seasonFx;
  for (const control of sectionOf(app.skin().id).controls) {
    const value = valueOf(control.field);
    if (value === null || !tuned) continue;
    control.press(tuned, value);
    app.save();
  }
  for (const [field, answer] of Object.entries(MOOD_PRESSES)) {
    const value = valueOf(field);
    if (value && theme) answer(theme, value);
  }
  drawSettings();
}

views['themes'] = {
  render(host) {
    shown = host;
    const skins = settingCard({ title: T('Выберите тему') }, settingContentRow(gallery()));
    setHtml(
      host,
      html`<div class="th-page"><div class="win">${skins}</div><div class="win" id="th-settings"></div></div>`,
    );
    // An image that fails to load is removed, and the theme's own colour shows. Its "error" event doesn't bubble, so it
    // is caught on the way down.
    $('.th-gallery', host)?.addEventListener('error', ({ target }) => (target as Element).remove(), true);
    drawSettings();
    host.addEventListener('click', press);
  },
  // The settings are drawn again when the mood changes, not with every price. Only an unknown change of today is waited
  // for.
  update() {
    if (awaitsDay && changeNow() !== null) drawSettings();
  },
  destroy() {
    shown?.removeEventListener('click', press);
    shown = null;
  },
};

QZ.on('weather', drawSettings);
export const themeForms = { weatherSheet };

QZ.forms = Object.assign(QZ.forms ?? {}, themeForms);
