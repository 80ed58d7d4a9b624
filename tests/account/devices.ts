/** Helpers that open browsers as the devices of an account, synchronise them and check their diaries. */
import type { Page } from 'playwright-core';
import { expect, inject } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import type { SignedIn } from '../test-accounts';
import { type PageOptions, openInBrowser } from '../open-in-browser';
import { getLastCode } from '../sent-emails';
import { PASSWORD } from './sign-in-steps';

declare const QZ: Required<Namespace>;

export const getServerPlace = () => ({ address: inject('address'), dataDir: inject('dataDir') });

export function openDevice(account: SignedIn | null, look: PageOptions = {}): Promise<Page> {
  const { token, user, key } = account ?? {};
  const storage = account ? { 'qz-aux-qz-account': { token, user, key } } : {};
  const globals = { QZ_CLOUD_DELAY_MS: 50, QZ_CLOUD_RETRY_MS: 300 };
  return openInBrowser({ storage, globals, reducedMotion: true, expected: /status of (401|409|429)|ERR_/, ...look });
}

export async function addDeposit(page: Page, note: string): Promise<void> {
  await page.evaluate(async (text) => {
    const asset = QZ.engine.ensureBuiltin('USDT')?.id;
    QZ.engine.addOp({
      type: 'deposit',
      d: QZ.util.addDays(QZ.util.today(), -2),
      asset,
      qty: 500,
      price: 1,
      note: text,
    });
    await QZ.app.afterDataChange();
  }, note);
}

/** Returns the notes of all operations in all portfolios, sorted and separated by commas. */
function readNotes(page: Page): Promise<string> {
  return page.evaluate(() => {
    const copy = QZ.cloud.backupObject();
    const ops = [copy, ...(copy.portfolios ?? [])].flatMap(({ db }) => db.ops);
    return ops
      .map(({ note }) => note)
      .toSorted()
      .join();
  });
}

export const expectNotes = (page: Page, wanted: string): Promise<void> =>
  expect.poll(() => readNotes(page)).toBe(wanted);

/**
 * Synchronises the device. Returns the revision of its diary, or null if something failed or is still to be
 * synchronised.
 */
function syncOnce(page: Page): Promise<number | null> {
  return page.evaluate(async () => {
    await QZ.cloud.check();
    const { rev, dirty, newer, error } = QZ.cloud.status();
    return dirty || newer || error ? null : rev;
  });
}

export async function waitUntilSynced(...pages: Page[]): Promise<void> {
  const agree = async (): Promise<boolean> => {
    const revs = [...(await Promise.all(pages.map(syncOnce))), ...(await Promise.all(pages.map(syncOnce)))];
    return revs.every((rev) => rev && rev === revs[0]);
  };
  await expect.poll(agree).toBe(true);
}

/**
 * Disconnects a device while the user of another one chooses which diary to keep. Otherwise the device may upload a
 * closed day or a late exchange rate, and the choice is refused because the account has a newer copy. Returns the
 * function that connects the device again.
 */
export async function disconnect(page: Page): Promise<() => Promise<void>> {
  await page.context().setOffline(true);
  return () => page.context().setOffline(false);
}

/**
 * Signs in by calling the app's functions instead of filling in its form. Returns what happened to the diaries, for
 * example "restored" if the device received the account's diary, or "ask" if the user must choose one.
 */
export async function signIn(page: Page, mail: string, password = PASSWORD): Promise<unknown> {
  const enter = (code?: string): Promise<string | null> =>
    page.evaluate(
      async ([name, secret, proof]) => {
        const outcome = await QZ.server.login(name, secret, proof);
        return outcome.token ? QZ.cloud.afterSignIn(outcome.backup) : null;
      },
      [mail, password, code] as const,
    );
  // A device that the account doesn't know yet needs a code from an e-mail.
  return (await enter()) ?? enter(getLastCode(inject('dataDir'), mail));
}
