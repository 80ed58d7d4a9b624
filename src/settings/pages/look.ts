/** The settings page for the theme, the language, the time zone and the scale. */
import { app } from '../../app/app';
import {
  renderSettingContentRow,
  renderSettingCard,
  renderSettingColumns,
  renderClickableSettingRow,
  renderSettingRow,
} from '../../app/kit/setting-rows';
import { i18n, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { emit } from '../../foundation/bus';
import { html, type Markup } from '../../foundation/text/markup';
import { saveSettings, type SettingsPage } from '../frame/page';
import { joinWithMiddleDots } from '../texts';
import { listTimeZoneOptions } from './time-zones';
import './pages.css';
import { openLanguageMenu } from '../../foundation/ui/menus/language-menu';
import { renderSegmentedControl, renderLanguageButton } from '../../foundation/ui/choices';

const THEMES = [
  ['dark', 'Тёмная', 'moon', '#060D1D', '#0F1D39'],
  ['light', 'Светлая', 'sun', '#EEF2F8', '#FFFFFF'],
  ['system', 'Системная', 'phone', '#060D1D', '#EEF2F8'],
] as const;

const SCALES = [0.9, 1, 1.1].map((scale) => [scale, `${Math.round(scale * 100)}%`] as const);

function renderThemeRow(chosen: string): Markup {
  const tiles = THEMES.map(
    ([theme, name, sign, ground, pane]) =>
      html`<button type="button" data-themeset="${theme}" aria-pressed="${String(theme === chosen)}">
        <span class="theme-sample" style="--ground:${ground};--pane-sample:${pane}"></span><span class="theme-name">${icon(sign)}<span>${T(name)}</span></span></button>`,
  );
  const night =
    app.skin().id === 'wallst' &&
    T('В «Уолл-стрит 1930» тёмная тема — ночной выпуск газеты: та же вёрстка светлой краской на тёмной бумаге.');
  return renderSettingContentRow(
    html`<span class="setting-t"><b>${T('Тема')}</b></span><div class="theme-tiles" role="group">${tiles}</div>${night && html`<p class="hint">${night}</p>`}`,
    'theme',
  );
}

function renderSkinRow(): Markup {
  const skin = app.skin();
  const layer = app.mood();
  const mode = layer?.NAMES?.[layer.mode?.() ?? ''];
  const lead = html`<span class="skin-sample" style="background:${skin.colors[0]}">${skin.thumb()}</span>`;
  const note = joinWithMiddleDots(T(skin.name), mode && T(mode));
  return renderClickableSettingRow({ key: 'skins', lead, title: T('Кастомные темы'), note }, html`data-s="themes"`);
}

function renderTimeZoneRow(chosen: string): Markup {
  const title = T('Часовой пояс');
  const note = T('Время на графиках, в лентах и сделках. Дни дневника закрываются по часам устройства.');
  const options = listTimeZoneOptions(chosen, Date.now()).map(
    ([zone, label]) => html`<option value="${zone}" ${zone === chosen && html`selected`}>${label}</option>`,
  );
  return renderSettingContentRow(
    html`<span class="setting-t"><b>${title}</b><small>${note}</small></span>
      <span class="in"><select id="tz-sel" aria-label="${title}">${options}</select>${icon('chevD')}</span>`,
    'tz',
  );
}

export const appearanceSettingsPage: SettingsPage = {
  renderMarkup: ({ theme, lang, tz, uiScale }) =>
    renderSettingColumns(
      [renderSettingCard({}, [renderThemeRow(theme), renderSkinRow()])],
      [
        renderSettingCard({}, [
          renderSettingRow({ key: 'lang', title: T('Язык') }, renderLanguageButton(lang, 'lang')),
          renderTimeZoneRow(tz ?? ''),
          renderSettingRow(
            { key: 'scale', title: T('Масштаб интерфейса') },
            renderSegmentedControl(SCALES, uiScale || 1, 'scale'),
          ),
        ]),
      ],
    ),
  clickHandlers: {
    themeset(theme) {
      saveSettings({ theme });
      app.applyTheme();
    },
    langpick: (_, button) => openLanguageMenu(button, i18n.lang, app.setLanguage),
    scale(scale) {
      saveSettings({ uiScale: Number(scale) });
      app.applySettings();
      app.rerender();
    },
  },
  actions: { themes: () => app.go('themes', { dir: 1 }) },
  onFieldEntered(field) {
    if (!(field instanceof HTMLSelectElement)) return;
    saveSettings({ tz: field.value }, T('Часовой пояс: {z}', { z: field.selectedOptions[0]?.text }));
    emit('tz');
  },
};
