import { T } from '../../../foundation/i18n';
import { html } from '../../../foundation/text/markup';
import { saveAnalyticsSetting, getListSetting } from '../parts/card-settings';
import { listCardsInOrder } from './card-order';
import { toggleSwitch, renderToggleSwitch } from '../../../foundation/ui/choices';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { findClosestTarget } from '../../../foundation/ui/click-delegation';

/**
 * Opens the sheet in which the user hides cards or shows them again. A card without data counts as shown, because it
 * appears as soon as it has data.
 */
export function openCardVisibilitySheet(onChange: () => void): void {
  const cards = listCardsInOrder();
  const hidden = new Set(getListSetting('analyticsHidden'));
  const rows = cards.map(({ id, title }) => {
    const name = T(title());
    return html`<div class="set" data-shown="${id}"><span>${name}</span>${renderToggleSwitch(!hidden.has(id), 'flip', name)}</div>`;
  });

  function apply(): void {
    saveAnalyticsSetting('analyticsHidden', [...hidden]);
    sheet.close();
    onChange();
  }

  function reset(): void {
    saveAnalyticsSetting('analyticsOrder', null);
    hidden.clear();
    apply();
  }

  const hint = T('Перетаскивайте графики за значок в заголовке или используйте стрелки. Здесь можно скрыть ненужные.');
  const sheet = openSheet({
    title: T('Графики аналитики'),
    cls: 'an-order',
    body: html`<p class="hint">${hint}</p>${rows}`,
    buttons: [
      { text: T('Сбросить порядок'), onClick: reset },
      { text: T('Готово'), cls: 'primary', onClick: apply },
    ],
  });
  sheet.body.addEventListener('click', (event) => {
    const switchButton = findClosestTarget(event, '[data-flip]');
    const id = switchButton?.parentElement?.dataset['shown'];
    if (!switchButton || !id) return;
    if (toggleSwitch(switchButton)) hidden.delete(id);
    else hidden.add(id);
  });
}
