// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { server } from '../../../account/server';
import { $ } from '../../../foundation/ui/elements';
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

test('the chosen favourite coins stay chosen if they couldn’t be saved', async () => {
  vi.spyOn(server, 'userProfile').mockResolvedValue({ nick: 'Ida', rating: 1 });
  vi.spyOn(server, 'saveProfile').mockRejectedValue(new Error('no line'));
  const sheet = openUserProfile('ida', { mine: true });
  await expect.poll(() => $('[data-favadd]', sheet?.body)).not.toBeNull();
  $('[data-favadd]', sheet?.body)?.click();
  $('.fav-sheet [data-favpick="SOL"]')?.click();
  $('.fav-sheet .btn.primary')?.click();
  await expect.poll(() => $('.fav-sheet:not([inert]) .fav-chosen')?.textContent).toContain('SOL');
});
