// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { MINUTE } from '../../foundation/time/durations';
import { $ } from '../../foundation/ui/elements';
import type { LibraryCard } from '../rules/articles';
import * as client from './client';
import { listPage } from './list-page';

vi.stubGlobal('QZ_SERVER_BASE', 'https://own.example');
vi.mock('./purge-unpublished-articles', () => ({ purgeUnpublishedArticlesFromCache: async () => {} }));

function toCard(title: string): LibraryCard {
  return { id: title, title, tags: [], status: 'published', at: '' } as unknown as LibraryCard;
}

test('the search finds an article that isn’t on the first page, also after the connection was lost', async () => {
  vi.useFakeTimers();
  const fetchArticles = vi
    .spyOn(client, 'fetchArticles')
    .mockRejectedValue(new Error('no line'))
    .mockResolvedValueOnce({ items: [toCard('Fees')], tags: [], next: '2' });
  const host = document.body.appendChild(document.createElement('div'));
  listPage.render(host);
  await vi.advanceTimersByTimeAsync(0);
  expect(host.textContent).toContain('Fees');
  const field = $<HTMLInputElement>('input', host);
  if (field) field.value = 'tax';
  field?.dispatchEvent(new Event('input', { bubbles: true }));
  await vi.advanceTimersByTimeAsync(0);
  expect(host.textContent).toContain('Нет связи с сервером');
  fetchArticles.mockResolvedValue({ items: [toCard('Taxes')], tags: [], next: null });
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(host.textContent).toContain('Taxes');
});
