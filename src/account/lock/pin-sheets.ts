/** Sheets to set, change and remove the PIN. Wrong PINs cause no wait here, because the app is already unlocked. */
import { T } from '../../foundation/i18n';
import { html, type MarkupPart, setInnerHtml } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { askForFingerprint, canUnlockByFingerprint } from './fingerprint';
import { Keypad, type KeypadOptions } from './keypad';
import { isWeakPin, isPinSet, pinLength, removePin, savePin, verifyPin } from './pin-record';
import { $$ } from '../../foundation/ui/elements';
import { renderSegmentedControl } from '../../foundation/ui/choices';
import { toast } from '../../foundation/ui/toasts';
import { openSheet } from '../../foundation/ui/sheets/sheets';

type OnDone = (() => void) | undefined;

/** A sheet that shows one keypad after another. */
class PinSheet {
  readonly sheet: Sheet;
  private keypad: Keypad | undefined;

  constructor(
    title: string,
    private readonly done: OnDone,
  ) {
    const onKey = (event: KeyboardEvent): void => {
      if (this.sheet.closed) removeEventListener('keydown', onKey, true);
      else if (this.keypad?.handleKey(event)) event.stopPropagation();
    };
    addEventListener('keydown', onKey, true);
    this.sheet = openSheet({ title, cls: 'pin-sheet', onClose: () => removeEventListener('keydown', onKey, true) });
  }

  private showKeypad(status: string, options: KeypadOptions, lengthChoice?: MarkupPart): void {
    const { body } = this.sheet;
    setInnerHtml(
      body,
      html`<p class="pin-status" role="status">${status}</p><div class="pin-beside">${lengthChoice}</div><div></div>`,
    );
    this.keypad = new Keypad(body.lastElementChild ?? body, {
      ...options,
      onPin: (pin) => this.sheet.closed || options.onPin(pin),
    });
  }

  /**
   * Closes the sheet and tells the user whether the change was stored. The callback `done` is called only if it was.
   */
  finish(isSaved: boolean, successText: string, tone?: 'ok'): void {
    const unchanged = isPinSet()
      ? T('Не удалось сохранить на устройстве — код остался прежним')
      : T('Не удалось сохранить на устройстве — код не включён');
    this.sheet.close();
    toast(isSaved ? successText : unchanged, isSaved ? tone : 'err');
    if (isSaved) this.done?.();
  }

  askForCurrentPin(onVerified: () => void, allowFingerprint = false): void {
    const continueIfOpen = (): unknown => this.sheet.closed || onVerified();
    this.showKeypad(T('Введите текущий код'), {
      length: pinLength(),
      onPin: async (pin) => ((await verifyPin(pin)) ? continueIfOpen() : this.keypad?.rejectPin(T('Неверный код'))),
      onFingerprint: allowFingerprint && (async () => (await askForFingerprint()) && continueIfOpen()),
    });
  }

  askForNewPin(successText: string, length = 4): void {
    const lengths = renderSegmentedControl(
      [
        [4, T('4 цифры')],
        [6, T('6 цифр')],
      ],
      length,
      'len',
    );
    const onPin = (pin: string): void =>
      isWeakPin(pin)
        ? this.keypad?.rejectPin(T('Слишком простой код — выберите другой'))
        : this.askToRepeatPin(successText, pin);
    this.showKeypad(T('Придумайте код из {n} цифр', { n: length }), { length, onPin }, lengths);
    for (const button of $$('[data-len]', this.sheet.body)) {
      button.addEventListener('click', () => this.askForNewPin(successText, Number(button.dataset['len'])));
    }
  }

  private askToRepeatPin(successText: string, firstPin: string): void {
    const onPin = async (pin: string): Promise<void> => {
      if (pin === firstPin) return this.finish(await savePin(pin), successText, 'ok');
      this.askForNewPin(successText, firstPin.length);
      this.keypad?.rejectPin(T('Коды не совпали — задайте ещё раз'));
    };
    this.showKeypad(T('Повторите код'), { length: firstPin.length, onPin });
  }
}

/** Opens the sheet in which the user sets a PIN. `done` is called after the PIN was stored. */
export function openPinSetupSheet(done?: OnDone): Sheet {
  const steps = new PinSheet(T('Код для входа'), done);
  steps.askForNewPin(T('Код для входа включён'));
  return steps.sheet;
}

/** Opens the sheet in which the user changes the PIN. `done` is called after the new PIN was stored. */
export function openPinChangeSheet(done?: OnDone): Sheet {
  const steps = new PinSheet(T('Сменить код'), done);
  steps.askForCurrentPin(() => steps.askForNewPin(T('Код изменён')));
  return steps.sheet;
}

/** Opens the sheet in which the user removes the PIN. `done` is called after the PIN was removed. */
export function openPinRemovalSheet(done?: OnDone): Sheet {
  const steps = new PinSheet(T('Отключить код'), done);
  steps.askForCurrentPin(() => steps.finish(removePin(), T('Код для входа отключён')), canUnlockByFingerprint());
  return steps.sheet;
}
