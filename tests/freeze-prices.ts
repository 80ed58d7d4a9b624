import type { Page } from 'playwright-core';
import type { Namespace } from '../src/foundation/qz';

declare const QZ: Required<Namespace>;

/** Stops the regular price updates, and waits until a last one is complete. */
export async function freezePrices(page: Page): Promise<void> {
  await page.evaluate(async () => {
    QZ.app.paused = true;
    await QZ.app.tick(true);
  });
}
