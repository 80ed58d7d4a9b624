/** What a person does and sees, in whichever browser. */
import assert from 'node:assert/strict';
import type { Namespace } from '../../src/foundation/qz';
import type { Device } from './device';

declare const QZ: Required<Namespace>;
/** In the page: its toasts, oldest first. */
declare const told: string[];

/** The button in front whose first line is this. */
export function press(device: Device, name: string): Promise<void> {
  return device.until(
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

export function type(device: Device, field: string, text: string): Promise<void> {
  return device.until(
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

/** Waits for a toast with these words, which is heard once. One that says that something wasn't saved ends the wait. */
export function hear(device: Device, words: string): Promise<void> {
  return device.until(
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

/** All that was entered, a line for each operation. */
export function entries(device: Device): Promise<string[] | undefined> {
  return device.run(() =>
    QZ.engine.get()?.ops.map(({ d, time, type, qty, asset, cat }) => [d, time, type, qty, asset, cat].join(' ')),
  );
}

/** Through the form; answers what there is then. */
export async function enter(device: Device, units: number): Promise<string[] | undefined> {
  await press(device, 'Операции');
  await press(device, 'Пополнение');
  await type(device, '[data-f=qty]', String(units));
  await press(device, 'Добавить');
  await hear(device, 'Операция добавлена');
  const all = await entries(device);
  assert.match(String(all?.at(-1)), new RegExp(` ${units} USDT `));
  return all;
}

/** The next file that the app lets somebody pick is this one. No script may open the browser's own dialog. */
export function handOver(device: Device, text: string): Promise<void> {
  return device.run((content) => {
    HTMLInputElement.prototype.click = function () {
      const picked = new DataTransfer();
      picked.items.add(new File([content], 'copy.json'));
      this.files = picked.files;
      this.dispatchEvent(new Event('change'));
    };
  }, text);
}
