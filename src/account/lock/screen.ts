/**
 * The lock screen. It covers the app until the user enters the PIN, uses a fingerprint or resets the PIN with the
 * account's password.
 */
import { renderThemedAppLogo } from '../../app/appearance/logo';
import { T } from '../../foundation/i18n';
import { emit, on } from '../../foundation/bus';
import { html } from '../../foundation/text/markup';
import { hidePageBehindLockScreen } from './hide-page';
import { askForFingerprint, canUnlockByFingerprint } from './fingerprint';
import { openPinResetSheet } from './reset-pin';
import { Keypad } from './keypad';
import { countWrongPin, resetWrongPinCount, isPinSet, pinLength, verifyPin, getPinRetryDelayMs } from './pin-record';
import { closeTopSheet } from '../../foundation/ui/sheets/stack';
import { $, setText, createElementFromMarkup } from '../../foundation/ui/elements';
import { closePopover } from '../../foundation/ui/menus/popover';

const FINGERPRINT_PROMPT_DELAY = 350;
const FADE_OUT_MS = 220;

let lockScreen: LockScreen | null = null;

class LockScreen {
  private readonly element =
    createElementFromMarkup(html`<div class="lock-screen" role="dialog" aria-modal="true" tabindex="-1" aria-labelledby="lock-title">
    ${renderThemedAppLogo('lock-logo')}<h1 class="title" id="lock-title"></h1><div class="lock-pad"></div>
    <button type="button" class="link"></button></div>`);
  private readonly keypad = new Keypad($('.lock-pad', this.element) ?? this.element, {
    length: pinLength(),
    onPin: (pin) => this.tryPin(pin),
    onFingerprint: canUnlockByFingerprint() && (() => this.tryFingerprint()),
  });
  private readonly showPage: () => void;
  /**
   * Updates the texts when the language changes. At the start the lock screen can appear before the translations are
   * loaded.
   */
  private readonly stopLanguageListener = on('lang', () => this.updateTexts());
  private waitTimer: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    closePopover();
    document.body.append(this.element);
    this.showPage = hidePageBehindLockScreen((event) => this.keypad.handleKey(event));
    this.element.focus();
    $('.link', this.element)?.addEventListener('click', () => openPinResetSheet(() => this.unlock()));
    this.updateTexts();
    if (canUnlockByFingerprint()) setTimeout(() => void this.tryFingerprint(), FINGERPRINT_PROMPT_DELAY);
  }

  private updateTexts(): void {
    setText($('.title', this.element), T('Введите код'));
    setText($('.link', this.element), T('Забыли код?'));
    this.keypad.labelIconKeys();
    this.showWait();
  }

  /** Updates the message about the wait after wrong PINs every second. Returns whether the user must still wait. */
  private showWait(): boolean {
    const remainingWait = getPinRetryDelayMs();
    clearTimeout(this.waitTimer);
    this.keypad.isDisabled = remainingWait > 0;
    this.element.classList.toggle('waiting', remainingWait > 0);
    this.keypad.showMessage(
      remainingWait > 0 ? T('Слишком много попыток. Подождите {n} сек', { n: Math.ceil(remainingWait / 1000) }) : '',
    );
    if (remainingWait > 0) this.waitTimer = setTimeout(() => this.showWait(), Math.min(remainingWait, 1000));
    return remainingWait > 0;
  }

  private async tryPin(pin: string): Promise<void> {
    if (this.showWait()) return this.keypad.clear();
    if (await verifyPin(pin)) return this.unlock();
    countWrongPin();
    this.keypad.rejectPin(T('Неверный код'));
    if (getPinRetryDelayMs() > 0) this.showWait();
  }

  private async tryFingerprint(): Promise<void> {
    if (lockScreen === this && getPinRetryDelayMs() === 0 && (await askForFingerprint())) this.unlock();
  }

  private unlock(): void {
    if (lockScreen !== this) return;
    lockScreen = null;
    resetWrongPinCount();
    clearTimeout(this.waitTimer);
    this.stopLanguageListener();
    while ($('.sheet.over-lock:not([inert])') && closeTopSheet());
    this.showPage();
    this.element.inert = true;
    setTimeout(() => this.element.remove(), FADE_OUT_MS);
    emit('lock:open');
  }
}

export function isLocked(): boolean {
  return lockScreen !== null;
}

/** Shows the lock screen if a PIN is set. */
export function showLockScreen(): void {
  if (isPinSet() && typeof document !== 'undefined') lockScreen ??= new LockScreen();
}
