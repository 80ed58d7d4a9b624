/**
 * Records the data that the page sends to the native host's background job. The simulated host doesn't log this data in
 * the console, because it may contain the session's token.
 */
import type { Page } from 'playwright-core';
import type { Namespace } from '../src/foundation/qz';

declare const QZ: Required<Namespace>;

/**
 * Starts recording. The returned function returns the data that was sent last, or the text "undefined" if none was sent
 * since the start.
 */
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
