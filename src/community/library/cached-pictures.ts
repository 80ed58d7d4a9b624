/** Caches the pictures of cached articles on the device. The cached copy is shown when a picture can't be loaded. */
import { bytesToBase64 } from '../../foundation/bytes';
import {
  listBigRecordNames,
  deleteBigRecord,
  loadBigRecord,
  saveBigRecord,
} from '../../foundation/storage/big-records';
import { resolvePictureUrl } from '../markdown/urls';
import type { LibraryArticle } from '../rules/articles';
import { getCachedArticles } from './offline-cache';

const RECORD_PREFIX = 'qz-lib-pic-';

/**
 * Returns the name under which a picture is cached, or null if the picture isn't on the app server. Pictures of other
 * sites can't be read because of CORS.
 */
function getRecordName(url: string): string | null {
  const id = /\/v1\/media\/([\w-]+)$/.exec(url)?.[1];
  return id ? RECORD_PREFIX + id : null;
}

function getPictureUrls({ cover, body, images }: LibraryArticle): string[] {
  const shown = (images ?? []).filter(({ kind, url }) => kind !== 'video' && body?.includes(url));
  return [cover, ...shown.map(({ url }) => url)].flatMap((url) => resolvePictureUrl(url) ?? []);
}

async function cachePicture(name: string, url: string): Promise<void> {
  const response = await fetch(url);
  const type = response.headers.get('content-type') ?? '';
  if (!response.ok || !type.startsWith('image/')) return;
  await saveBigRecord(name, `data:${type};base64,${bytesToBase64(new Uint8Array(await response.arrayBuffer()))}`);
}

/**
 * Downloads the missing pictures of cached articles, and deletes pictures that no cached article contains. Must be
 * called after the cached articles have changed.
 */
export async function syncCachedArticlePictures(): Promise<void> {
  const wanted = new Map(
    getCachedArticles()
      .flatMap(getPictureUrls)
      .map((url) => [getRecordName(url), url]),
  );
  const cachedNames = new Set(await listBigRecordNames(RECORD_PREFIX));
  for (const name of cachedNames) if (!wanted.has(name)) await deleteBigRecord(name);
  // An error is ignored, because a picture that couldn't be loaded is requested again the next time.
  for (const [name, url] of wanted) if (name && !cachedNames.has(name)) await cachePicture(name, url).catch(() => {});
}

async function showCachedPicture(picture: HTMLImageElement): Promise<void> {
  const name = getRecordName(picture.src);
  picture.style.visibility = 'hidden';
  const cached = name && (await loadBigRecord<string>(name));
  if (cached) {
    picture.src = cached;
    picture.style.visibility = '';
  } else (picture.closest('.lib-cover, figure') ?? picture).remove();
}

function handleImageError({ target }: Event): void {
  if (target instanceof HTMLImageElement) void showCachedPicture(target);
}

/**
 * Replaces pictures that fail to load with their cached copies. A picture that isn't cached is removed together with
 * its frame.
 */
export function addCachedPictureFallback(page: HTMLElement): void {
  page.addEventListener('error', handleImageError, true);
}
