import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { requestWithSession } from '../../account/client/requests';
import { native } from '../../foundation/native';
import { MINUTE } from '../../foundation/time/durations';
import type { VaultKey } from '../vault/keys';
import { createExchangeKeyReport } from './key-report';
import { loadExchangeKeyReportState, saveExchangeKeyReportState } from './report-state';
import { reportExchangeKeys } from './report';
import { showMessageDialog } from '../../foundation/ui/sheets/dialogs';

vi.mock('../../app/app', () => ({ app: { rerender() {} } }));
vi.mock('../../foundation/ui/sheets/stack', () => ({ isSheetOpen: () => false }));
vi.mock('../../foundation/ui/sheets/dialogs', () => ({ showMessageDialog: vi.fn<() => void>() }));
vi.mock('../../foundation/store', () => ({ store: { loadAux() {}, saveAux() {} } }));
vi.mock('../../account/client/account-record', () => ({
  isUserSignedIn: () => true,
  getSignedInUser: () => ({ id: 'u' }),
}));
vi.mock('../../account/client/requests', () => ({ requestWithSession: vi.fn<() => unknown>() }));

const KEY: VaultKey = { id: 'vault-id', ex: 'okx', hint: 'ab12…cd34', pub: { host: 'www.okx.com' } };
let vault: VaultKey[];

/** Runs `reportExchangeKeys` and returns the HTTP methods of the requests that it has sent. */
async function sent(): Promise<string[]> {
  vi.mocked(requestWithSession).mockClear();
  await reportExchangeKeys();
  return vi.mocked(requestWithSession).mock.calls.map(([method]) => method);
}

beforeEach(() => {
  vi.useFakeTimers();
  vault = [KEY];
  saveExchangeKeyReportState({ sig: null, ack: [], had: false });
  vi.mocked(requestWithSession).mockResolvedValue({});
  vi.spyOn(native, 'sync').mockImplementation((name) => {
    if (name === 'vaultDelete') vault = [];
    return JSON.stringify(vault);
  });
});

afterEach(() => void vi.useRealTimers());

test('a report contains nothing of the key itself and is sent again only after a change or half an hour', async () => {
  expect(await sent()).toEqual(['PUT']);
  expect(JSON.stringify(vi.mocked(requestWithSession).mock.calls)).not.toMatch(/vault-id|…|okx\.com/);
  vi.advanceTimersByTime(29 * MINUTE);
  expect(await sent()).toEqual([]);
  vi.advanceTimersByTime(2 * MINUTE);
  expect(await sent()).toEqual(['PUT']);
  vault = [{ ...KEY, trade: true }];
  expect(await sent()).toEqual(['PUT']);
  vault = [];
  expect([await sent(), await sent()]).toEqual([['PUT'], []]);
});

test('a revoked key is deleted at once, and the deletion is confirmed until the server has received it', async () => {
  const { id } = await createExchangeKeyReport(KEY, loadExchangeKeyReportState().dev);
  let hears = false;
  vi.mocked(requestWithSession).mockImplementation(async (method) => {
    if (method === 'POST' && !hears) throw new Error('no connection');
    return { revoked: [{ id }] };
  });
  expect([await sent(), vault]).toEqual([['PUT', 'POST'], []]);
  expect(await sent()).toEqual(['PUT', 'POST']);
  hears = true;
  expect([await sent(), await sent()]).toEqual([['PUT', 'POST'], []]);
  expect(showMessageDialog).toHaveBeenCalledOnce();
});
