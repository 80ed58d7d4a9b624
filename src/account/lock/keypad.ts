/**
 * A keypad for a PIN with dots for the typed digits and a line for messages. The lock screen and the PIN sheets use it.
 */
import { errorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import './lock.css';
import { $, haptic, setText, $$, el } from '../../foundation/ui/elements';
import { closestTarget } from '../../foundation/ui/click-delegation';
import { prefersReducedMotion } from '../../foundation/ui/motion/reduced-motion';

export interface KeypadOptions {
  length: number;
  /**
   * Called with the complete PIN. The keypad ignores input until the returned promise completes, and shows the digits
   * until they are cleared.
   */
  onPin(pin: string): unknown;
  /** Called for the fingerprint key, which exists only with this function. */
  onFinger?: (() => unknown) | false;
}

/** Milliseconds for which the last dot is shown before the PIN is submitted. */
const LAST_DOT = 90;

const digitKey = (digit: number): Markup => html`<button type="button" data-pin="${digit}">${digit}</button>`;
const signKey = (key: string, sign: string): Markup =>
  html`<button type="button" class="sign" data-pin="${key}">${icon(sign)}</button>`;

export class Keypad {
  /** Whether the keypad ignores all input, for example during a wait after wrong PINs. */
  shut = false;
  private busy = false;
  private pin = '';
  private readonly pad: HTMLElement;

  constructor(
    container: Element,
    private readonly options: KeypadOptions,
  ) {
    const dots = Array.from({ length: options.length }, () => html`<i></i>`);
    const fingerprintKey = options.onFinger ? signKey('finger', 'finger') : html`<span></span>`;
    const keys = [[1, 2, 3, 4, 5, 6, 7, 8, 9].map(digitKey), fingerprintKey, digitKey(0), signKey('Backspace', 'back')];
    this.pad = el(html`<div class="pin-pad"><div class="pin-dots">${dots}</div>
      <p class="pin-say" aria-live="polite"></p><div class="pin-keys">${keys}</div></div>`);
    setInnerHtml(container, html``);
    container.append(this.pad);
    this.labelIconKeys();
    this.pad.addEventListener('click', (event) => {
      const key = closestTarget(event, '[data-pin]')?.dataset['pin'];
      if (key) this.press(key);
    });
  }

  /** Labels the icon keys for screen readers in the current language. */
  labelIconKeys(): void {
    $('[data-pin=finger]', this.pad)?.setAttribute('aria-label', T('Отпечаток пальца'));
    $('[data-pin=Backspace]', this.pad)?.setAttribute('aria-label', T('Стереть'));
  }

  /**
   * Handles digits and Backspace from a keyboard, unless they are typed into a field. Returns whether the key was
   * handled.
   */
  handleKey(event: KeyboardEvent): boolean {
    const inField = event.target instanceof Element && event.target.matches('input, textarea, select');
    if (inField || event.ctrlKey || event.metaKey || !/^(?:\d|Backspace)$/.test(event.key)) return false;
    event.preventDefault();
    this.press(event.key);
    return true;
  }

  private press(key: string): void {
    const { length, onFinger: onFingerprint } = this.options;
    if (this.busy || this.shut) return;
    if (key === 'finger') return void (onFingerprint && onFingerprint());
    if (key === 'Backspace') return this.show(this.pin.slice(0, -1));
    if (this.pin.length === length) return;
    haptic();
    this.show(this.pin + key);
    if (this.pin.length < length) return;
    this.busy = true;
    setTimeout(() => void this.hand(), LAST_DOT);
  }

  private async hand(): Promise<void> {
    try {
      if (this.pad.isConnected) await this.options.onPin(this.pin);
    } catch (error) {
      this.refuse(errorMessage(error));
    }
    this.busy = false;
  }

  private show(pin: string): void {
    this.pin = pin;
    $$('.pin-dots i', this.pad).forEach((dot, place) => dot.classList.toggle('on', place < pin.length));
  }

  clear(): void {
    this.show('');
  }

  /** Shows an error message. */
  say(text: string): void {
    setText($('.pin-say', this.pad), text);
  }

  refuse(text: string): void {
    this.clear();
    this.say(text);
    haptic();
    if (prefersReducedMotion()) return;
    $('.pin-dots', this.pad)?.animate({ translate: ['0', '-10px', '8px', '-6px', '3px', '0'] }, 320);
  }
}
