/** Caches the pictures of cached articles. They are shown when a picture can't be loaded. */
import { bytesToBase64 } from '../../foundation/bytes';
import { bigNames, clearBig, loadBig, saveBig } from '../../foundation/storage/big-records';
import { pic } from '../markdown/addresses';
import type { LibraryArticle } from '../rules/articles';
import { getCachedArticles } from './offline-cache';

const START = 'qz-lib-pic-';

/**
 * The name of the cache record, or null if the picture isn't on the app server. Pictures of other sites can't be read
 * because of CORS.
 */
function nameOf(address: string): string | null {
  const id = /\/v1\/media\/([\w-]+)$/.exec(address)?.[1];
  return id ? START + id : null;
}

function picturesOf({ cover, body, images }: LibraryArticle): string[] {
  const shown = (images ?? []).filter(({ kind, url }) => kind !== 'video' && body?.includes(url));
  return [cover, ...shown.map(({ url }) => url)].flatMap((address) => pic(address) ?? []);
}

async function keep(name: string, address: string): Promise<void> {
  const answer = await fetch(address);
  const type = answer.headers.get('content-type') ?? '';
  if (!answer.ok || !type.startsWith('image/')) return;
  await saveBig(name, `data:${type};base64,${bytesToBase64(new Uint8Array(await answer.arrayBuffer()))}`);
}

/** Makes the cached pictures match the cached articles. Called after an article was read or deleted. */
export async function syncCachedPictures(): Promise<void> {
  const wanted = new Map(
    getCachedArticles()
      .flatMap(picturesOf)
      .map((address) => [nameOf(address), address]),
  );
  const held = new Set(await bigNames(START));
  for (const name of held) if (!wanted.has(name)) await clearBig(name);
  // A picture that fails to load is tried again the next time.
  for (const [name, address] of wanted) if (name && !held.has(name)) await keep(name, address).catch(() => {});
}

async function standIn(picture: HTMLImageElement): Promise<void> {
  const name = nameOf(picture.src);
  picture.style.visibility = 'hidden';
  const kept = name && (await loadBig<string>(name));
  if (kept) {
    picture.src = kept;
    picture.style.visibility = '';
  } else (picture.closest('.lib-cover, figure') ?? picture).remove();
}

function mend({ target }: Event): void {
  if (target instanceof HTMLImageElement) void standIn(target);
}

/** Replaces pictures that fail to load with cached copies, or removes them with their frames. */
export function handleBrokenPictures(page: HTMLElement): void {
  page.addEventListener('error', mend, true);
}
