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
function nameOf(url: string): string | null {
  const id = /\/v1\/media\/([\w-]+)$/.exec(url)?.[1];
  return id ? START + id : null;
}

function picturesOf({ cover, body, images }: LibraryArticle): string[] {
  const shown = (images ?? []).filter(({ kind, url }) => kind !== 'video' && body?.includes(url));
  return [cover, ...shown.map(({ url }) => url)].flatMap((url) => pic(url) ?? []);
}

async function keep(name: string, url: string): Promise<void> {
  const response = await fetch(url);
  const type = response.headers.get('content-type') ?? '';
  if (!response.ok || !type.startsWith('image/')) return;
  await saveBig(name, `data:${type};base64,${bytesToBase64(new Uint8Array(await response.arrayBuffer()))}`);
}

/** Makes the cached pictures match the cached articles. Called after an article was read or deleted. */
export async function syncCachedPictures(): Promise<void> {
  const wanted = new Map(
    getCachedArticles()
      .flatMap(picturesOf)
      .map((url) => [nameOf(url), url]),
  );
  const cachedNames = new Set(await bigNames(START));
  for (const name of cachedNames) if (!wanted.has(name)) await clearBig(name);
  // A picture that fails to load is tried again the next time.
  for (const [name, url] of wanted) if (name && !cachedNames.has(name)) await keep(name, url).catch(() => {});
}

async function standIn(picture: HTMLImageElement): Promise<void> {
  const name = nameOf(picture.src);
  picture.style.visibility = 'hidden';
  const cached = name && (await loadBig<string>(name));
  if (cached) {
    picture.src = cached;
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
