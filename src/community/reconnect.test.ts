// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { server } from '../account/server';
import { emit } from '../foundation/bus';
import { renderFeedPage } from './feed/feed-page';
import { openUserProfile } from './profile/card/profile-card';
import { openThreadSheet } from './thread/thread';

const POSTS = { items: [{ id: '1', text: 'Buy low' }], next: null };

test.each([
  ['feed', POSTS, () => renderFeedPage(document.body)],
  ['comments', POSTS, () => openThreadSheet({ id: '7', text: '', feed: 'community' })],
  ['userProfile', { nick: 'Buy low' }, () => openUserProfile('ida')],
] as const)(
  'what the request %s couldn’t load appears once the server responds again',
  async (request, answer, open) => {
    document.body.innerHTML = '';
    vi.spyOn(server, 'enabled').mockReturnValue(true);
    vi.spyOn(server, request as 'feed')
      .mockRejectedValueOnce(new Error('no line'))
      .mockResolvedValue(answer);
    open();
    await expect.poll(() => document.body.textContent).toContain('Нет связи');
    emit('server:conn', true);
    await expect.poll(() => document.body.textContent).toContain('Buy low');
  },
);
