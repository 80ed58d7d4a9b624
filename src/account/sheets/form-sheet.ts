/**
 * A sheet with a form and one main button that sends a request. Typed values stay when the form changes to its next
 * step, and errors are shown in the sheet.
 */
import { html, type MarkupPart } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { getServerErrorText } from '../client/error-text';
import { renderErrorBox } from './form-parts';
import { startCodeResendCountdown } from './resend-countdown';
import { $$, $, setText } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

export interface FormOptions {
  title: string;
  /** The main button. If `danger` is set, the Enter key doesn't press it, unless `enter` is set too. */
  button?: { danger?: boolean; enter?: boolean; icon?: string };
  label(form: FormSheet): string;
  body(form: FormSheet): MarkupPart;
  /** Content that is shown below the form and its error message. */
  footer?(): MarkupPart;
  onSubmit(form: FormSheet): unknown;
  isBlocked?(): boolean;
  /**
   * Click handlers of the form's other buttons, by the value of their `data-au` attribute. The handler `mode` is for
   * elements with `data-mode`.
   */
  clickHandlers?: Readonly<Record<string, (form: FormSheet, pressed: HTMLElement) => unknown>>;
  /** Fields that submit the form when their last digit is typed. */
  autoSubmitFields?: readonly string[];
  /** Returns a special text for an error, or false if the usual text fits. */
  explainError?(error: unknown): string | false;
  onClose?(): void;
}

/**
 * The delay of the first focus in milliseconds. If the keyboard opened earlier, it would disturb the sheet's animation.
 */
const FOCUS_MS = 80;

/**
 * Returns whether the code in a field is complete. If the field accepts only digits, all other characters are removed,
 * and eight digits are shown in two groups. A field that also accepts recovery codes isn't changed.
 */
function formatDigits(field: HTMLInputElement): boolean {
  const maxDigits = Number(field.dataset['digits']);
  if (!maxDigits) return /^\d{6}$/.test(field.value);
  const digits = field.value.replace(/\D/g, '').slice(0, maxDigits);
  const formatted = maxDigits === 8 ? digits.replace(/^\d{4}(?=\d)/, '$& ') : digits;
  if (field.value !== formatted) field.value = formatted;
  return digits.length === maxDigits;
}

export class FormSheet {
  readonly sheet: Sheet;
  /** Whether a request is running. The form ignores input meanwhile. */
  isBusy = false;
  arePasswordsVisible = false;
  private error = '';
  private readonly values = new Map<string, string>();
  private stopCountdown = (): void => {};

  constructor(private readonly options: FormOptions) {
    const { danger = false, enter = !danger, icon } = options.button ?? {};
    this.sheet = openSheet({
      title: options.title,
      cls: 'au-sheet',
      buttons: [{ text: '', cls: danger ? 'danger' : 'primary', icon, onClick: () => this.submit() }],
      onClose: () => {
        this.stopCountdown();
        options.onClose?.();
      },
    });
    const { body } = this.sheet;
    body.addEventListener('click', (event) => this.handleClick(event));
    body.addEventListener('input', ({ target }) => {
      if (!(target instanceof HTMLInputElement)) return;
      if (formatDigits(target) && options.autoSubmitFields?.includes(target.dataset['f'] ?? '')) this.submit();
    });
    // The Enter key submits the form without moving the focus, so that the user can correct a mistake at once.
    body.addEventListener('keydown', (event) => {
      if (!enter || event.key !== 'Enter' || event.isComposing || !(event.target instanceof HTMLInputElement)) return;
      event.preventDefault();
      if (!event.repeat) this.submit();
    });
    this.draw();
    setTimeout(() => this.focus(), FOCUS_MS);
  }

  /**
   * Returns the value of a field. If the current step doesn't have the field, returns the value from an earlier step,
   * or an empty text.
   */
  value(name: string): string {
    return this.findField(name)?.value ?? this.values.get(name) ?? '';
  }

  setValue(name: string, value: string): void {
    this.values.set(name, value);
    const field = this.findField(name);
    if (!field) return;
    field.value = value;
    formatDigits(field);
  }

  draw(): void {
    if (this.sheet.closed) return;
    const { sheet, options, error } = this;
    const focused = this.listFields().find((field) => field === document.activeElement)?.dataset['f'];
    for (const field of this.listFields()) this.values.set(field.dataset['f'] ?? '', field.value);
    const parts = [options.body(this), error && renderErrorBox(error), options.footer?.()];
    reconcileHtml(sheet.body, html`<div class="au-stack">${parts}</div>`);
    for (const field of this.listFields()) {
      const value = this.values.get(field.dataset['f'] ?? '') ?? '';
      if (field.value !== value) field.value = value;
      field.readOnly = this.isBusy;
    }
    if (focused) this.findField(focused)?.focus();
    setText($('.btn-t', sheet.foot), options.label(this));
    $('.btn', sheet.foot)?.toggleAttribute('disabled', !this.canSubmit());
  }

  /** Draws the next step and focuses the named field, by default the first one. */
  showStep(name?: string): void {
    this.error = '';
    this.draw();
    this.focus(name);
  }

  /** Shows an error message, or removes it if `problem` is empty. Returns whether there is one. */
  showProblem(problem: string): boolean {
    this.error = problem;
    this.draw();
    if (problem) $('.au-error', this.sheet.body)?.scrollIntoView({ block: 'nearest' });
    return problem !== '';
  }

  /**
   * Runs a request. The form is disabled until the request ends, and an error is shown in the sheet. Closing the sheet
   * doesn't cancel the request.
   */
  async run(work: () => Promise<unknown>): Promise<void> {
    this.isBusy = true;
    this.showProblem('');
    const failure = await work().then(
      () => null,
      (error: unknown) => this.options.explainError?.(error) || getServerErrorText(error),
    );
    this.isBusy = false;
    this.showProblem(failure ?? this.error);
  }

  startCodeResendCountdown(seconds?: number): void {
    this.stopCountdown();
    if (!this.sheet.closed) this.stopCountdown = startCodeResendCountdown(this.sheet.body, seconds);
  }

  submit(): void {
    if (this.canSubmit() && !this.sheet.closed) void this.options.onSubmit(this);
  }

  private canSubmit(): boolean {
    return !this.isBusy && !this.options.isBlocked?.();
  }

  private listFields(): HTMLInputElement[] {
    return $$('input[data-f]', this.sheet.body);
  }

  private findField(name: string): HTMLInputElement | undefined {
    return this.listFields().find((field) => field.dataset['f'] === name);
  }

  /**
   * Focuses the named field. Without a name, focuses the first field unless the user is already typing in one. Does
   * nothing while the focus is outside this sheet, for example in a sheet above it.
   */
  private focus(name?: string): void {
    const now = document.activeElement;
    const isFocusElsewhere = now !== document.body && !this.sheet.el.contains(now);
    if (this.sheet.closed || isFocusElsewhere || (!name && now instanceof HTMLInputElement)) return;
    (name ? this.findField(name) : this.listFields()[0])?.focus();
  }

  private handleClick(event: MouseEvent): void {
    const pressed = findClosestTarget(event, '[data-au], [data-mode]');
    if (!pressed || this.isBusy) return;
    const action = pressed.dataset['au'] ?? 'mode';
    if (action !== 'show') return void this.options.clickHandlers?.[action]?.(this, pressed);
    this.arePasswordsVisible = !this.arePasswordsVisible;
    this.draw();
  }
}
