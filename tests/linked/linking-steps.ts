/** Steps of a user who links an exchange account or a wallet. */
import type { Page } from 'playwright-core';
import type { DemoKey } from '../../server/simulated/accounts/demo-keys';
import type { Namespace } from '../../src/foundation/qz';

declare const QZ: Required<Namespace>;

export const topSheet = (page: Page) => page.locator('.sheet.show').last();

export function clickInSheet(page: Page, name: string): Promise<void> {
  return topSheet(page).getByRole('button', { name, exact: true }).first().click();
}

export async function createLinkedPortfolio(page: Page, kind: 'api' | 'wallet', name: string): Promise<void> {
  await page.evaluate(() => QZ.pf.createDialog());
  await page.waitForSelector('#pf-new-name:focus');
  await page.fill('#pf-new-name', name);
  await page.click(`[data-pfkind="${kind}"]`);
  await clickInSheet(page, 'Создать');
  await page.waitForSelector('.au-sheet.show');
}

export async function enterAndConnect(page: Page, fields: DemoKey | { addr: string }): Promise<void> {
  for (const [name, value] of Object.entries(fields)) await page.fill(`.sheet.show [data-f="${name}"]`, value);
  await clickInSheet(page, 'Подключить');
}

/**
 * Waits until the linked account was read for the first time, and opens the operations page, which shows the
 * connection's status.
 */
export async function waitForConnection(page: Page): Promise<void> {
  await page.waitForFunction(() => QZ.api.link()?.lastOk && !document.querySelector('.loading-overlay'));
  await page.evaluate(() => QZ.app.go('operations'));
  await page.waitForSelector('.api-state[data-state="ok"]');
}

export async function chooseFromMenu(page: Page, name: string): Promise<void> {
  await page.click('[data-apimenu]');
  await page.waitForSelector('.api-menu.show');
  await clickInSheet(page, name);
}
