import { afterEach, expect, test, vi } from 'vitest';
import { createHost, type HostResult, type HostOptions } from '../../../tests/fakes/simulated-host';
import type { Bytes } from './file-dialogs';

const PICTURE = Uint8Array.from([137, 80, 78, 71]) as Bytes;

async function inside(options: HostOptions) {
  vi.resetModules();
  vi.stubGlobal('QZAndroid', createHost(options).bridge);
  return import('./file-dialogs');
}

const says = (status: number, text?: string) => (): HostResult => ({ status, text });

afterEach(() => void vi.unstubAllGlobals());

test('saving a file returns its name, reports that the user cancelled, or fails with the host’s reason', async () => {
  const answers = [says(1, 'given.json'), says(1, ''), says(0), says(-1, 'no room')];
  const log = vi.fn<(operation: string, args: readonly unknown[]) => void>();
  const { saveFile } = await inside({ kind: 'android', log, answer: { saveDocument: () => answers.shift()?.() } });
  const save = () => saveFile('a.json', 'application/json', PICTURE);
  expect(await save()).toEqual({ ok: true, name: 'given.json' });
  expect(log).toHaveBeenCalledWith('saveDocument', ['a.json', 'application/json', 'iVBORw==']);
  expect(await save()).toEqual({ ok: true, name: 'a.json' });
  expect(await save()).toEqual({ ok: false, cancelled: true });
  await expect(save()).rejects.toThrow(/^Не удалось сохранить файл: no room$/);
});

test.each<[string, HostOptions, object]>([
  ['into the gallery', { kind: 'android' }, { ok: true, name: 'card.png', gallery: true, folder: false }],
  [
    'through the dialog when the host wants it',
    { kind: 'android', answer: { saveImage: says(-2), saveDocument: says(1, 'b.png') } },
    { ok: true, name: 'b.png' },
  ],
  ['through the dialog of an older host', { kind: 'android', lacks: ['saveImage'] }, { ok: true, name: 'card.png' }],
  [
    'where the user chose',
    { kind: 'windows', answer: { saveImageAs: says(1, 'C:\\Users\\x\\Pictures\\mine.png') } },
    { ok: true, path: 'C:\\Users\\x\\Pictures\\mine.png', name: 'mine.png', chosen: true },
  ],
  [
    'into the app’s folder of an older Windows program',
    { kind: 'windows', lacks: ['saveImageAs'] },
    { ok: true, name: 'card.png', gallery: true, folder: true },
  ],
])('an image is saved %s', async (_, options, answer) => {
  const { saveImageAs } = await inside(options);
  expect(await saveImageAs('card.png', 'image/png', PICTURE)).toEqual(answer);
});

test('copying an image fails with the host’s reason if there is one', async () => {
  const answers = [says(1), says(-1), says(-1, 'busy')];
  const { canCopyImage, copyImage } = await inside({
    kind: 'windows',
    answer: { copyImage: () => answers.shift()?.() },
  });
  expect(canCopyImage()).toBe(true);
  expect(await copyImage(PICTURE)).toBe(true);
  await expect(copyImage(PICTURE)).rejects.toThrow(/^Не удалось скопировать картинку$/);
  await expect(copyImage(PICTURE)).rejects.toThrow(/^Не удалось скопировать картинку: busy$/);
  expect((await inside({ kind: 'android' })).canCopyImage()).toBe(false);
});

test('opened files are returned with their bytes, and only the Windows program gets a filter for their type', async () => {
  const picked = JSON.stringify([{ name: 'a.png', data: 'iVBORw==' }]);
  for (const [kind, args] of [
    ['android', [false]],
    ['windows', [false, 'image/*']],
  ] as const) {
    const log = vi.fn<(operation: string, args: readonly unknown[]) => void>();
    const wrong = ['not JSON', '{"name":"a.png"}', '[null]', '[{"name":"a.png"}]'];
    const answers = [says(1, picked), says(1, '[]'), says(0), says(-1, 'denied'), says(-1)];
    answers.push(...wrong.map((text) => says(1, text)));
    const { openFiles } = await inside({ kind, log, answer: { openDocuments: () => answers.shift()?.() } });
    expect(await openFiles('image/*', false)).toEqual([{ name: 'a.png', bytes: PICTURE }]);
    expect(log).toHaveBeenCalledWith('openDocuments', args);
    expect(await openFiles()).toEqual([]);
    expect(await openFiles()).toEqual([]);
    await expect(openFiles()).rejects.toThrow(/^Не удалось открыть файл: denied$/);
    while (answers.length > 0) await expect(openFiles()).rejects.toThrow(/^Не удалось открыть файл$/);
  }
});
