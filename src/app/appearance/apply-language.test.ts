// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import '../../lang/en';
import { emit } from '../../foundation/bus';
import { i18n, T } from '../../foundation/i18n';
import { applyLanguage } from './apply-language';

test('a language that was chosen without a connection is shown as soon as there is one', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  i18n.readFile = vi
    .fn<NonNullable<typeof i18n.readFile>>()
    .mockRejectedValueOnce(new Error('Failed to fetch'))
    .mockResolvedValue({ [i18n.hash('Buy')]: 'Kauf' });
  applyLanguage('de');
  expect(await i18n.load('de')).toBe(false);
  expect(T('Покупка')).toBe('Buy');
  emit('server:conn', true);
  await vi.waitFor(() => expect(T('Покупка')).toBe('Kauf'));
});
