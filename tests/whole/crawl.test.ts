/**
 * Opens every screen and sheet, in a browser and in both native hosts, at the width of a phone and of a computer. None
 * may fail, scroll horizontally or have serious accessibility faults.
 */
import { afterAll, beforeAll, test, vi } from 'vitest';
import type { ServerPlace } from '../test-accounts';
import { type PageOptions, openInBrowser } from '../open-in-browser';
import { type Member, createMember } from '../community/feed-steps';
import { startOwnServer } from '../settings/settings-steps';
import { loadAxe, findScreenFaults } from './screen-faults';
import { loadSampleDiary } from './sample-diary';
import { openPlace, closePlace, listPlaces } from './app-places';

const ADMIN = 'admin@mail.example';
const SHOWN = { show: { free: true } };
const CONDITIONS = { items: { 'feature:library': SHOWN, 'feature:bot': SHOWN }, season: 'winter' };

/** The devices and users with which all screens are opened. Without a `nick` the user isn't signed in. */
const ROUNDS: (PageOptions & { in: string; width: number; nick?: string })[] = [
  { in: 'a browser', width: 360, theme: 'light' },
  { in: 'a browser', width: 1440, theme: 'light', nick: 'Admin' },
  { in: 'Android', host: 'android', width: 360, nick: 'Anna' },
  { in: 'Android', host: 'android', width: 1440 },
  { in: 'Windows', host: 'windows', width: 360 },
  { in: 'Windows', host: 'windows', width: 1440, nick: 'Boris' },
];

vi.setConfig({ maxConcurrency: ROUNDS.length });

let server: ServerPlace;
let stop: () => Promise<void>;
let admin: Member;

beforeAll(async () => {
  server = await startOwnServer(CONDITIONS, { admins: [ADMIN] }, (close) => (stop = close));
  admin = await createMember(server, 'Admin', ADMIN);
  const text = 'Покупаю понемногу каждую неделю: https://site.example/a-long-address-that-has-no-place-to-break-at-all';
  const { id } = await admin.ask('/voice/community', { title: 'Мой план', text, symbols: ['BTC'] });
  await admin.ask(`/voice/community/${id}/comments`, { text });
  const body = `## С чего начать\n\n${text}\n\n- **План**\n- [Дневник](https://site.example)\n\n> Не спешите.`;
  await admin.ask('/library', { title: 'Первые шаги', summary: text, body, tags: ['основы'], status: 'published' });
});
afterAll(() => stop());

async function signedInAs(nick: string): Promise<PageOptions['storage']> {
  const { token, user, key } = nick === admin.user.nick ? admin : await createMember(server, nick);
  return { 'qz-aux-qz-account': { token, user, key }, 'host:qz-account.json': { token, user, key } };
}

test.concurrent.for(ROUNDS)(
  'in $in at $width px no place fails, scrolls sideways or shuts anybody out',
  async ({ nick, ...look }, { expect, onTestFinished }) => {
    const storage = nick ? await signedInAs(nick) : undefined;
    const workspace = look.width > 360;
    const page = await openInBrowser(
      { ...look, storage, workspace, address: server.address, skin: 'standard', reducedMotion: true },
      onTestFinished,
    );
    await loadSampleDiary(page);
    await loadAxe(page);

    const faults: string[] = [];
    for (const place of await listPlaces(page, { posts: true })) {
      const found = await openPlace(page, place)
        .then(() => findScreenFaults(page))
        .catch((cause: unknown) => Promise.reject(new Error(`${place.name} doesn't come to stand`, { cause })));
      faults.push(...found.map((fault) => `${place.name}: ${fault}`));
      await closePlace(page);
    }
    expect(faults).toEqual([]);
  },
);
