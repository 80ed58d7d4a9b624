// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { server } from '../../../account/server';
import { ProfileIdeaAndArticleTabs } from './profile-posts';
import { createElementFromMarkup, $$ } from '../../../foundation/ui/elements';

test('a tab is loaded again only if it failed before; if the next page fails, the rows and the button stay', async () => {
  const asked = vi.spyOn(server, 'userItems');
  const writings = new ProfileIdeaAndArticleTabs('ida', () => {});
  const shown = () =>
    $$('.warnbox, .pv-text, [data-more]', createElementFromMarkup(writings.render({}))).map((part) => part.textContent);

  asked.mockRejectedValueOnce(new Error('down'));
  await writings.showTab('ideas');
  expect(shown()).toEqual(['Нет связи с сервером приложения']);

  asked
    .mockResolvedValueOnce({ items: [{ id: '1', text: 'One' }], next: 'p2' })
    .mockRejectedValueOnce(new Error('down'));
  await writings.showTab('ideas');
  await Promise.all([writings.loadMore(), writings.loadMore()]);
  await writings.showTab('ideas');
  expect([shown(), asked.mock.calls.map(([, , cursor]) => cursor)]).toEqual([
    ['One', 'Показать ещё'],
    [null, null, 'p2'],
  ]);
});
