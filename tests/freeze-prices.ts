import type { Page } from 'playwright-core';
import type { Namespace } from '../src/foundation/qz';

declare const QZ: Required<Namespace>;

/** Stops requesting prices, after those on their way have arrived. */
export async function freezePrices(page: Page): Promise<void> {
  await page.evaluate(async () => {
    QZ.app.paused = true;
    await QZ.app.tick(true);
  });
}
