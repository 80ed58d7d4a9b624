/** Opens the menu in which the user marks a favourite with a colour. */
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { closeMenuAndRestoreFocus } from '../../foundation/ui/menus/menus';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { openSmallMenu } from '../kit/small-menu';
import { setFavouriteColour } from './changes';
import { FAVOURITE_COLOURS } from './favourites-model';
import { findFavouriteById } from './favourites-store';
import { vibrate } from '../../foundation/ui/elements';

export function openFavouriteColourMenu(favouriteId: string, anchor: HTMLElement): void {
  const item = findFavouriteById(favouriteId)?.item;
  if (!item) return;
  const swatches = FAVOURITE_COLOURS.map(
    ([name, colour, label]) =>
      html`<button type="button" role="menuitemradio" aria-checked="${String(name === item.mark)}" value="${name}" style="--c:${colour}" aria-label="${T(label)}" title="${T(label)}"></button>`,
  );
  const clear = item.mark && html`<button type="button" class="vm-item" role="menuitem">${T('Убрать метку')}</button>`;
  const content = html`<p class="term-menu-t">${T('Цветная метка')}</p><div class="wl-swatches">${swatches}</div>${clear}`;
  const menu = openSmallMenu(anchor, { cls: 'wl-marks', content });
  menu?.element.addEventListener('click', (event) => {
    const button = findClosestTarget(event, 'button');
    if (!button) return;
    vibrate();
    closeMenuAndRestoreFocus(anchor, menu.element, menu.close);
    setFavouriteColour(favouriteId, button.getAttribute('value'));
  });
}
