// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { replaceStoredAccount } from '../../../account/client/account-record';
import { net } from '../../../foundation/net';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { openProfileEditor } from './profile-editor';
import { $ } from '../../../foundation/ui/elements';

const SAVED = { nick: 'Ida', about: '', tickers: [] };
const asked = vi.spyOn(net, 'requestJson');
const sent = (): unknown[] =>
  asked.mock.calls.flatMap(([method, , , body]) => (method === 'PUT' ? JSON.parse(String(body)) : []));
const signIn = (id: string): void => replaceStoredAccount({ token: id, user: { id, kind: 'account' }, sync: {} });
let sheet: Sheet;

const part = (selector: string) => $(selector, sheet.el) as HTMLInputElement;

async function opened(saved: object = SAVED): Promise<void> {
  asked.mockResolvedValueOnce(saved);
  sheet = openProfileEditor() as Sheet;
  await vi.advanceTimersByTimeAsync(0);
}

async function type(field: string, value: string): Promise<void> {
  Object.assign(part(`[data-f="${field}"]`), { value }).dispatchEvent(new Event('input', { bubbles: true }));
  await vi.advanceTimersByTimeAsync(0);
}

async function press(selector = '.btn.primary'): Promise<void> {
  part(selector).click();
  await vi.advanceTimersByTimeAsync(0);
}

beforeEach(async () => {
  vi.useFakeTimers();
  vi.stubGlobal('QZ_SERVER_BASE', 'https://main.example');
  localStorage.clear();
  asked.mockReset();
  signIn('ida');
  await opened();
});
afterEach(() => {
  sheet.close();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a new name is sent again with the code from the e-mail; a wrong code keeps the code field and its countdown', async () => {
  await type('nick', 'Max');
  asked.mockResolvedValueOnce({ codeRequired: true, email: 'ida@mail.example', retryAfter: 30 });
  await press();
  await vi.advanceTimersByTimeAsync(10_000);
  asked.mockRejectedValueOnce(Object.assign(new Error('no'), { status: 400, code: 'wrong_code' }));
  await type('code', '11x1111');
  expect([part('.au-error').textContent, part('[data-resend]').textContent]).toEqual([
    'Неверный код',
    'Новый код через 20 сек',
  ]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(part('[data-resend]').disabled).toBe(false);

  asked.mockResolvedValueOnce({ ...SAVED, nick: 'Max' });
  await type('code', '222222');
  const changes = { ...SAVED, nick: 'Max' };
  expect([sent(), sheet.closed]).toEqual([
    [changes, { ...changes, code: '111111' }, { ...changes, code: '222222' }],
    true,
  ]);
});

test('until a slow save has finished, the save button shows the progress, and nothing can be changed that would be lost', async () => {
  await opened({ ...SAVED, depositShow: true });
  asked.mockImplementationOnce(() => new Promise((done) => setTimeout(done, 9000, SAVED)));
  await press();
  expect([part('.btn.primary').textContent, part('.btn.primary').disabled]).toEqual(['Сохраняю…', true]);
  await press('[data-deposit]');
  expect([part('[data-deposit]').getAttribute('aria-checked'), part('textarea').readOnly]).toEqual(['true', true]);
  await vi.advanceTimersByTimeAsync(9000);
  expect(sheet.closed).toBe(true);
});

test('text typed just before the editor closed is restored when it opens again, until the user reverts to the saved text', async () => {
  await type('about', 'Holds');
  sheet.close();
  await vi.advanceTimersByTimeAsync(400);
  await opened();
  expect(part('textarea').value).toBe('Holds');
  await press('[data-revert]');
  expect(part('textarea').value).toBe('');
  await opened();
  expect(part('[data-revert]')).toBeNull();
});

test('an open editor saves nothing to another account that has signed in since', async () => {
  await type('about', 'Holds');
  signIn('max');
  await press();
  expect([sent(), part('.au-error').textContent]).toEqual([[], 'Сессия завершена — войдите снова']);
});

test('if the response to publishing the deposit was lost, the next save can still turn it off', async () => {
  await opened({ ...SAVED, depositShow: false });
  asked.mockRejectedValue(new Error('no answer'));
  for (const _ of ['on', 'off']) {
    await press('[data-deposit]');
    await press();
  }
  expect(sent().at(-1)).toMatchObject({ depositShow: false });
});
