/** The step in which the user sets the planned share of each category. */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { sanitizeColor, renderColorSwatch } from '../../../foundation/pictures/colors';
import { html, type Markup } from '../../../foundation/text/markup';
import { formatWeightAsPercentNumber } from '../../../foundation/text/numbers';
import { renderBackAndNextButtons, renderSetupStepButton, renderSetupStepHeading } from '../step-markup';
import { getCategoryRowName, type SetupCategoryRow } from '../category-rows';
import {
  isPlanCompleteOrEmpty,
  getEqualWeightFraction,
  getRemainingWeightFraction,
  changeWeightFractionBySteps,
} from '../planned-weights';
import type { SetupStep, SetupWizard } from '../setup-wizard';
import { toast } from '../../../foundation/ui/toasts';
import { sum } from '../../../foundation/lists';

function renderShareRow(wizard: SetupWizard, row: SetupCategoryRow, index: number): Markup {
  const color = sanitizeColor(row.color);
  const name = getCategoryRowName(row);
  const renderStepperButton = (action: string, iconName: string, label: string): Markup =>
    html`<button type="button" class="icon-btn" data-do="${action}" data-of="${index}" aria-label="${label}">${icon(iconName)}</button>`;
  return html`<div class="setup-share">${renderColorSwatch(color)}<b class="ell">${name}</b>
    ${renderStepperButton('less', 'minus', '−5%')}${wizard.getShareField(row).renderInput({ label: name, unit: '%' })}${renderStepperButton('more', 'plus', '+5%')}
    <span class="setup-bar"><i style="width:${Math.min(100, row.plan * 100)}%;background:${color}"></i></span></div>`;
}

function setPlanShares(wizard: SetupWizard, getShare: (row: SetupCategoryRow, index: number) => number): void {
  for (const [index, row] of wizard.rows.entries()) row.plan = getShare(row, index);
  wizard.refreshShareFields();
}

function createShareStepper(steps: number): (wizard: SetupWizard, categoryIndex: string) => void {
  return (wizard, categoryIndex) =>
    setPlanShares(wizard, ({ plan }, index) =>
      index === Number(categoryIndex) ? changeWeightFractionBySteps(plan, steps) : plan,
    );
}

export const planStep: SetupStep = {
  renderBody: (
    wizard,
  ) => html`${renderSetupStepHeading(T('План распределения'), T('Какую долю портфеля держать в каждой категории. Приложение покажет отклонение и подскажет, что докупить. План можно оставить пустым и задать позже.'))}
    <div>${wizard.rows.map((row, index) => renderShareRow(wizard, row, index))}</div>
    <p class="setup-sum ${isPlanCompleteOrEmpty(wizard.plannedTotal) ? 'good' : 'off'}"><b>${T('Итого')}</b><span class="fig">${formatWeightAsPercentNumber(wizard.plannedTotal)}%</span></p>
    <div class="setup-tools">${renderSetupStepButton('even', T('Поровну'), 'sm')}${renderSetupStepButton('rest', T('Остаток — в фонд'), 'sm')}${renderSetupStepButton('none', T('Без плана'), 'plain sm')}</div>`,
  renderFooter: () => renderBackAndNextButtons(T('Далее')),
  handlers: {
    less: createShareStepper(-1),
    more: createShareStepper(1),
    even: (wizard) => setPlanShares(wizard, (_, index) => getEqualWeightFraction(index, wizard.rows.length)),
    rest(wizard) {
      const remainingShare = getRemainingWeightFraction(sum(wizard.rows, (row) => (row.fund ? 0 : row.plan)));
      setPlanShares(wizard, (row) => (row.fund ? Math.max(0, remainingShare) : row.plan));
      if (remainingShare < 0) toast(T('Доли без фонда уже больше 100%'), 'err');
    },
    none: (wizard) => setPlanShares(wizard, () => 0),
  },
};
