/** The step in which the user sets the planned share of each category. */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { sanitizeColor, colorSwatch } from '../../../foundation/pictures/colors';
import { html, type Markup } from '../../../foundation/text/markup';
import { renderBackAndNext, button, renderHeading } from '../pieces';
import { label, type SetupCategoryRow } from '../rows';
import { isValidTotal, getEvenShare, formatPlanShare, rest, stepPlanShare } from '../shares';
import type { SetupStep, SetupWizard } from '../wizard';
import { toast } from '../../../foundation/ui/toasts';
import { sum } from '../../../foundation/lists';

function line(wizard: SetupWizard, row: SetupCategoryRow, index: number): Markup {
  const color = sanitizeColor(row.color);
  const name = label(row);
  const renderStepperButton = (action: string, iconName: string, label: string): Markup =>
    html`<button type="button" class="icon-btn" data-do="${action}" data-of="${index}" aria-label="${label}">${icon(iconName)}</button>`;
  return html`<div class="setup-share">${colorSwatch(color)}<b class="ell">${name}</b>
    ${renderStepperButton('less', 'minus', '−5%')}${wizard.shareField(row).renderInput({ label: name, unit: '%' })}${renderStepperButton('more', 'plus', '+5%')}
    <span class="setup-bar"><i style="width:${Math.min(100, row.plan * 100)}%;background:${color}"></i></span></div>`;
}

function setShares(wizard: SetupWizard, getShare: (row: SetupCategoryRow, index: number) => number): void {
  for (const [index, row] of wizard.rows.entries()) row.plan = getShare(row, index);
  wizard.showShares();
}

function nudging(steps: number): (wizard: SetupWizard, categoryIndex: string) => void {
  return (wizard, categoryIndex) =>
    setShares(wizard, ({ plan }, index) => (index === Number(categoryIndex) ? stepPlanShare(plan, steps) : plan));
}

export const plan: SetupStep = {
  body: (
    wizard,
  ) => html`${renderHeading(T('План распределения'), T('Какую долю портфеля держать в каждой категории. Приложение покажет отклонение и подскажет, что докупить. План можно оставить пустым и задать позже.'))}
    <div>${wizard.rows.map((row, index) => line(wizard, row, index))}</div>
    <p class="setup-sum ${isValidTotal(wizard.plannedTotal) ? 'good' : 'off'}"><b>${T('Итого')}</b><span class="fig">${formatPlanShare(wizard.plannedTotal)}%</span></p>
    <div class="setup-tools">${button('even', T('Поровну'), 'sm')}${button('rest', T('Остаток — в фонд'), 'sm')}${button('none', T('Без плана'), 'plain sm')}</div>`,
  foot: () => renderBackAndNext(T('Далее')),
  presses: {
    less: nudging(-1),
    more: nudging(1),
    even: (wizard) => setShares(wizard, (_, index) => getEvenShare(index, wizard.rows.length)),
    rest(wizard) {
      const remainingShare = rest(sum(wizard.rows, (row) => (row.fund ? 0 : row.plan)));
      setShares(wizard, (row) => (row.fund ? Math.max(0, remainingShare) : row.plan));
      if (remainingShare < 0) toast(T('Доли без фонда уже больше 100%'), 'err');
    },
    none: (wizard) => setShares(wizard, () => 0),
  },
};
