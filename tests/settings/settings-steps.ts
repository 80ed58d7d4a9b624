/** Helpers for the tests of the settings. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { inject, onTestFinished } from 'vitest';
import type { Settings } from '../../server/settings';
import { startServer } from '../start-server';

/** Records the page's calls to the native host from now on: the name and the arguments of each, in one line. */
export function recordHostCalls(page: Page): string[] {
  const calls: string[] = [];
  page.on('console', (message) => message.text().startsWith('host ') && calls.push(message.text().slice(5)));
  return calls;
}

/** Starts a server with its own feature access settings. */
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
  /** Restarts the server at the same address. */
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
