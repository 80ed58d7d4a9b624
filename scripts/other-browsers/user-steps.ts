/** Steps of a user that work in every browser. */
import assert from 'node:assert/strict';
import type { Namespace } from '../../src/foundation/qz';
import type { BrowserDevice } from './browser-device';

declare const QZ: Required<Namespace>;
/** The texts of the toasts that the page has shown, oldest first. `recordToasts` fills this list. */
declare const told: string[];

/**
 * Waits for a visible and enabled button whose first line of text is `name`, and clicks it. Of several such buttons,
 * the last one in the document is clicked, because it is on top.
 */
export function clickButton(device: BrowserDevice, name: string): Promise<void> {
  return device.waitUntil(
    `A button «${name}»`,
    (line) => {
      const button = [...document.querySelectorAll<HTMLElement>('button:enabled')].findLast(
        (one) =>
          one.innerText.trim().split('\n')[0] === line && one.getClientRects().length > 0 && !one.closest('[inert]'),
      );
      button?.click();
      return button !== undefined;
    },
    name,
  );
}

export function fillField(device: BrowserDevice, field: string, text: string): Promise<void> {
  return device.waitUntil(
    `A field ${field}`,
    (selector, typed) => {
      const input = [...document.querySelectorAll<HTMLInputElement>(selector)].findLast(
        (one) => !one.closest('[inert]'),
      );
      if (!input) return false;
      input.value = typed;
      for (const name of ['input', 'change']) input.dispatchEvent(new Event(name, { bubbles: true }));
      return true;
    },
    field,
    text,
  );
}

/**
 * Waits for a toast that contains `words`, and removes this toast and all earlier ones from the recorded list. Throws
 * immediately if the app reports that it couldn't save.
 */
export function waitForToast(device: BrowserDevice, words: string): Promise<void> {
  return device.waitUntil(
    `The word «${words}»`,
    (wanted) => {
      const failure = told.find((text) => text.startsWith('Не удалось сохранить'));
      if (failure) throw new Error(`The app says «${failure}»`);
      const found = told.findIndex((text) => text.includes(wanted));
      return told.splice(0, found + 1).length > 0;
    },
    words,
  );
}

/**
 * Returns one line of text for each operation of the diary, with its date, time, type, quantity, asset and category.
 * Returns undefined if no diary is open.
 */
export function listOperations(device: BrowserDevice): Promise<string[] | undefined> {
  return device.run(() =>
    QZ.engine.get()?.ops.map(({ d, time, type, qty, asset, cat }) => [d, time, type, qty, asset, cat].join(' ')),
  );
}

/** Adds a deposit of `units` USDT through the form. Returns all operations of the diary, one line of text each. */
export async function addDeposit(device: BrowserDevice, units: number): Promise<string[] | undefined> {
  await clickButton(device, 'Операции');
  await clickButton(device, 'Пополнение');
  await fillField(device, '[data-f=qty]', String(units));
  await clickButton(device, 'Добавить');
  await waitForToast(device, 'Операция добавлена');
  const all = await listOperations(device);
  assert.match(String(all?.at(-1)), new RegExp(` ${units} USDT `));
  return all;
}

/**
 * Makes the file dialogs of the page return a file with this text, because scripts can't use the browser's real dialog.
 */
export function provideFile(device: BrowserDevice, text: string): Promise<void> {
  return device.run((content) => {
    HTMLInputElement.prototype.click = function () {
      const picked = new DataTransfer();
      picked.items.add(new File([content], 'copy.json'));
      this.files = picked.files;
      this.dispatchEvent(new Event('change'));
    };
  }, text);
}
