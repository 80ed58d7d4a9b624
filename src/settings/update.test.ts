// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { HostOptions } from '../../tests/fakes/simulated-host';
import { NOON, advanceTime, refusal, startApp, useFreshDevice } from '../../tests/fakes/settings-app';
import { HOUR, MINUTE } from '../foundation/time/durations';
import { isNewerBuild } from './update/versions';

/**
 * The size is 4,194,304 bytes, which the sheet shows as "4,0 МБ". The checksum has 64 characters,
 * so the build counts as one that the host can install itself.
 */
const BUILD = { version: '9.1.0', url: 'https://example.com/a.apk', size: 2 ** 22, sha256: 'a'.repeat(64) };

beforeEach(useFreshDevice);

/**
 * Starts the app with an update already found. The forced check skips the hourly limit, and the
 * fields in `build` replace those of `BUILD`.
 */
async function offering(build: object, host?: HostOptions) {
  const app = await startApp(host);
  app.answers['/app/latest'] = { ...BUILD, ...build };
  await app.update.check(true);
  return app;
}

// Build codes decide when both are known: 9.0.0 with code 511 is older than 5.1.2 with 512. With
// code 0 the versions are compared number by number, so 5.0.10 is above 5.0.9.
test.each([
  ['5.0.10', 0, '5.0.9', 0, true],
  ['2.4.0', 0, '2.4', 0, false],
  ['9.0.0', 511, '5.1.2', 512, false],
  ['5.0.0', 513, '5.1.2', 512, true],
  ['9.0.0', 0, 'dev', 0, false],
])('%s (build %i) is newer than %s (%i): %s', (version, code, own, ownCode, newer) => {
  expect(isNewerBuild({ version, code }, { version: own, code: ownCode })).toBe(newer);
});

// Only the path of the link decides the file type, not the query, the fragment or the host name.
// In the link with "@", the real host is the part after that sign.
test.each([
  ['android', 'https://example.com/a.apk?from=b.exe', true],
  ['android', 'https://example.com/a.EXE?x=1', false],
  ['android', 'http://example.com/a.apk', false],
  ['android', 'https://example.com@evil.example/a.apk', false],
  ['windows', 'https://example.com/a.exe?x=1', true],
  ['windows', 'https://example.com/a.apk#.exe', false],
  ['windows', 'https://example.exe', false],
] as const)('on %s an update with the link %s is offered: %s', async (kind, url, offered) => {
  expect((await offering({ url }, { kind })).update.available() !== null).toBe(offered);
  // The same link is now read from the saved record, without asking the server, and has to be
  // judged in the same way.
  const store = new Map([['qz-update.json', JSON.stringify({ latest: { ...BUILD, url } })]]);
  expect((await startApp({ kind, store })).update.available() !== null).toBe(offered);
});

// The file already names 9.1.0, with a line break that is trimmed, so that version isn't
// announced. The first check runs after 4 seconds, and resuming at 30 minutes is too early for
// another. The timer fires every 61 minutes, at 61 and 122, which makes three requests by minute
// 150. The fourth comes from resuming with the clock put back, when the last check seems to lie in
// the future.
test('the server is asked for updates every hour, also after the clock was put back, and each version is announced once', async () => {
  const store = new Map([['update-notified.json', '9.1.0\n']]);
  const { update, answers, times, calls, toasts } = await startApp({ kind: 'android', store });
  answers['/app/latest'] = BUILD;
  update.start();
  await advanceTime(30 * MINUTE);
  update.onResume();
  expect([times('/app/latest'), calls('notifyKind')]).toEqual([1, []]);
  answers['/app/latest'] = { ...BUILD, version: '9.2.0' };
  await advanceTime(2 * HOUR);
  vi.setSystemTime(NOON - HOUR);
  update.onResume();
  await advanceTime(0);
  expect([times('/app/latest'), toasts.length, store.get('update-notified.json')]).toEqual([4, 1, '9.2.0']);
  expect(calls('notifyKind')).toEqual([
    ['4205', 'Вышла Jovimar 9.2.0', 'Нажмите, чтобы скачать и установить', 'update'],
  ]);
});

test('a new version is announced only after an open sheet has closed', async () => {
  const { update, answers, whatsNew, toasts } = await startApp();
  answers['/app/latest'] = BUILD;
  const sheet = whatsNew.show();
  await update.check(true);
  // The message looks for an open sheet every 1.2 seconds, so it has tried about fifty times by
  // now and is still waiting.
  await advanceTime(MINUTE);
  expect(toasts).toEqual([]);
  sheet.close();
  await advanceTime(MINUTE);
  expect(toasts).toHaveLength(1);
});

test('the update sheet calls this version the latest only if the server has said so', async () => {
  const { update, answers, ui, sheetText, times } = await startApp();
  answers['/app/latest'] = refusal(500);
  // Both calls share one pending request. Only the forced one passes its error on; the other
  // returns null.
  const [quiet, forced] = [update.check(), update.check(true)];
  await expect(forced).rejects.toThrow('HTTP 500');
  expect([await quiet, times('/app/latest')]).toEqual([null, 1]);
  update.sheet();
  await advanceTime(0);
  expect(sheetText()).not.toMatch(/последняя|HTTP|Проверяю/);
  // The order matters. Status 404 counts as a successful check and sets `checkedAt`, so in the
  // second round only the failure flag keeps the sheet from calling this version the latest.
  for (const [status, said, unsaid] of [
    [404, 'У вас последняя версия', 'HTTP'],
    [500, 'временно недоступен', 'последняя'],
  ] as const) {
    answers['/app/latest'] = refusal(status);
    ui.$('[data-upd="check"]')?.click();
    await advanceTime(0);
    expect([sheetText().includes(said), sheetText().includes(unsaid)]).toEqual([true, false]);
  }
});

test('the native host never downloads a build without a checksum, and its link is opened instead', async () => {
  const { update, calls } = await offering({ sha256: 'abc' }, { kind: 'android' });
  await update.install();
  expect([calls('downloadUpdate'), calls('openUrl')]).toEqual([[], [[BUILD.url]]]);
});

test.each([
  ['9.1.0', 2],
  ['9.2.0', 1],
])(
  'after the system’s permission screen, with %s on offer, the installer has started %i times',
  async (version, starts) => {
    const host: HostOptions = { kind: 'android', answer: { installUpdate: () => 'permission' } };
    const { update, answers, calls } = await offering({}, host);
    void update.install();
    // The first call is still downloading, so the second returns false and starts no other
    // download.
    expect(await update.install()).toBe(false);
    await advanceTime(1000);
    answers['/app/latest'] = { ...BUILD, version };
    await update.check(true);
    // The installer starts again only if the downloaded version is still the one on offer. With
    // 9.2.0 on offer, the file of 9.1.0 no longer counts as downloaded.
    update.onResume();
    expect([calls('downloadUpdate').length, calls('installUpdate').length]).toEqual([1, starts]);
  },
);

test('a damaged download is reported and offered again, and an installed build’s file is deleted', async () => {
  const store = new Map<string, string>();
  const { update, sheetText, calls } = await offering({ sha256: '0'.repeat(64) }, { kind: 'android', store });
  update.sheet();
  void update.install();
  await advanceTime(300);
  expect(sheetText()).toContain('2,0 / 4,0 МБ');
  await advanceTime(1000);
  expect(sheetText()).toMatch(/файл повреждён[^]*Повторить/);
  expect(sheetText()).not.toContain('браузер');
  expect(calls('installUpdate')).toEqual([]);

  // The second start shares the store, so it reads the saved 9.1.0. Once that is the installed
  // version, `start` tells the host to delete the file.
  const installed = await startApp({ kind: 'android', store });
  Object.assign(installed.QZ.app ?? {}, { version: '9.1.0' });
  installed.update.start();
  expect(installed.calls('clearUpdate')).toHaveLength(1);
});

test.each([
  ['package', 'это не файл Jovimar', false],
  ['signature', 'это не файл Jovimar', false],
  ['older', 'старее установленной', false],
  ['connection reset', 'connection reset', true],
  [null, 'Нет соединения', true],
])('after the error "%s" a download in the browser is offered only if no file arrived', async (text, said, browser) => {
  const { QZ, update, sheetText } = await offering(
    {},
    { kind: 'android', answer: { downloadUpdate: () => ({ status: -1, text }) } },
  );
  update.sheet();
  await update.install();
  // A late progress message arrives after the error, and then nothing for two minutes. The error must stay visible.
  QZ.onUpdateProgress?.(1, 2);
  // A null reason becomes `NO_RESPONSE`, which the late message clears. The timeout of 60 seconds
  // then sets it again, within these two minutes.
  await advanceTime(2 * MINUTE);
  expect(sheetText()).toContain(said);
  expect(sheetText().includes('Скачать через браузер')).toBe(browser);
});

test('a stalled download can be restarted, and is still installed if it finishes after all', async () => {
  const ends: ((answer: object) => void)[] = [];
  const downloadUpdate = () => new Promise((end) => ends.push(end));
  const { QZ, update, ui, sheetText, calls } = await offering({}, { kind: 'android', answer: { downloadUpdate } });
  const button = () => ui.$('[data-upd="install"]') as HTMLButtonElement;
  update.sheet();
  void update.install();
  // The progress message after 50 seconds restarts the timeout of 60 seconds. At 100 seconds only
  // 50 have passed without data, so the button is still disabled; 11 more make 61, and the
  // download counts as failed.
  await advanceTime(50_000);
  QZ.onUpdateProgress?.(1000, 4000);
  await advanceTime(50_000);
  expect(button().disabled).toBe(true);
  await advanceTime(11_000);
  expect([button().disabled, sheetText().includes('Нет соединения')]).toEqual([false, true]);
  // The first call of `install` is still waiting for this answer, so it marks the download as
  // ready and starts the installer despite the earlier timeout.
  ends[0]?.({ status: 1 });
  await advanceTime(0);
  expect(calls('installUpdate')).toHaveLength(1);
});
