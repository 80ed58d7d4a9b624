/** What the page tells the host's background job. The console doesn't show it: it may hold the session's token. */
import type { Page } from 'playwright-core';
import type { Namespace } from '../src/foundation/qz';

declare const QZ: Required<Namespace>;

/** Answers what it was told last; nothing before the next change. */
export async function hearJob(page: Page): Promise<() => Promise<string>> {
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
