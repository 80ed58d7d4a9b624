import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html } from '../../../foundation/text/markup';
import { openNewPortfolioSheet } from './new-portfolio';
import { renderPortfolioRows } from './rows';
import { openChosenPortfolio } from '../../../diary/portfolios/switch-portfolio';
import { vibrate } from '../../../foundation/ui/elements';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { findClosestTarget } from '../../../foundation/ui/click-delegation';

/** Opens the sheet in which the user switches to another portfolio or creates one. */
export function openPortfolioPicker(): void {
  const sheet = openSheet({
    title: T('Портфели'),
    body: html`<div class="pf-list">${renderPortfolioRows()}</div>
      <button type="button" class="btn pf-new" data-pfnew>${icon('plus')}${T('Новый портфель')}</button>`,
  });
  sheet.body.addEventListener('click', (event) => {
    const pressed = findClosestTarget(event, '[data-pfopen], [data-pfnew]');
    if (!pressed) return;
    vibrate();
    sheet.close();
    if (pressed.dataset['pfopen'] === undefined) openNewPortfolioSheet();
    else openChosenPortfolio(pressed.dataset['pfopen']);
  });
}
