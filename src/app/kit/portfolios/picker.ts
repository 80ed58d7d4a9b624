import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html } from '../../../foundation/text/markup';
import { createDialog } from './new-portfolio';
import { rowsHtml } from './rows';
import { open } from '../../../diary/portfolios/switch-portfolio';
import { haptic } from '../../../foundation/ui/elements';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { findClosestTarget } from '../../../foundation/ui/click-delegation';

/** Opens the sheet in which the user switches to another portfolio or creates one. */
export function pickerSheet(): void {
  const sheet = openSheet({
    title: T('Портфели'),
    body: html`<div class="pf-list">${rowsHtml()}</div>
      <button type="button" class="btn pf-new" data-pfnew>${icon('plus')}${T('Новый портфель')}</button>`,
  });
  sheet.body.addEventListener('click', (event) => {
    const pressed = findClosestTarget(event, '[data-pfopen], [data-pfnew]');
    if (!pressed) return;
    haptic();
    sheet.close();
    if (pressed.dataset['pfopen'] === undefined) createDialog();
    else open(pressed.dataset['pfopen']);
  });
}
