// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import { addToAlertHistory } from '../firing/alert-history';
import { renderRuleCard } from './alert-cards';
import { renderAlertHistoryList } from './board-lists';

afterEach(() => void vi.useRealTimers());

it('the history has each alert under the date of the chosen time zone, in which its time is shown', () => {
  vi.useFakeTimers({ now: Date.parse('2026-03-10T22:00Z') });
  const doc = createDiary();
  doc.settings.tz = 'Asia/Tokyo';
  engine.set(doc);
  for (const time of ['14:00', '21:30'])
    addToAlertHistory(null, { alert: '1', t: Date.parse(`2026-03-10T${time}Z`), title: '', body: '', type: 'price' });
  const texts = renderAlertHistoryList(false)
    .toString()
    .match(/Сегодня|\d+ мар|\d\d:\d\d/g);
  expect(texts).toEqual(['Сегодня', '06:30', '10 мар', '23:00']);
});

it.each([true, false])('an alert on the plan says that it is silent without categories: %s', (useCats) => {
  Object.assign(engine.set(createDiary()).settings, { useCats });
  const card = String(renderRuleCard({ id: 'a', type: 'plan', value: 5, repeat: 'daily', enabled: true }));
  expect(card.includes('без категорий')).toBe(!useCats);
});
