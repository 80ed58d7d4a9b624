/** A sheet with one main button that asks the server: what is typed outlives its steps, and a failure is one line in it. */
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
  /** A danger button isn't pressed by Enter, unless `enter` says so. */
  button?: { danger?: boolean; enter?: boolean; icon?: string };
  label(form: FormSheet): string;
  body(form: FormSheet): MarkupPart;
  /** What is no part of the request: it stands under the error line. */
  below?(): MarkupPart;
  press(form: FormSheet): unknown;
  blocked?(): boolean;
  /** By the value of `data-au`. */
  clicks?: Readonly<Record<string, (form: FormSheet, pressed: HTMLElement) => unknown>>;
  /** The fields that press the button once their last digit is typed. */
  submitting?: readonly string[];
  /** Own words for a failure. */
  explain?(error: unknown): string | false;
  onClose?(): void;
}

/** The sheet has slid in far enough for a keyboard by then. */
const FOCUS_MS = 80;

/** Eight digits are shown as two groups. Answers whether the code is whole. */
function keepDigits(field: HTMLInputElement): boolean {
  const most = Number(field.dataset['digits']);
  if (!most) return /^\d{6}$/.test(field.value);
  const digits = field.value.replace(/\D/g, '').slice(0, most);
  const shown = most === 8 ? digits.replace(/^\d{4}(?=\d)/, '$& ') : digits;
  if (field.value !== shown) field.value = shown;
  return digits.length === most;
}

export class FormSheet {
  readonly sheet: Sheet;
  /** A request is under way: nothing in the sheet answers meanwhile. */
  busy = false;
  /** Passwords stand in clear text. */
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
    // The field keeps the focus: a mistake is mended without reaching for it again.
    body.addEventListener('keydown', (event) => {
      if (!enter || event.key !== 'Enter' || event.isComposing || !(event.target instanceof HTMLInputElement)) return;
      event.preventDefault();
      if (!event.repeat) this.press();
    });
    this.draw();
    setTimeout(() => this.focus(), FOCUS_MS);
  }

  /** What stands in a field, or stood there last. */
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

  /** Draws the step that has begun, with the focus in its first field or the one named. */
  next(name?: string): void {
    this.error = '';
    this.draw();
    this.focus(name);
  }

  /** Shows an objection, and answers whether there is one. */
  showProblem(problem: string): boolean {
    this.error = problem;
    this.draw();
    if (problem) $('.au-error', this.sheet.body)?.scrollIntoView({ block: 'nearest' });
    return problem !== '';
  }

  /** Busy while the work goes on; its failure becomes the error line. Closing the sheet doesn't call it off. */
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

  /** Never out of a field in which the person types already, nor out of a sheet that lies over this one. */
  private focus(name?: string): void {
    const now = document.activeElement;
    const elsewhere = now !== document.body && !this.sheet.el.contains(now);
    if (this.sheet.closed || elsewhere || (!name && now instanceof HTMLInputElement)) return;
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
