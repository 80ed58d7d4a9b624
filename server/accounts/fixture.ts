/** Starts a test server with a data folder of its own, for tests that need an account. */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { URI } from 'otpauth';
import { onTestFinished, vi } from 'vitest';
import { signInOtherDevice, createAccount, createRandomKeys, type SignedIn } from '../../tests/test-accounts';
import { getLastCode } from '../../tests/sent-emails';
import { createServer } from '../app';
import type { Settings } from '../settings';

/**
 * Moves the simulated time forward by `ms` milliseconds. It stands still between two calls. Only `Date` is simulated,
 * not the timers.
 */
export function advanceTime(ms: number): void {
  if (!vi.isFakeTimers()) vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  vi.setSystemTime(Date.now() + ms);
}

export async function startTestServer(settings: Partial<Settings> = {}) {
  const dataDir = settings.dataDir ?? mkdtempSync(join(tmpdir(), 'jovimar-accounts-'));
  const listenOptions = { port: 0, host: '127.0.0.1' };
  const app = await createServer({
    ...listenOptions,
    dataDir,
    pageDir: null,
    simulated: true,
    marketRate: 1000,
    ...settings,
  });
  onTestFinished(async () => {
    await app.close();
    if (!settings.dataDir) rmSync(dataDir, { recursive: true, force: true });
  });
  const serverInfo = { address: await app.listen(listenOptions), dataDir };

  /**
   * Returns functions that send requests with this session, or as a visitor if there is none. They return the fields of
   * the JSON response together with its HTTP status.
   */
  function asDevice(session?: { token: string }, remoteAddress = '127.0.0.1') {
    const headers = { 'x-platform': 'web', ...(session && { authorization: `Bearer ${session.token}` }) };
    const createRequester = (method: 'GET' | 'POST' | 'PUT') => async (path: string, payload?: object) => {
      const answer = await app.inject({ method, url: `/v1${path}`, payload, headers, remoteAddress });
      return Object.assign(answer.json(), { status: answer.statusCode });
    };
    return { get: createRequester('GET'), post: createRequester('POST'), put: createRequester('PUT') };
  }

  return {
    ...serverInfo,
    ...asDevice(),
    app,
    as: asDevice,
    code: (mail: string) => getLastCode(dataDir, mail),
    newAccount: (mail?: string) => createAccount(serverInfo, mail),
    anotherDevice: (account: SignedIn) => signInOtherDevice(serverInfo, account),
  };
}

export type TestServer = Awaited<ReturnType<typeof startTestServer>>;

/** Creates the fields that a device sends to set a new password. */
export function createNewPasswordFields() {
  const { authKey, salt, iter, keyPw } = createRandomKeys();
  return { newAuthKey: authKey, newSalt: salt, newIter: iter, keyPw };
}

/** Returns the fields that a trusted device sends to sign in. */
export function createSignInFields({ user, authKey, deviceKey }: SignedIn) {
  return { email: user.mail, authKey, deviceKey };
}

/**
 * Turns on two-factor authentication for an account. The returned function `next` moves the clock forward and returns a
 * code that hasn't been used.
 */
export async function enableTwoFactorAuth(server: TestServer, account: SignedIn) {
  const device = server.as(account);
  const { secret, uri } = await device.post('/account/2fa/setup', { authKey: account.authKey });
  const next = (): string => {
    advanceTime(30_000);
    return URI.parse(uri).generate();
  };
  const code = next();
  const { recovery } = await device.post('/account/2fa/enable', { code });
  return { secret: secret as string, uri: uri as string, recovery: recovery as string[], code, next };
}

/**
 * Returns the content of all database files, so that tests can check which data somebody with a copy of these files
 * could read.
 */
export function readDatabaseFiles({ dataDir }: TestServer): Buffer {
  const names = readdirSync(dataDir).filter((name) => name.includes('.sqlite'));
  return Buffer.concat(names.map((name) => readFileSync(join(dataDir, name))));
}
