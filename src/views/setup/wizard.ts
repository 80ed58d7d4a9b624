/** The state of the setup: the current step, what the user has entered, and the navigation between steps. */
import { app } from '../../app/app';
import { ensureRate } from '../../app/rates/fx-rates';
import { engine } from '../../diary/engine';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import type { Operation } from '../../diary/types';
import { validateTypedCurrency } from '../../forms/fields/editor';
import type { NumberField, NumberFields } from '../../forms/fields/number-field';
import { decimals } from '../../forms/fields/number-format';
import { T } from '../../foundation/i18n';
import type { Markup, MarkupPart } from '../../foundation/text/markup';
import { STARTING_CASH_ASSET, replaceStartingDeposit } from './cash';
import { applyRows, findUsedCategories, type SetupCategoryRow, rowsFromDb } from './rows';
import { isValidTotal, formatPlanShare, parsePlanShare } from './shares';
import { toast } from '../../foundation/ui/toasts';
import { sum } from '../../foundation/lists';

export const STEPS = ['hello', 'cats', 'plan', 'assets', 'done'] as const;
/** The steps "start" and "import" come before the numbered ones. */
export type StepId = 'start' | 'import' | (typeof STEPS)[number];

/**
 * The content of one step. `handlers` has a function for each `data-do` attribute of a button, which receives the value
 * of `data-of`.
 */
export interface SetupStep {
  /** Returns a title and a subtitle that replace the app's name. */
  hero?(): readonly [title: string, line: string];
  body(wizard: SetupWizard): MarkupPart;
  foot?(): Markup;
  presses?: Readonly<Record<string, (wizard: SetupWizard, value: string, button: HTMLElement) => void>>;
}

/** What the setup needs from the layer that shows it. */
interface Frame {
  numbers: NumberFields;
  draw(): void;
  close(): void;
}

export function getStepIndex(step: StepId): number {
  return STEPS.findIndex((one) => one === step);
}

/** Whether the step is shown. The plan is left out if categories are turned off. */
function isTaken(step: StepId): boolean {
  return step !== 'plan' || app.categoriesOn();
}

export class SetupWizard {
  template: string | null = null;
  /** Whether the app's server didn't respond. */
  offline = false;
  closed = false;
  readonly cash: NumberField;
  private edited: SetupCategoryRow[] | null = null;
  /** The starting deposit that was saved from the field for cash. */
  deposit: Operation | null = null;
  private readonly shares = new Map<SetupCategoryRow, NumberField>();

  constructor(
    public step: StepId,
    readonly noSkip: boolean,
    readonly frame: Frame,
  ) {
    this.cash = frame.numbers.add(null);
  }

  get rows(): SetupCategoryRow[] {
    return (this.edited ??= rowsFromDb(requireOpenDiary()));
  }

  set rows(rows: SetupCategoryRow[]) {
    this.edited = rows;
  }

  get plannedTotal(): number {
    return sum(this.rows, ({ plan }) => plan);
  }

  get usedCategories(): Set<string> {
    return findUsedCategories(requireOpenDiary(), engine.allocNow());
  }

  /**
   * Whether the user hasn't entered anything yet. If data arrives at this point, for example from the cloud, the setup
   * ends.
   */
  get isBeforeFirstStep(): boolean {
    return getStepIndex(this.step) <= 0;
  }

  shareField(row: SetupCategoryRow): NumberField {
    const field = this.shares.get(row) ?? this.frame.numbers.add(row.plan * 100, decimals(1));
    this.shares.set(row, field);
    return field;
  }

  typedShare(field: NumberField): void {
    for (const [row, shareField] of this.shares) if (shareField === field) row.plan = parsePlanShare(field.value);
  }

  /** Updates the fields with the current planned shares. */
  showShares(): void {
    for (const [row, field] of this.shares) field.set(row.plan * 100);
  }

  /**
   * Discards the edited rows, because the diary's categories were changed elsewhere. They are created again when they
   * are needed.
   */
  resetRows(): void {
    this.edited = null;
  }

  /** Saves the categories to the diary. Returns a problem as a text for the user, or null. */
  writeRows(): string | null {
    if (!app.categoriesOn()) return null;
    const problem = applyRows(requireOpenDiary(), this.rows, this.usedCategories);
    if (problem) return problem;
    engine.rebuild();
    void app.saveChange();
    return null;
  }

  go(step: StepId): void {
    this.step = step;
    if (this.step === 'assets') {
      // A new asset may create a category.
      this.resetRows();
      // The step shows the entered amount in the display currency, whose exchange rate may not be loaded yet.
      void ensureRate(app.displayCur()).then(() => this.frame.draw());
    }
    this.frame.draw();
  }

  next(): void {
    const hasInvalidTotal = this.step === 'plan' && !isValidTotal(this.plannedTotal);
    const problem = hasInvalidTotal
      ? T('Сумма долей должна быть 100% (сейчас {p}%)', { p: formatPlanShare(this.plannedTotal) })
      : this.write();
    if (problem) toast(problem, 'err');
    else this.go(STEPS.slice(getStepIndex(this.step) + 1).find(isTaken) ?? 'done');
  }

  /** Saves the step and goes back. Input that can't be saved yet stays in the fields. */
  previous(): void {
    this.write();
    this.back();
  }

  /** The steps to which the user can go back. There are none from the last step. */
  get previousSteps(): readonly StepId[] {
    if (this.step === 'import') return ['start'];
    return this.step === 'done' ? [] : STEPS.slice(0, Math.max(0, getStepIndex(this.step))).filter(isTaken);
  }

  back(): void {
    const previousStep = this.previousSteps.at(-1);
    if (previousStep) this.go(previousStep);
  }

  private write(): string | null {
    if (this.step === 'cats' || this.step === 'plan') return this.writeRows();
    return this.step === 'assets' ? this.writeCash() : null;
  }

  private writeCash(): string | null {
    if (this.cash.isUnreadable)
      return validateTypedCurrency(this.cash.text, STARTING_CASH_ASSET) ?? T('Укажите сумму числом');
    this.deposit = replaceStartingDeposit(this.cash.value ?? 0, this.deposit);
    void app.saveChange();
    return null;
  }
}
