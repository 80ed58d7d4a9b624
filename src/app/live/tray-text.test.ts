import { afterEach, expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { state } from '../state';
import { updateTrayText } from './tray-text';

afterEach(() => {
  delete (QZ as Partial<typeof QZ>).lock;
  vi.restoreAllMocks();
});

test('the tray of an empty portfolio shows no value of the one that was open before', () => {
  const sync = vi.spyOn(native, 'sync');
  engine.set(createDiary());
  updateTrayText();
  expect(sync).toHaveBeenCalledWith('trayStatus', 'Jovimar');
});

test('the tray shows no amount while the app is locked', () => {
  const sync = vi.spyOn(native, 'sync');
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 6000);
  Object.assign(QZ, { lock: { isLocked: () => true } });
  Object.assign(state, { live: { usd: 100 } });
  updateTrayText();
  expect(sync).toHaveBeenCalledExactlyOnceWith('trayStatus', 'Jovimar');
});
