/**
 * The pictures of one scene, decoded off the main thread. An image element is decoded when it is first drawn, whatever
 * `decode()` has promised, and a large one holds the page up for half a second. A bitmap's pixels stay until it is
 * closed, so only those of the scene on screen are held, and a bake draws them at once and keeps none.
 */
import type { Album, Pictures } from './album';

export interface Prints extends Pictures {
  /** These are wanted, and no others any more. A picture that isn't held counts as loading. */
  hold(names: readonly string[]): void;
  release(): void;
}

interface Print {
  settled: boolean;
  bitmap: ImageBitmap | null;
}

/** The file has just come, so the cache has it. If it hasn't, the scene doesn't wait long for the network. */
const REREAD_MS = 5000;

/** Null where the page can't read its own files, as in a folder: the element is drawn then. */
async function decode({ src }: HTMLImageElement): Promise<ImageBitmap | null> {
  try {
    const file = await fetch(src, { cache: 'force-cache', signal: AbortSignal.timeout(REREAD_MS) });
    return await createImageBitmap(await file.blob());
  } catch {
    return null;
  }
}

/** `arrived` hears when the last of the held pictures can be drawn or has failed. */
export function createPrints(album: Album, arrived: () => void): Prints {
  const held = new Map<string, Print>();

  async function develop(name: string): Promise<void> {
    const print: Print = { settled: false, bitmap: null };
    const wanted = (): boolean => held.get(name) === print;
    held.set(name, print);
    await album.settled([name]);
    const image = album.get(name);
    const bitmap = image && wanted() ? await decode(image) : null;
    if (!wanted()) return bitmap?.close();
    Object.assign(print, { settled: true, bitmap });
    if ([...held.values()].every(({ settled }) => settled)) arrived();
  }

  function hold(names: readonly string[]): void {
    for (const [name, { bitmap }] of held) {
      if (names.includes(name)) continue;
      bitmap?.close();
      held.delete(name);
    }
    for (const name of names) if (!held.has(name)) void develop(name);
  }

  return {
    hold,
    release: () => hold([]),
    get(name) {
      const print = held.get(name);
      return print?.settled ? (print.bitmap ?? album.get(name)) : null;
    },
    standing(names) {
      const standing = album.standing(names);
      return standing === 'ready' && !names.every((name) => held.get(name)?.settled) ? 'loading' : standing;
    },
  };
}
