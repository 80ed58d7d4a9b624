/** A listening server with a data folder of its own, for the tests of all that needs an account. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { anotherDevice, newAccount, type SignedIn } from '../../tests/accounts';
import { lastCode } from '../../tests/letters';
import { createServer } from '../app';
import type { Settings } from '../settings';

/** Only the date is faked, and it stands still until a test moves it. */
export function later(ms: number): void {
  if (!vi.isFakeTimers()) vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  vi.setSystemTime(Date.now() + ms);
}

export async function testServer(own: Partial<Settings> = {}) {
  const dataDir = own.dataDir ?? mkdtempSync(join(tmpdir(), 'jovimar-accounts-'));
  const at = { port: 0, host: '127.0.0.1' };
  const app = await createServer({ ...at, dataDir, pageDir: null, simulated: true, marketRate: 1000, ...own });
  onTestFinished(async () => {
    await app.close();
    if (!own.dataDir) rmSync(dataDir, { recursive: true, force: true });
  });
  const place = { address: await app.listen(at), dataDir };

  /** Asks as one device. Gives the answer's fields, and its status beside them. */
  function as(who?: { token: string }, remoteAddress = '127.0.0.1') {
    const headers = { 'x-platform': 'web', ...(who && { authorization: `Bearer ${who.token}` }) };
    const ask = (method: 'GET' | 'POST' | 'PUT') => async (path: string, payload?: object) => {
      const answer = await app.inject({ method, url: `/v1${path}`, payload, headers, remoteAddress });
      return Object.assign(answer.json(), { status: answer.statusCode });
    };
    return { get: ask('GET'), post: ask('POST'), put: ask('PUT') };
  }

  return {
    ...place,
    ...as(),
    app,
    as,
    code: (mail: string) => lastCode(dataDir, mail),
    newAccount: (mail?: string) => newAccount(place, mail),
    anotherDevice: (account: SignedIn) => anotherDevice(place, account),
  };
}

export type TestServer = Awaited<ReturnType<typeof testServer>>;
