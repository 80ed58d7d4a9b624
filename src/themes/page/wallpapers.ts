/**
 * The wallpaper setting of the Petersburg theme: a list that names each tab's wallpaper, or the choice of one wallpaper
 * for all tabs.
 */
import { app } from '../../app/app';
import { renderSettingContentRow } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { parseWall, TAB_WALLS, WALLS } from '../petersburg/walls';
import type { ThemeControl } from './controls';

/**
 * The mood and the settings with which each preview was last painted. A preview is painted again only when they have
 * changed.
 */
const paintedStates = new WeakMap<Element, string>();

function renderWallpapersByTab(): Markup {
  const tabs = new Map<string, string>([
    ...app.tabs().map(([id, name]) => [id, name] as const),
    ['settings', 'Настройки'],
  ]);
  const rows = [...tabs].map(([id, name]) => {
    const wall = WALLS.find(([each]) => each === TAB_WALLS[id]);
    return wall && html`<p><b>${T(name)}</b> · ${T(wall[1])}</p>`;
  });
  return html`<div class="th-tab-walls">${rows}</div>`;
}

function renderWallpaperChoice(chosen: string): Markup {
  const tiles = WALLS.map(
    ([id, name]) =>
      html`<button type="button" class="th-tile" data-th-wall="${id}" aria-pressed="${String(id === chosen)}"><span class="th-picture" data-wthumb="${id}"></span>${T(name)}</button>`,
  );
  return html`<span class="setting-t"><b>${T('Обои')}</b></span><div class="th-walls" role="group">${tiles}</div>`;
}

export const wallpaperControl: ThemeControl = {
  field: 'wall',
  markup() {
    const settings = QZ.spb?.cfg();
    return (
      settings &&
      renderSettingContentRow(
        settings.perTab ? renderWallpapersByTab() : renderWallpaperChoice(parseWall(settings.wall)),
      )
    );
  },
  onClick(theme, wall) {
    Object.assign(theme.cfg(), { wall });
    theme.apply();
  },
  onDrawn(card) {
    const { spb } = QZ;
    if (!spb) return;
    const now = [spb.badgeMode(), spb.cfg().time, spb.cfg().graffiti, app.effectiveTheme()].join();
    for (const place of card.querySelectorAll<HTMLElement>('[data-wthumb]')) {
      if (paintedStates.get(place) !== now)
        place.replaceChildren(spb.thumbWall(place.dataset['wthumb'] ?? '', 120, 64));
      paintedStates.set(place, now);
    }
  },
};
