/** One run of the set-up: where it stands, what has been entered, and the ways from step to step. */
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
/** "start" and "import" stand before the numbered steps. */
export type StepId = 'start' | 'import' | (typeof STEPS)[number];

/** What one step shows, and what its buttons do, by their `data-do`; `data-of` says to what. */
export interface SetupStep {
  /** Stands in the sky, in place of the app's name. */
  hero?(): readonly [title: string, line: string];
  body(wizard: SetupWizard): MarkupPart;
  foot?(): Markup;
  presses?: Readonly<Record<string, (wizard: SetupWizard, of: string, button: HTMLElement) => void>>;
}

/** What a run asks of the layer that shows it. */
interface Frame {
  numbers: NumberFields;
  draw(): void;
  close(): void;
}

export function getStepIndex(step: StepId): number {
  return STEPS.findIndex((one) => one === step);
}

/** Without categories there is no plan. */
function isTaken(step: StepId): boolean {
  return step !== 'plan' || app.categoriesOn();
}

export class SetupWizard {
  template: string | null = null;
  /** The app's server didn't answer. */
  offline = false;
  closed = false;
  readonly cash: NumberField;
  private edited: SetupCategoryRow[] | null = null;
  /** The money of its field, as it is written. */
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

  /** Before the numbered steps have asked anything: data that arrive now end the set-up. */
  get isBeforeFirstStep(): boolean {
    return getStepIndex(this.step) <= 0;
  }

  shareField(row: SetupCategoryRow): NumberField {
    const field = this.shares.get(row) ?? this.frame.numbers.add(row.plan * 100, decimals(1));
    this.shares.set(row, field);
    return field;
  }

  typedShare(field: NumberField): void {
    for (const [row, own] of this.shares) if (own === field) row.plan = parsePlanShare(field.value);
  }

  /** The fields say again what the plan holds. */
  showShares(): void {
    for (const [row, field] of this.shares) field.set(row.plan * 100);
  }

  /** The diary's categories were changed by somebody else: the rows are made anew when they are needed. */
  resetRows(): void {
    this.edited = null;
  }

  /** Answers what keeps the rows from being written. */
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
      // A new asset may bring a category of its own.
      this.resetRows();
      // The money was chosen a moment ago, and stands beside what is typed.
      void ensureRate(app.displayCur()).then(() => this.frame.draw());
    }
    this.frame.draw();
  }

  next(): void {
    const unfinished = this.step === 'plan' && !isValidTotal(this.plannedTotal);
    const problem = unfinished
      ? T('Сумма долей должна быть 100% (сейчас {p}%)', { p: formatPlanShare(this.plannedTotal) })
      : this.write();
    if (problem) toast(problem, 'err');
    else this.go(STEPS.slice(getStepIndex(this.step) + 1).find(isTaken) ?? 'done');
  }

  /** What can't be written yet stays as it was entered. */
  previous(): void {
    this.write();
    this.back();
  }

  /** The steps that lie behind this one. From the last there is no way back. */
  get previousSteps(): readonly StepId[] {
    if (this.step === 'import') return ['start'];
    return this.step === 'done' ? [] : STEPS.slice(0, Math.max(0, getStepIndex(this.step))).filter(isTaken);
  }

  back(): void {
    const before = this.previousSteps.at(-1);
    if (before) this.go(before);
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
