/**
 * Reads what the page sends to the native host's background job. It isn't logged in the console because it may contain
 * the session's token.
 */
import type { Page } from 'playwright-core';
import type { Namespace } from '../src/foundation/qz';

declare const QZ: Required<Namespace>;

/** Returns a function for the last data sent. There is none before the next change. */
export async function recordBackgroundJob(page: Page): Promise<() => Promise<string>> {
  await page.evaluate(() => {
    const sync = QZ.native.sync.bind(QZ.native);
    const told: typeof sync = (name, ...args) => {
      if (name === 'syncAlerts') Object.assign(globalThis, { job: args[0] });
      return sync(name, ...args);
    };
    Object.assign(QZ.native, { sync: told });
  });
  return () => page.evaluate(() => String(Reflect.get(globalThis, 'job')));
}
