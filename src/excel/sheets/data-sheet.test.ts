// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { cloud } from '../../account/cloud';
import { diarySynchroniser } from '../../account/cloud/live-sync';
import { server } from '../../account/server';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import { HOUR } from '../../foundation/time/durations';
import { openDataSheet } from './data-sheet';

test.each([
  ['everything is saved', {}, ''],
  ['nothing has changed since the connection was lost', { error: 'нет связи' }, ''],
  [
    'changes can’t be uploaded',
    { error: 'нет места', dirty: true },
    'Синхронизировано 3 ч назад · есть новые изменения',
  ],
])('the export page says how old the account’s copy is if it lacks something: %s', (_, status, text) => {
  document.body.innerHTML = '<div id="sheet-root"></div>';
  engine.set(createDiary());
  vi.spyOn(server, 'signedIn').mockReturnValue(true);
  const known = { ...diarySynchroniser.getStatus(), savedAt: Date.now() - 3 * HOUR, ...status };
  vi.spyOn(diarySynchroniser, 'getStatus').mockReturnValue(known);
  vi.spyOn(cloud, 'status').mockReturnValue(known);
  openDataSheet();
  expect(document.querySelector('.data-note')?.textContent.split('запасной путь.')[1]?.trim()).toBe(text);
});
