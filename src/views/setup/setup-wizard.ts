/** The state of the setup: the current step, what the user has entered, and the navigation between steps. */
import { app } from '../../app/app';
import { ensureExchangeRate } from '../../app/rates/fx-rates';
import { engine } from '../../diary/engine';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import type { Operation } from '../../diary/types';
import { findAmountAmbiguityOrCurrencyError } from '../../forms/fields/form-editor';
import type { NumberField, NumberFields } from '../../forms/fields/number-field';
import { createNumberFormatter } from '../../forms/fields/number-format';
import { T } from '../../foundation/i18n';
import type { Markup, MarkupPart } from '../../foundation/text/markup';
import { formatWeightAsPercentNumber } from '../../foundation/text/numbers';
import { STARTING_CASH_ASSET, replaceStartingDeposit } from './starting-deposit';
import {
  saveCategoryRows,
  findUsedCategoryNames,
  type SetupCategoryRow,
  createCategoryRowsFromDiary,
} from './category-rows';
import { isPlanCompleteOrEmpty, convertPercentToWeight } from './planned-weights';
import { toast } from '../../foundation/ui/toasts';
import { sum } from '../../foundation/lists';

/** The main steps of the setup in their order. The step "plan" is skipped if categories are turned off. */
export const SETUP_STEPS = ['hello', 'cats', 'plan', 'assets', 'done'] as const;
/** The steps "start" and "import" come before those in `SETUP_STEPS`. */
export type SetupStepId = 'start' | 'import' | (typeof SETUP_STEPS)[number];

/**
 * The content of one step. `handlers` contains the click handlers by the `data-do` attribute of their buttons. A
 * handler receives the value of the button's `data-of` attribute.
 */
export interface SetupStep {
  /** Returns the step's own title and subtitle, which are shown instead of the app's name and description. */
  getIntro?(): readonly [title: string, line: string];
  renderBody(wizard: SetupWizard): MarkupPart;
  renderFooter?(): Markup;
  handlers?: Readonly<Record<string, (wizard: SetupWizard, value: string, button: HTMLElement) => void>>;
}

/** What the setup needs from the layer that shows it. */
interface WizardFrame {
  numbers: NumberFields;
  draw(): void;
  close(): void;
}

export function getSetupStepIndex(step: SetupStepId): number {
  return SETUP_STEPS.findIndex((one) => one === step);
}

/** Whether the step is shown. The plan is left out if categories are turned off. */
function isStepNeeded(step: SetupStepId): boolean {
  return step !== 'plan' || app.categoriesOn();
}

export class SetupWizard {
  template: string | null = null;
  isServerUnreachable = false;
  isClosed = false;
  readonly cashField: NumberField;
  private editedRows: SetupCategoryRow[] | null = null;
  /** The starting deposit that was saved from the field for cash, or null if there is none. */
  deposit: Operation | null = null;
  private readonly shareFields = new Map<SetupCategoryRow, NumberField>();

  constructor(
    public step: SetupStepId,
    readonly hidesSkip: boolean,
    readonly frame: WizardFrame,
  ) {
    this.cashField = frame.numbers.add(null);
  }

  get rows(): SetupCategoryRow[] {
    return (this.editedRows ??= createCategoryRowsFromDiary(requireOpenDiary()));
  }

  set rows(rows: SetupCategoryRow[]) {
    this.editedRows = rows;
  }

  get plannedTotal(): number {
    return sum(this.rows, ({ plan }) => plan);
  }

  get usedCategories(): Set<string> {
    return findUsedCategoryNames(requireOpenDiary(), engine.allocNow());
  }

  /**
   * Whether the current step is "hello" or one of the steps before it. If data arrives at this point, for example from
   * the cloud, the setup ends.
   */
  get isBeforeFirstStep(): boolean {
    return getSetupStepIndex(this.step) <= 0;
  }

  getShareField(row: SetupCategoryRow): NumberField {
    const field = this.shareFields.get(row) ?? this.frame.numbers.add(row.plan * 100, createNumberFormatter(1));
    this.shareFields.set(row, field);
    return field;
  }

  saveTypedShare(field: NumberField): void {
    for (const [row, shareField] of this.shareFields)
      if (shareField === field) row.plan = convertPercentToWeight(field.value);
  }

  /** Shows the current planned weights in their fields, for example after a typed percentage was limited to 100. */
  refreshShareFields(): void {
    for (const [row, field] of this.shareFields) field.set(row.plan * 100);
  }

  /**
   * Discards the edited rows, because the diary's categories may have been changed outside the setup. The rows are
   * created from the diary again when they are needed.
   */
  resetRows(): void {
    this.editedRows = null;
  }

  /**
   * Saves the edited categories to the diary. Returns a message for the user if a name is missing or used twice,
   * otherwise null.
   */
  saveRows(): string | null {
    if (!app.categoriesOn()) return null;
    const problem = saveCategoryRows(requireOpenDiary(), this.rows, this.usedCategories);
    if (problem) return problem;
    engine.rebuild();
    void app.saveChange();
    return null;
  }

  goTo(step: SetupStepId): void {
    this.step = step;
    if (this.step === 'assets') {
      // The user can add assets in this step and, with them, categories, so the rows of the category steps must be
      // created again afterwards.
      this.resetRows();
      // The step shows the entered amount in the display currency, whose exchange rate may not be loaded yet.
      void ensureExchangeRate(app.displayCur()).then(() => this.frame.draw());
    }
    this.frame.draw();
  }

  goToNext(): void {
    const hasInvalidTotal = this.step === 'plan' && !isPlanCompleteOrEmpty(this.plannedTotal);
    const problem = hasInvalidTotal
      ? T('Сумма долей должна быть 100% (сейчас {p}%)', { p: formatWeightAsPercentNumber(this.plannedTotal) })
      : this.saveStep();
    if (problem) toast(problem, 'err');
    else this.goTo(SETUP_STEPS.slice(getSetupStepIndex(this.step) + 1).find(isStepNeeded) ?? 'done');
  }

  /** Saves the step and goes back. Input that can't be saved yet stays in the fields. */
  saveAndGoBack(): void {
    this.saveStep();
    this.goBack();
  }

  /**
   * The steps before the current one to which the user can go back, in the order of the setup. The list is empty at the
   * last step, because the setup is then complete.
   */
  get previousSteps(): readonly SetupStepId[] {
    if (this.step === 'import') return ['start'];
    return this.step === 'done'
      ? []
      : SETUP_STEPS.slice(0, Math.max(0, getSetupStepIndex(this.step))).filter(isStepNeeded);
  }

  goBack(): void {
    const previousStep = this.previousSteps.at(-1);
    if (previousStep) this.goTo(previousStep);
  }

  private saveStep(): string | null {
    if (this.step === 'cats' || this.step === 'plan') return this.saveRows();
    return this.step === 'assets' ? this.saveDeposit() : null;
  }

  private saveDeposit(): string | null {
    if (this.cashField.isUnreadable)
      return findAmountAmbiguityOrCurrencyError(this.cashField.text, STARTING_CASH_ASSET) ?? T('Укажите сумму числом');
    this.deposit = replaceStartingDeposit(this.cashField.value ?? 0, this.deposit);
    void app.saveChange();
    return null;
  }
}
