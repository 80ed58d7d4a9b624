/** Creates members of the community, and has the steps that the tests of the feeds share. */
import type { Locator, Page } from 'playwright-core';
import type { Namespace } from '../../src/foundation/qz';
import { createAccount, type ServerPlace, type SignedIn } from '../test-accounts';
import { type PageOptions, openInBrowser } from '../open-in-browser';

declare const QZ: Required<Namespace>;

export interface Member extends SignedIn {
  /** Sends a request of this member directly to the server. */
  ask(path: string, body: object, method?: string): Promise<{ id: string }>;
  list(path: string): Promise<{ id: string; text: string }[]>;
}

export async function createMember(place: ServerPlace, nick: string, mail?: string): Promise<Member> {
  const account = await createAccount(place, mail);
  const headers = { 'content-type': 'application/json', authorization: `Bearer ${account.token}` };
  const ask: Member['ask'] = async (path, body, method = 'POST') => {
    const answer = await fetch(`${place.address}/v1${path}`, { method, headers, body: JSON.stringify(body) });
    if (!answer.ok) throw new Error(`${path}: ${await answer.text()}`);
    return (await answer.json()) as { id: string };
  };
  const list: Member['list'] = async (path) =>
    (await (await fetch(`${place.address}/v1${path}`, { headers })).json()).items;
  await ask('/profile', { nick }, 'PUT');
  return { ...account, user: { ...account.user, nick }, ask, list };
}

export function getMemberPageOptions({ address }: ServerPlace, who: Member | null): PageOptions {
  const storage = who ? { 'qz-aux-qz-account': { token: who.token, user: who.user, key: who.key } } : {};
  return { address, storage, reducedMotion: true, expected: /status of (40[1349]|500)|ERR_/ };
}

/**
 * Opens the feed with the members' posts, signed in as `who`, or as a guest if `who` is null. The small window saves
 * drawing time.
 */
export async function openFeed(place: ServerPlace, who: Member | null, look: PageOptions = {}): Promise<Page> {
  const page = await openInBrowser({
    ...getMemberPageOptions(place, who),
    width: 390,
    height: 700,
    path: '#voice',
    ...look,
  });
  await page.click('[data-vtab="community"]');
  await page.locator('.v-post').first().waitFor();
  // The form for posts offers images only after the server has reported its features.
  await page.waitForFunction(() => QZ.server.featuresNow());
  return page;
}

export const findPost = (page: Page, text: string): Locator => page.locator('#view .v-post', { hasText: text });
export const readReplies = (page: Page): Promise<string[]> => page.locator('.v-reply .v-text').allTextContents();

/**
 * Delays the response to the next request with this method and path. The server handles the request at once. The
 * returned function ends the delay: with "answered" the page gets the response, with "lost" the request fails.
 */
export async function delayNextRequest(page: Page, method: string, path: RegExp) {
  let end!: (how: 'answered' | 'lost') => void;
  const ended = new Promise<'answered' | 'lost'>((resolve) => (end = resolve));
  let taken = false;
  await page.route(path, async (route) => {
    if (taken || route.request().method() !== method) return route.fallback();
    taken = true;
    const response = await route.fetch();
    const how = await ended;
    await (how === 'lost' ? route.abort() : route.fulfill({ response }));
  });
  return end;
}
