/**
 * A keypad for a PIN with dots for the typed digits and a line for messages. The lock screen and the PIN sheets use it.
 */
import { getErrorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import './lock.css';
import { $, vibrate, setText, $$, createElementFromMarkup } from '../../foundation/ui/elements';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { prefersReducedMotion } from '../../foundation/ui/motion/reduced-motion';

export interface KeypadOptions {
  length: number;
  /**
   * Called with the complete PIN. The keypad ignores input until the returned promise completes. The dots stay filled
   * until `clear` or `rejectPin` is called.
   */
  onPin(pin: string): unknown;
  /** Called when the fingerprint key is pressed. If this function is missing or false, the keypad has no such key. */
  onFingerprint?: (() => unknown) | false;
}

/** Milliseconds for which the last dot is shown before the PIN is submitted. */
const LAST_DOT_MS = 90;

const digitKey = (digit: number): Markup => html`<button type="button" data-pin="${digit}">${digit}</button>`;
const iconKey = (key: string, sign: string): Markup =>
  html`<button type="button" class="sign" data-pin="${key}">${icon(sign)}</button>`;

export class Keypad {
  /** Whether the keypad ignores all input, for example during a wait after wrong PINs. */
  isDisabled = false;
  private isBusy = false;
  private pin = '';
  private readonly element: HTMLElement;

  constructor(
    container: Element,
    private readonly options: KeypadOptions,
  ) {
    const dots = Array.from({ length: options.length }, () => html`<i></i>`);
    const fingerprintKey = options.onFingerprint ? iconKey('finger', 'finger') : html`<span></span>`;
    const keys = [[1, 2, 3, 4, 5, 6, 7, 8, 9].map(digitKey), fingerprintKey, digitKey(0), iconKey('Backspace', 'back')];
    this.element = createElementFromMarkup(html`<div class="pin-pad"><div class="pin-dots">${dots}</div>
      <p class="pin-say" aria-live="polite"></p><div class="pin-keys">${keys}</div></div>`);
    setInnerHtml(container, html``);
    container.append(this.element);
    this.labelIconKeys();
    this.element.addEventListener('click', (event) => {
      const key = findClosestTarget(event, '[data-pin]')?.dataset['pin'];
      if (key) this.handlePadKey(key);
    });
  }

  /** Labels the icon keys for screen readers in the current language. */
  labelIconKeys(): void {
    $('[data-pin=finger]', this.element)?.setAttribute('aria-label', T('Отпечаток пальца'));
    $('[data-pin=Backspace]', this.element)?.setAttribute('aria-label', T('Стереть'));
  }

  /**
   * Handles digits and Backspace from a keyboard, unless they are typed into a field. Returns whether the key was
   * handled.
   */
  handleKey(event: KeyboardEvent): boolean {
    const inField = event.target instanceof Element && event.target.matches('input, textarea, select');
    if (inField || event.ctrlKey || event.metaKey || !/^(?:\d|Backspace)$/.test(event.key)) return false;
    event.preventDefault();
    this.handlePadKey(event.key);
    return true;
  }

  private handlePadKey(key: string): void {
    const { length, onFingerprint } = this.options;
    if (this.isBusy || this.isDisabled) return;
    if (key === 'finger') return void (onFingerprint && onFingerprint());
    if (key === 'Backspace') return this.setPin(this.pin.slice(0, -1));
    if (this.pin.length === length) return;
    vibrate();
    this.setPin(this.pin + key);
    if (this.pin.length < length) return;
    this.isBusy = true;
    setTimeout(() => void this.submitPin(), LAST_DOT_MS);
  }

  private async submitPin(): Promise<void> {
    try {
      if (this.element.isConnected) await this.options.onPin(this.pin);
    } catch (error) {
      this.rejectPin(getErrorMessage(error));
    }
    this.isBusy = false;
  }

  private setPin(pin: string): void {
    this.pin = pin;
    $$('.pin-dots i', this.element).forEach((dot, place) => dot.classList.toggle('on', place < pin.length));
  }

  clear(): void {
    this.setPin('');
  }

  showMessage(text: string): void {
    setText($('.pin-say', this.element), text);
  }

  rejectPin(text: string): void {
    this.clear();
    this.showMessage(text);
    vibrate();
    if (prefersReducedMotion()) return;
    $('.pin-dots', this.element)?.animate({ translate: ['0', '-10px', '8px', '-6px', '3px', '0'] }, 320);
  }
}
