/**
 * The lock screen. It covers the app until the user enters the PIN, uses a fingerprint or resets the PIN with the
 * account's password.
 */
import { logo } from '../../app/look/logo';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html } from '../../foundation/text/markup';
import { hidePageUnderLock } from './hide-page';
import { askForFingerprint, canUnlockByFingerprint } from './fingerprint';
import { forgot } from './reset-pin';
import { Keypad } from './keypad';
import { countWrongPin, resetWrongPinCount, on, pinLength, verify, getPinRetryDelay } from './pin-record';
import { closeTopSheet } from '../../foundation/ui/sheets/stack';
import { $, setText, el } from '../../foundation/ui/elements';
import { closePop } from '../../foundation/ui/menus/popover';

const FINGER_IN = 350;
const FADE = 220;

let shown: LockScreen | null = null;

class LockScreen {
  private readonly element =
    el(html`<div class="lock-screen" role="dialog" aria-modal="true" tabindex="-1" aria-labelledby="lock-title">
    ${logo('lock-logo')}<h1 class="title" id="lock-title"></h1><div class="lock-pad"></div>
    <button type="button" class="link"></button></div>`);
  private readonly keypad = new Keypad($('.lock-pad', this.element) ?? this.element, {
    length: pinLength(),
    onPin: (pin) => this.tryPin(pin),
    onFinger: canUnlockByFingerprint() && (() => this.tryFinger()),
  });
  private readonly uncover: () => void;
  /** At the start the lock screen can appear before the translations are loaded. */
  private readonly leaveLanguage = QZ.on('lang', () => this.write());
  private ticker: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    closePop();
    document.body.append(this.element);
    this.uncover = hidePageUnderLock((event) => this.keypad.handleKey(event));
    this.element.focus();
    $('.link', this.element)?.addEventListener('click', () => forgot(() => this.unlock()));
    this.write();
    if (canUnlockByFingerprint()) setTimeout(() => void this.tryFinger(), FINGER_IN);
  }

  private write(): void {
    setText($('.title', this.element), T('Введите код'));
    setText($('.link', this.element), T('Забыли код?'));
    this.keypad.labelIconKeys();
    this.showWait();
  }

  /** Updates the message about the wait after wrong PINs every second. Returns whether the user must still wait. */
  private showWait(): boolean {
    const remainingWait = getPinRetryDelay();
    clearTimeout(this.ticker);
    this.keypad.shut = remainingWait > 0;
    this.element.classList.toggle('waiting', remainingWait > 0);
    this.keypad.say(
      remainingWait > 0 ? T('Слишком много попыток. Подождите {n} сек', { n: Math.ceil(remainingWait / 1000) }) : '',
    );
    if (remainingWait > 0) this.ticker = setTimeout(() => this.showWait(), Math.min(remainingWait, 1000));
    return remainingWait > 0;
  }

  private async tryPin(pin: string): Promise<void> {
    if (this.showWait()) return this.keypad.clear();
    if (await verify(pin)) return this.unlock();
    countWrongPin();
    this.keypad.refuse(T('Неверный код'));
    if (getPinRetryDelay() > 0) this.showWait();
  }

  private async tryFinger(): Promise<void> {
    if (shown === this && getPinRetryDelay() === 0 && (await askForFingerprint())) this.unlock();
  }

  private unlock(): void {
    if (shown !== this) return;
    shown = null;
    resetWrongPinCount();
    clearTimeout(this.ticker);
    this.leaveLanguage();
    while ($('.sheet.over-lock:not([inert])') && closeTopSheet());
    this.uncover();
    this.element.inert = true;
    setTimeout(() => this.element.remove(), FADE);
    QZ.emit('lock:open');
  }
}

export function isLocked(): boolean {
  return shown !== null;
}

/** Shows the lock screen if a PIN is set. */
export function lockNow(): void {
  if (on() && typeof document !== 'undefined') shown ??= new LockScreen();
}
