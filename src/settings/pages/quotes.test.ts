// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { state } from '../../app/state';
import { emit } from '../../foundation/bus';
import { createSettingsView } from '../frame/page';
import { quotesSettingsPage } from './quotes';

test('the text about the connection changes with it, also for an empty portfolio, and not with each update', () => {
  document.body.innerHTML = '<span id="ping-res"></span>';
  Object.assign(state, { online: false, lastOk: new Date(2026, 1, 3, 9, 30).getTime() });
  createSettingsView(quotesSettingsPage).render(document.body);
  // "7 seconds ago" would still be shown an hour later.
  expect(document.body.textContent).toBe('Нет связи · Котировки 3 фев 09:30:00');
  state.online = true;
  emit('live', null);
  const text = document.body.textContent;
  expect(text).toContain('Рынок онлайн');
  state.lastOk += 5000;
  emit('live', null);
  expect(document.body.textContent).toBe(text);
});
