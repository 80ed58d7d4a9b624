/** The themes that this account may use, each with its picture. */
import { app } from '../../app/app';
import type { Skin } from '../../app/appearance/skins';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { vibrate } from '../../foundation/ui/elements';

function renderTileLabel({ id, season }: Skin): MarkupPart {
  if (QZ.cond?.shownToUser(`theme:${id}`) === false)
    return html`<span class="th-label">${icon('eyeOff')}${T('Скрыта от пользователей')}</span>`;
  return season && html`<span class="th-label">${T('Сезонная')}</span>`;
}

function renderThemeTile(skin: Skin): Markup {
  const worn = skin.id === app.skin().id;
  return html`<button type="button" class="th-tile th-skin" data-th-skin="${skin.id}" aria-pressed="${String(worn)}">
    <span class="th-picture" style="background:${skin.colors[0]}">${skin.thumb()}${renderTileLabel(skin)}${worn && html`<span class="th-check">${icon('check')}</span>`}</span>
    <span class="setting-t"><b>${T(skin.name)}</b><small>${T(skin.desc)}</small></span></button>`;
}

/** Returns a notice if the chosen theme isn't available now and the standard theme replaces it; otherwise null. */
function renderUnavailableNotice(): MarkupPart {
  const { id, name } = app.chosenSkin();
  if (QZ.cond?.skinVisible(id) !== false) return null;
  const text = T(
    'Тема «{n}» сейчас недоступна, поэтому включена «Стандартная». Когда тема вернётся, она включится сама.',
    {
      n: T(name),
    },
  );
  return html`<p class="warnbox">${icon('eyeOff')}${text}</p>`;
}

export function renderThemeGallery(): Markup {
  return html`<div class="th-gallery">${app.skinsShown().map(renderThemeTile)}</div>
    <p class="hint">${T('Тема меняет оформление всего приложения. Светлая и тёмная — в «Настройках».')}</p>${renderUnavailableNotice()}`;
}

/** Switches to a theme, unless it is already chosen and shown. */
export function switchTheme(id: string): void {
  if (app.chosenSkin().id === id && app.skin().id === id) return;
  if (app.setSkin(id)) vibrate();
}
