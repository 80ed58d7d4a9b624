/**
 * The layer that shows the setup: the theme's background picture with the app's name, and a card with the current step.
 */
import { app } from '../../app/app';
import { NumberFields } from '../../forms/fields/number-field';
import { T } from '../../foundation/i18n';
import { off, on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { getCategoryRowName } from './category-rows';
import { assetsStep } from './steps/assets-step';
import { categoriesStep } from './steps/categories-step';
import { doneStep } from './steps/done-step';
import { importStep, startStep } from './steps/start-step';
import { appearanceStep } from './steps/appearance-step';
import { planStep } from './steps/plan-step';
import { getSetupStepIndex, type SetupStep, type SetupStepId, SETUP_STEPS, SetupWizard } from './setup-wizard';
import './setup.css';
import { vibrate, $$, createElementFromMarkup, $ } from '../../foundation/ui/elements';
import { focusDialog } from '../../foundation/ui/focus';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';

const STEP_SCREENS: Readonly<Record<SetupStepId, SetupStep>> = {
  start: startStep,
  import: importStep,
  hello: appearanceStep,
  cats: categoriesStep,
  plan: planStep,
  assets: assetsStep,
  done: doneStep,
};
const FADE_OUT_MS = 320;

async function confirmSkip(wizard: SetupWizard): Promise<void> {
  const explanation = T('Категории, план и активы можно добавить позже: «Портфель» и «Операции».');
  if (!(await askToConfirm(T('Пропустить настройку?'), explanation, T('Пропустить'))) || wizard.isClosed) return;
  if (wizard.step === 'cats') wizard.saveRows();
  wizard.frame.close();
}

/** The click handlers of buttons that appear in several steps of the setup. A step can replace them with its own. */
const COMMON_HANDLERS: NonNullable<SetupStep['handlers']> = {
  next: (wizard) => wizard.goToNext(),
  previous: (wizard) => wizard.saveAndGoBack(),
  skip: (wizard) => void confirmSkip(wizard),
  restore: () => QZ.forms?.restoreBackup?.(),
};

function renderTopBar({ step, hidesSkip }: SetupWizard): Markup | null {
  const stepIndex = getSetupStepIndex(step);
  if (stepIndex < 0) return null;
  const dots = SETUP_STEPS.slice(0, -1).map(
    (_, dotIndex) => html`<i class="${dotIndex < stepIndex && 'done'} ${dotIndex === stepIndex && 'on'}"></i>`,
  );
  return html`<span class="setup-dots" aria-hidden="true">${dots}</span>
    <button type="button" class="btn plain sm" data-do="skip" ${(hidesSkip || step === 'done') && html`hidden`}>${T('Пропустить')}</button>`;
}

function renderOverlay(wizard: SetupWizard, logo: Markup): Markup {
  const screen = STEP_SCREENS[wizard.step];
  const [title, subtitle] = screen.getIntro?.() ?? [
    'Jovimar',
    T(
      'Дневник инвестора: портфель по категориям, план распределения, сделки, аналитика и котировки в реальном времени.',
    ),
  ];
  return html`<header class="setup-hero">${logo}<h1 class="title">${title}</h1><p>${subtitle}</p></header>
    <section class="setup-win"><div class="setup-top">${renderTopBar(wizard)}</div>
      <div class="setup-body" data-step="${wizard.step}">${screen.renderBody(wizard)}</div><div class="setup-foot">${screen.renderFooter?.()}</div></section>`;
}

/** Excludes the app behind the setup from keyboard focus and from screen readers, or includes it again. */
function setAppInert(isInert: boolean): void {
  $('#app')?.toggleAttribute('inert', isInert);
}

export class SetupOverlay {
  readonly wizard: SetupWizard;
  private readonly root = createElementFromMarkup(
    html`<div class="setup no-swipe" tabindex="-1" role="region" aria-label="Jovimar"></div>`,
  );
  /**
   * The logo is cached, because each new rendering gets new element IDs and would be drawn again at every key press.
   */
  private logo = { skin: '', markup: html`` };
  private readonly refresh = (): void => this.draw();

  constructor(step: SetupStepId, hidesSkip: boolean, close: () => void) {
    const { root } = this;
    const numbers = new NumberFields(root, (field) => {
      this.wizard.saveTypedShare(field);
      this.draw();
    });
    this.wizard = new SetupWizard(step, hidesSkip, { numbers, draw: () => this.draw(), close });
    root.addEventListener('click', (event) => this.handleClick(event));
    root.addEventListener('input', ({ target }) => this.updateCategoryName(target as HTMLInputElement));
    root.addEventListener('change', () => {
      this.wizard.refreshShareFields();
      this.draw();
    });
    document.body.append(root);
    setAppInert(true);
    // The settings of the server's owner may arrive after the setup has opened, and may change the theme.
    on('cond', this.refresh);
    this.draw();
    requestAnimationFrame(() => root.classList.toggle('show', !this.wizard.isClosed));
  }

  /**
   * Draws the current step of the setup. Existing elements are updated instead of replaced, because the user may be
   * clicking or focusing one of them.
   */
  draw(): void {
    const { root, wizard } = this;
    if (wizard.isClosed) return;
    if (this.logo.skin !== app.skin().id) this.logo = { skin: app.skin().id, markup: app.logo() };
    wizard.frame.numbers.draw(renderOverlay(wizard, this.logo.markup));
    for (const input of $$<HTMLInputElement>('[data-row]', root)) {
      const row = wizard.rows[Number(input.dataset['row'])];
      if (row && input.value !== getCategoryRowName(row)) input.value = getCategoryRowName(row);
    }
    if (root.dataset['at'] === wizard.step) return;
    root.dataset['at'] = wizard.step;
    root.scrollTop = 0;
    // If the focused button was removed together with the previous step, the browser has moved the focus to the body.
    if (document.activeElement === document.body) focusDialog(root);
  }

  remove(): void {
    this.wizard.isClosed = true;
    off('cond', this.refresh);
    this.root.classList.remove('show');
    setAppInert(false);
    setTimeout(() => this.root.remove(), FADE_OUT_MS);
  }

  private handleClick({ target }: Event): void {
    const { wizard } = this;
    const button = (target as Element).closest('button');
    const action = button?.closest<HTMLElement>('[data-do]')?.dataset['do'];
    if (!button || !action || wizard.isClosed) return;
    vibrate();
    (STEP_SCREENS[wizard.step].handlers?.[action] ?? COMMON_HANDLERS[action])?.(
      wizard,
      button.dataset['of'] ?? '',
      button,
    );
    this.draw();
  }

  private updateCategoryName({ dataset, value }: HTMLInputElement): void {
    const row = 'row' in dataset ? this.wizard.rows[Number(dataset['row'])] : undefined;
    if (row) row.typed = value;
  }
}
