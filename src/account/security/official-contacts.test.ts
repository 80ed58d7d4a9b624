// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { renderOfficialContactCards } from './official-contacts';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['no contacts', {}, []],
  ['a channel', { QZ_TELEGRAM_CHANNEL: 'jovimar_news' }, ['t.me/jovimar_news']],
  ['invalid names', { QZ_TELEGRAM_CHANNEL: 'evil.example/x', QZ_TELEGRAM_BOT: 5 }, []],
  ['a bot', { QZ_TELEGRAM_BOT: 'jovimar_bot' }, ['сообщите в бот', '@jovimar_bot']],
])('a build configured with %s shows only valid contacts as official', (_, named, shown) => {
  for (const [name, value] of Object.entries(named)) vi.stubGlobal(name, value);
  const page = renderOfficialContactCards().map(String).join('');
  expect(page.match(/t\.me\/\w+|@\w+|evil|сообщите в бот/g) ?? []).toEqual(shown);
});
