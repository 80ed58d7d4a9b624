export type DrawableImage = HTMLImageElement | ImageBitmap;

/**
 * How long to wait if an image must be downloaded again to decode it. This is rare, because the image has just been
 * loaded and is normally in the browser's cache.
 */
const FETCH_TIMEOUT_MS = 5000;

/**
 * Decodes a loaded image outside the main thread. The browser decodes an image element only when it is first drawn,
 * even after `decode()`, and a large one would block the page for half a second. Returns null where the page can't
 * fetch its own files, for example when it was opened from a folder: then the caller draws the element.
 */
export async function decodeImageOffThread({ src }: HTMLImageElement): Promise<ImageBitmap | null> {
  try {
    const file = await fetch(src, { cache: 'force-cache', signal: AbortSignal.timeout(FETCH_TIMEOUT_MS) });
    return await createImageBitmap(await file.blob());
  } catch {
    return null;
  }
}
