import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { Category } from '../../diary/types';
import { sanitizeColor, renderColorSwatch } from '../../foundation/pictures/colors';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { calculateCategoryValueInDollars, isCashFundCategory, getOverviewCardCategory } from './category-value';
import { vibrate } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

function renderCategoryRow(category: Category, index: number, isSelected: boolean): Markup {
  const { live } = app;
  return html`<button type="button" class="row pick" data-pick="${index}" aria-pressed="${String(isSelected)}">${renderColorSwatch(sanitizeColor(category.color))}
    <span class="ell">${T(category.name)}</span><span class="num">${live && vc.money(calculateCategoryValueInDollars(category, live), live)}</span>${isSelected ? icon('check') : html`<i></i>`}</button>`;
}

/**
 * Opens a sheet in which the user selects the category for the overview's card. `onChange` is called after the choice.
 */
export function openCategoryPicker(onChange: () => void): void {
  const categories = engine.get()?.categories ?? [];
  const selectedName = getOverviewCardCategory().name;
  const sheet = openSheet({
    title: T('Карточка в «Обзоре»'),
    body: html`<p class="sub">${T('Какую категорию показывать рядом с доходностью.')}</p>
      <div class="rows picks">${categories.map((category, i) => renderCategoryRow(category, i, category.name === selectedName))}</div>`,
  });
  sheet.body.addEventListener('click', (event) => {
    const button = findClosestTarget(event, '[data-pick]');
    const category = categories[Number(button?.dataset['pick'])];
    const settings = engine.get()?.settings;
    if (!category || !settings) return;
    settings.kpiCat = isCashFundCategory(category) ? null : category.name;
    app.save();
    sheet.close();
    vibrate();
    onChange();
  });
}
