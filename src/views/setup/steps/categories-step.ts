/** The step in which the user chooses categories from a template, creates them, or turns them off. */
import { app } from '../../../app/app';
import { engine } from '../../../diary/engine';
import { requireOpenDiary } from '../../../diary/opening/open-diary';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { sanitizeColor } from '../../../foundation/pictures/colors';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { renderBackAndNextButtons, renderSetupStepButton, renderSetupStepHeading } from '../step-markup';
import {
  createEmptyCategoryRow,
  getNextCategoryColor,
  type SetupCategoryRow,
  createCategoryRowsFromTemplate,
} from '../category-rows';
import { type PortfolioTemplate, PORTFOLIO_TEMPLATES } from '../portfolio-templates';
import type { SetupStep, SetupWizard } from '../setup-wizard';
import { $ } from '../../../foundation/ui/elements';
import { toast } from '../../../foundation/ui/toasts';

function renderOption(
  action: string,
  value: string,
  isSelected: boolean,
  title: string,
  text: string,
  extraContent?: MarkupPart,
): Markup {
  return html`<button type="button" class="setup-option" data-do="${action}" data-of="${value}" aria-pressed="${String(isSelected)}"><b>${title}</b><small>${text}</small>${extraContent}</button>`;
}

/** Renders a bar with the planned shares of the template's categories. */
function renderTemplateShares(template: PortfolioTemplate): Markup {
  const parts = createCategoryRowsFromTemplate(requireOpenDiary(), template).map(
    ({ plan, color }) => html`<i style="flex:${plan || 1};background:${sanitizeColor(color)}"></i>`,
  );
  return html`<span class="setup-mix">${parts}</span>`;
}

function renderCategoryRow({ color, fund }: SetupCategoryRow, index: number): Markup {
  const remove = html`<button type="button" class="icon-btn" data-do="remove" data-of="${index}" aria-label="${T('Удалить')}">${icon('trash')}</button>`;
  return html`<div class="setup-cat"><button type="button" class="setup-color" style="--c:${sanitizeColor(color)}" data-do="color" data-of="${index}" aria-label="${T('Цвет')}"></button>
    <div class="in"><input data-row="${index}" maxlength="40" autocomplete="off" placeholder="${T('Название')}" aria-label="${T('Название')}">${fund && html`<span class="badge">${T('для покупок')}</span>`}</div>${!fund && remove}</div>`;
}

function renderCategories({ rows, template }: SetupWizard): Markup {
  const templates = PORTFOLIO_TEMPLATES.map((one) =>
    renderOption('template', one.id, one.id === template, T(one.name), T(one.desc), renderTemplateShares(one)),
  );
  return html`<p class="setup-text">${T('Разделите портфель на части — так проще держать план. Начните с шаблона или создайте свои. Валютный фонд — деньги для покупок, он есть всегда.')}</p>
    <div class="setup-options">${templates}</div><div class="setup-cats">${rows.map(renderCategoryRow)}</div>
    ${renderSetupStepButton('add', html`${icon('plus')}${T('Добавить категорию')}`, 'sm')}`;
}

export const categoriesStep: SetupStep = {
  renderBody(wizard) {
    const isSelected = app.categoriesOn();
    const listOnlyText = T(
      'Все активы — одним списком, без плана распределения. Включить категории можно в любой момент: «Настройки» → «Портфель».',
    );
    return html`${renderSetupStepHeading(T('Категории портфеля'))}<div class="setup-options">
      ${renderOption('use', 'on', isSelected, T('С категориями и планом'), T('Части портфеля, доли по плану, вкладка «Портфель»'))}
      ${renderOption('use', 'off', !isSelected, T('Просто список активов'), T('Без категорий: вкладка «Портфель» будет скрыта'))}</div>
      ${isSelected ? renderCategories(wizard) : html`<p class="setup-text">${listOnlyText}</p>`}`;
  },
  renderFooter: () => renderBackAndNextButtons(T('Далее')),
  handlers: {
    use: (_, choice) => app.setCategories(choice === 'on', true),
    template(wizard, id) {
      const template = PORTFOLIO_TEMPLATES.find((choice) => choice.id === id);
      if ([...wizard.usedCategories].some((name) => name !== engine.fundName()))
        toast(T('Активы уже разложены по категориям — правьте список ниже'), 'err');
      else if (template)
        Object.assign(wizard, { template: id, rows: createCategoryRowsFromTemplate(requireOpenDiary(), template) });
    },
    color({ rows }, index) {
      const row = rows[Number(index)];
      if (row) row.color = getNextCategoryColor(row.color);
    },
    remove(wizard, index) {
      const storedName = wizard.rows[Number(index)]?.storedName;
      if (storedName && wizard.usedCategories.has(storedName)) toast(T('В категории есть активы'), 'err');
      else Object.assign(wizard, { template: null, rows: wizard.rows.toSpliced(Number(index), 1) });
    },
    add(wizard) {
      const index = Math.max(0, wizard.rows.length - 1);
      wizard.rows.splice(index, 0, createEmptyCategoryRow(wizard.rows));
      wizard.template = null;
      wizard.frame.draw();
      $(`.setup [data-row="${index}"]`)?.focus();
    },
  },
};
