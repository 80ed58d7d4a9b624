// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { engine } from '../../../diary/engine';
import { DAY } from '../../../foundation/time/durations';
import { createLinkedDiary } from '../../fixture';
import { openConnectionMenu } from '../connection-menu';
import { renderAccountConnectionCard } from './connection-card';

test('without the key the card says how old the data are, and the menu promises no updates', () => {
  engine.set(createLinkedDiary('okx', { lastOk: Date.now() - DAY / 2 }));
  expect(String(renderAccountConnectionCard())).toContain(
    'Ключ не подключён на этом устройстве · Обновлено 12 ч назад',
  );
  openConnectionMenu();
  expect(document.querySelector('.api-menu .sub')?.textContent).toContain('больше не обновляется со счёта');
});
