// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { createEmptyDiary } from '../document/document';
import { openStoredDiary } from './open-stored-diary';

afterEach(() => {
  vi.restoreAllMocks();
  delete QZ.cloud;
});

test.each([
  ['a whole file', createEmptyDiary(), 0],
  ['none that can be read', null, 1],
  ['one that has lost its operations', { ...createEmptyDiary(), ops: 'damaged' }, 1],
  ['one with an operation of no day', { ...createEmptyDiary(), ops: [{ id: 'a', d: 7 }] }, 1],
])('the synchronisation is told of a new start only if the file is damaged: %s', (_, file, times) => {
  const begunAnew = vi.fn<() => void>();
  QZ.cloud = { begunAnew } as never;
  vi.spyOn(store, 'load').mockReturnValue(file as never);
  vi.spyOn(store, 'save').mockReturnValue();
  openStoredDiary();
  expect(begunAnew).toHaveBeenCalledTimes(times);
});
