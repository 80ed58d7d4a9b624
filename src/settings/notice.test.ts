// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { NOON, advanceTime, refusal, startApp, useFreshDevice } from '../../tests/fakes/settings-app';
import { MINUTE } from '../foundation/time/durations';

beforeEach(useFreshDevice);

async function withService(service: object) {
  const app = await startApp();
  Object.assign(app.answers, {
    '/config': { items: {}, service: { rev: '1', ...service } },
    '/service': { same: true },
  });
  await app.cond.fetch(true);
  /** Closes the announcements that appear one after the other, and returns their texts. */
  const readAll = async (): Promise<string[]> => {
    await advanceTime(1200);
    const text = app.ui.$('.notice-text', app.sheet() ?? document.head)?.textContent;
    return app.ui.closeTopSheet() ? [text ?? '', ...(await readAll())] : [];
  };
  return { ...app, readAll };
}

test('maintenance and announcements wait until no sheet is open, and appear one by one, each as often as it should', async () => {
  const service = {
    maintenance: { on: true, text: 'works' },
    notices: [{ id: 'a', text: 'once' }, 7, { id: 'b', text: { odd: 1 } }, { id: 'c', text: 'always', mode: 'always' }],
  };
  const { notice, ui, sheetText, readAll } = await withService(service);
  const form = ui.sheet({ title: 'Form' });
  notice.start();
  await advanceTime(5000);
  expect(sheetText()).toContain('Form');
  form.close();
  expect(await readAll()).toEqual(['works', 'once', 'always']);

  const afterAway = (minutes: number): Promise<string[]> => {
    notice.onPause();
    vi.setSystemTime(Date.now() + minutes * MINUTE);
    notice.onResume();
    return readAll();
  };
  expect(await afterAway(20)).toEqual([]);
  expect(await afterAway(31)).toEqual(['works', 'always']);
  const again = await withService(service);
  again.notice.start();
  expect(await again.readAll()).toEqual(['works', 'always']);
});

test('an announcement appears and disappears at its set times while the app is open', async () => {
  const [from, to] = [NOON + 10_000, NOON + 20_000];
  const { QZ, notice, sheetText } = await withService({ nextAt: from, notices: [{ id: 'a', text: 'Now', from, to }] });
  notice.start();
  const told = vi.fn<(value: unknown) => void>();
  QZ.on('notice', told);
  await advanceTime(10_000);
  expect(sheetText()).toBe('');
  await advanceTime(1500);
  expect(sheetText()).toContain('Now');
  await advanceTime(10_000);
  expect(told).toHaveBeenLastCalledWith({ maintenance: null, notice: null });
});

async function refused() {
  const app = await withService({});
  app.answers['/avg'] = refusal(503, { code: 'maintenance', body: { text: 'Back soon' } });
  await app.server.request('GET', '/avg').catch(() => {});
  return app;
}

test('a refused request starts maintenance at once, and only a path that maintenance closes ends it by responding', async () => {
  const { notice, net, server, answers } = await refused();
  expect(String(notice.stripHtml())).toContain('Back soon');
  expect(net.route.pausedUntil).toBe(NOON + 2 * MINUTE);
  for (const path of ['/health', '/service', '/support/telegram', '/auth/login', '/app/latest', '/avg']) {
    expect(notice.down()).toBe(true);
    answers[path] = {};
    await server.request('GET', path);
  }
  expect([notice.down(), net.route.pausedUntil]).toEqual([false, 0]);
});

test('the server’s service state continues or ends maintenance', async () => {
  const { notice, net, answers, times } = await refused();
  answers['/config'] = { items: {}, service: { rev: '2', maintenance: { on: true } } };
  await advanceTime(15 * MINUTE);
  expect([notice.down(), net.route.pausedUntil > Date.now()]).toEqual([true, true]);
  answers['/service'] = { rev: '3', maintenance: null };
  await notice.check();
  const asked = times('/config');
  await advanceTime(5 * MINUTE);
  expect([notice.down(), net.route.pausedUntil, times('/config')]).toEqual([false, 0, asked]);
});

test('an administrator can use the server during maintenance, and prices keep their route', async () => {
  const { notice, net } = await withService({ maintenance: { on: true, bypass: true } });
  expect([notice.down(), net.route.pausedUntil]).toEqual([false, 0]);
  expect(String(notice.stripHtml())).toContain('Серверы отключены для пользователей');
});

test('a new sign-in is shown in one line, and ending a session that is already over shows no error', async () => {
  const { cond, server, ui, sheet, toasts } = await startApp();
  const seen = vi.fn<(id: string) => void>();
  server.newSignIns = () => [
    { id: 'a', platform: 'android', version: '4.8.0', via: 'password', created: '2026-12-06T14:05:00', ip: '10.0.0.1' },
    { id: 'b', via: 'oauth:corp', created: 'never' },
  ];
  server.signInSeen = seen;
  server.endSession = () => Promise.reject(refusal(404, { code: 'no_session' }));
  const place = document.body.appendChild(document.createElement('div'));
  cond.mountBanner(place);
  cond.mountBanner(place);
  expect(ui.$$('small', place).map(({ textContent }) => textContent)).toEqual([
    'Android 4.8.0 · по паролю · 06.12.2026 14:05 · 10.0.0.1',
    'Неизвестное приложение · через corp',
  ]);
  ui.$('[data-signin="a"] [data-itsme]')?.click();
  ui.$('[data-signin="b"] [data-endsession]')?.click();
  ui.$('.danger', sheet())?.click();
  await advanceTime(0);
  expect([seen.mock.calls, toasts]).toEqual([[['a'], ['b']], []]);
});
