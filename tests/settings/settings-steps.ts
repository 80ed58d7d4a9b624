/** Helpers for tests that check calls to the native host or need a server of their own. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { inject, onTestFinished } from 'vitest';
import type { Settings } from '../../server/settings';
import { startServer } from '../start-server';

/**
 * Returns a list to which each later call from the page to the native host is added, as one line with its name and
 * arguments. Arguments that may contain secrets or the diary are left out.
 */
export function recordHostCalls(page: Page): string[] {
  const calls: string[] = [];
  page.on('console', (message) => message.text().startsWith('host ') && calls.push(message.text().slice(5)));
  return calls;
}

/**
 * Starts a server with its own data folder. `conditions` are the owner's settings, such as announcements, feature
 * access and app updates; `edit` replaces them later. `own` are other settings of the server.
 */
export async function startOwnServer(
  conditions: object = {},
  own: Partial<Settings> = {},
  atEnd: (close: () => Promise<void>) => void = onTestFinished,
) {
  const dataDir = mkdtempSync(join(tmpdir(), 'jovimar-owner-'));
  const edit = (next: object): void => writeFileSync(join(dataDir, 'conditions.json'), JSON.stringify(next));
  edit(conditions);
  const settings = { dataDir, pageDir: inject('pageDir'), ...own };
  let { server, address } = await startServer(settings);
  /** Restarts the server at the same address. `meanwhile` runs while the server is stopped. */
  async function restart(meanwhile?: () => Promise<unknown>): Promise<void> {
    await server.close();
    await meanwhile?.();
    ({ server } = await startServer({ ...settings, port: Number(new URL(address).port) }));
  }
  atEnd(async () => {
    await server.close();
    rmSync(dataDir, { recursive: true, force: true });
  });
  return { address, dataDir, edit, restart };
}
