/**
 * A sheet with a form and one main button that sends a request. Typed values stay when the form changes to its next
 * step, and errors are shown in the sheet.
 */
import { html, type MarkupPart } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { errorText } from '../client/error-text';
import { errorBox } from './form-parts';
import { resendTimer } from './resend';
import { $$, $, setText } from '../../foundation/ui/elements';
import { renew } from '../../foundation/ui/reconcile-html';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { closestTarget } from '../../foundation/ui/click-delegation';

export interface FormOptions {
  title: string;
  /** A "danger" button can't be pressed with Enter unless `enter` is set. */
  button?: { danger?: boolean; enter?: boolean; icon?: string };
  label(form: FormSheet): string;
  body(form: FormSheet): MarkupPart;
  /** Content below the error message that doesn't belong to the form. */
  below?(): MarkupPart;
  press(form: FormSheet): unknown;
  blocked?(): boolean;
  /** Handlers for other buttons, by the value of their `data-au` attribute. */
  clicks?: Readonly<Record<string, (form: FormSheet, pressed: HTMLElement) => unknown>>;
  /** Fields that submit the form when their last digit is typed. */
  submitting?: readonly string[];
  /** Returns a special text for an error, or nothing for the usual text. */
  explain?(error: unknown): string | false;
  onClose?(): void;
}

/**
 * The delay of the first focus in milliseconds. If the keyboard opened earlier, it would disturb the sheet's animation.
 */
const FOCUS_MS = 80;

/**
 * Removes other characters from a field for digits and shows eight digits in two groups. Returns whether the code is
 * complete.
 */
function keepDigits(field: HTMLInputElement): boolean {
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
  busy = false;
  /** Whether passwords are visible. */
  shown = false;
  private error = '';
  private readonly values = new Map<string, string>();
  private stopCountdown = (): void => {};

  constructor(private readonly options: FormOptions) {
    const { danger = false, enter = !danger, icon } = options.button ?? {};
    this.sheet = openSheet({
      title: options.title,
      cls: 'au-sheet',
      buttons: [{ text: '', cls: danger ? 'danger' : 'primary', icon, onClick: () => this.press() }],
      onClose: () => {
        this.stopCountdown();
        options.onClose?.();
      },
    });
    const { body } = this.sheet;
    body.addEventListener('click', (event) => this.clicked(event));
    body.addEventListener('input', ({ target }) => {
      if (!(target instanceof HTMLInputElement)) return;
      if (keepDigits(target) && options.submitting?.includes(target.dataset['f'] ?? '')) this.press();
    });
    // The field keeps the focus, so that the user can correct a mistake at once.
    body.addEventListener('keydown', (event) => {
      if (!enter || event.key !== 'Enter' || event.isComposing || !(event.target instanceof HTMLInputElement)) return;
      event.preventDefault();
      if (!event.repeat) this.press();
    });
    this.draw();
    setTimeout(() => this.focus(), FOCUS_MS);
  }

  /** Returns the value of a field, or its last value if the current step doesn't have the field. */
  value(name: string): string {
    return this.field(name)?.value ?? this.values.get(name) ?? '';
  }

  fill(name: string, value: string): void {
    this.values.set(name, value);
    const field = this.field(name);
    if (!field) return;
    field.value = value;
    keepDigits(field);
  }

  draw(): void {
    if (this.sheet.closed) return;
    const { sheet, options, error } = this;
    const focused = this.fields().find((field) => field === document.activeElement)?.dataset['f'];
    for (const field of this.fields()) this.values.set(field.dataset['f'] ?? '', field.value);
    const parts = [options.body(this), error && errorBox(error), options.below?.()];
    renew(sheet.body, html`<div class="au-stack">${parts}</div>`);
    for (const field of this.fields()) {
      const value = this.values.get(field.dataset['f'] ?? '') ?? '';
      if (field.value !== value) field.value = value;
      field.readOnly = this.busy;
    }
    if (focused) this.field(focused)?.focus();
    setText($('.btn-t', sheet.foot), options.label(this));
    $('.btn', sheet.foot)?.toggleAttribute('disabled', !this.ready());
  }

  /** Draws the next step and focuses the named field, by default the first one. */
  next(name?: string): void {
    this.error = '';
    this.draw();
    this.focus(name);
  }

  /** Shows an error message or removes it. Returns whether there is one. */
  showProblem(problem: string): boolean {
    this.error = problem;
    this.draw();
    if (problem) $('.au-error', this.sheet.body)?.scrollIntoView({ block: 'nearest' });
    return problem !== '';
  }

  /** Runs a request, disables the form meanwhile and shows its error. Closing the sheet doesn't cancel the request. */
  async run(work: () => Promise<unknown>): Promise<void> {
    this.busy = true;
    this.showProblem('');
    const failure = await work().then(
      () => null,
      (error: unknown) => this.options.explain?.(error) || errorText(error),
    );
    this.busy = false;
    this.showProblem(failure ?? this.error);
  }

  countDown(seconds?: number): void {
    this.stopCountdown();
    if (!this.sheet.closed) this.stopCountdown = resendTimer(this.sheet.body, seconds);
  }

  press(): void {
    if (this.ready() && !this.sheet.closed) void this.options.press(this);
  }

  private ready(): boolean {
    return !this.busy && !this.options.blocked?.();
  }

  private fields(): HTMLInputElement[] {
    return $$('input[data-f]', this.sheet.body);
  }

  private field(name: string): HTMLInputElement | undefined {
    return this.fields().find((field) => field.dataset['f'] === name);
  }

  /** Focuses a field, unless the user already types in another one or another sheet is open above this one. */
  private focus(name?: string): void {
    const now = document.activeElement;
    const isFocusElsewhere = now !== document.body && !this.sheet.el.contains(now);
    if (this.sheet.closed || isFocusElsewhere || (!name && now instanceof HTMLInputElement)) return;
    (name ? this.field(name) : this.fields()[0])?.focus();
  }

  private clicked(event: MouseEvent): void {
    const pressed = closestTarget(event, '[data-au], [data-mode]');
    if (!pressed || this.busy) return;
    const action = pressed.dataset['au'] ?? 'mode';
    if (action !== 'show') return void this.options.clicks?.[action]?.(this, pressed);
    this.shown = !this.shown;
    this.draw();
  }
}
