// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { native } from '../../foundation/native';
import { createElementFromMarkup, $ } from '../../foundation/ui/elements';
import { html } from '../../foundation/text/markup';
import { createLinkedDiary } from '../../linked/fixture';
import { portfolioSettingsPage } from './portfolio';

test.each([true, false])('a linked portfolio is called read-only unless trading is allowed (%s)', (trade) => {
  const doc = createLinkedDiary('okx', { hint: 'key' });
  engine.set(doc);
  vi.spyOn(native, 'has').mockReturnValue(true);
  vi.spyOn(native, 'sync').mockReturnValue(JSON.stringify([{ id: 'k', ex: 'okx', hint: 'key', trade }]));
  const page = createElementFromMarkup(html`<div>${portfolioSettingsPage.renderMarkup(doc.settings)}</div>`);
  expect($('[data-key="pfkind"]', page)?.textContent.includes('только чтение')).toBe(!trade);
});
