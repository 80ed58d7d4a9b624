/** What a surface draws: an element, or its pixels decoded already. */
export type DrawableImage = HTMLImageElement | ImageBitmap;

/** The file has just come, so the cache has it. If it hasn't, nobody waits long for the network. */
const REREAD_MS = 5000;

/**
 * Decodes a picture that has loaded, off the main thread. An image element is decoded when it is first drawn, whatever
 * `decode()` has promised, and a large one holds the page up for half a second. Null where the page can't read its own
 * files, as in a folder: the element is drawn then.
 */
export async function decodeImageOffThread({ src }: HTMLImageElement): Promise<ImageBitmap | null> {
  try {
    const file = await fetch(src, { cache: 'force-cache', signal: AbortSignal.timeout(REREAD_MS) });
    return await createImageBitmap(await file.blob());
  } catch {
    return null;
  }
}
