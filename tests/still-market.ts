import type { Page } from 'playwright-core';
import type { Namespace } from '../src/foundation/qz';

declare const QZ: Required<Namespace>;

/** Prices stand still from now on: nobody asks for new ones, and those that were on their way have come. */
export async function freezePrices(page: Page): Promise<void> {
  await page.evaluate(async () => {
    QZ.app.paused = true;
    await QZ.app.tick(true);
  });
}
