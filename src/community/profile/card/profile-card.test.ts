// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { server } from '../../../account/server';
import { removePostEverywhere } from '../../cards/post-registry';
import { openUserProfile } from './profile-card';

test('an idea that its author has deleted is no longer on his profile', async () => {
  const ideas = [{ id: '7', text: 'Buy low' }];
  vi.spyOn(server, 'userProfile').mockImplementation(async () => ({ nick: 'Ida', rating: 1, ideas: ideas.length }));
  vi.spyOn(server, 'userItems').mockImplementation(async () => ({ items: [...ideas], next: null }));
  const sheet = openUserProfile('ida', { mine: true });
  await expect.poll(() => sheet?.body.textContent).toContain('Buy low');
  ideas.pop();
  removePostEverywhere('7');
  await expect.poll(() => sheet?.body.textContent).toMatch(/Идеи · 0.*Идей пока нет/);
});
