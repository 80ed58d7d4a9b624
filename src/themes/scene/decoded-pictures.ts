/**
 * The pictures of one scene, decoded outside the main thread so that painting them doesn't block the page. The pixels
 * of a bitmap stay in memory until it is closed, so only the pictures of the current scene are held.
 */
import { decodeImageOffThread } from '../../foundation/pictures/decode-image';
import type { PictureCache, PictureSource } from './picture-cache';

export interface DecodedPictures extends PictureSource {
  /** Decodes these pictures and frees all others. A picture that isn't held counts as loading. */
  hold(names: readonly string[]): void;
  release(): void;
}

interface Print {
  settled: boolean;
  bitmap: ImageBitmap | null;
}

/**
 * Creates the decoded pictures of a scene, whose files come from `album`. `onLoaded` is called when all held pictures
 * are decoded or have failed.
 */
export function createDecodedPictures(album: PictureCache, onLoaded: () => void): DecodedPictures {
  const held = new Map<string, Print>();

  async function develop(name: string): Promise<void> {
    const print: Print = { settled: false, bitmap: null };
    const wanted = (): boolean => held.get(name) === print;
    held.set(name, print);
    await album.waitUntilSettled([name]);
    const image = album.get(name);
    const bitmap = image && wanted() ? await decodeImageOffThread(image) : null;
    if (!wanted()) return bitmap?.close();
    Object.assign(print, { settled: true, bitmap });
    if ([...held.values()].every(({ settled }) => settled)) onLoaded();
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
    getLoadingState(names) {
      const standing = album.getLoadingState(names);
      return standing === 'ready' && !names.every((name) => held.get(name)?.settled) ? 'loading' : standing;
    },
  };
}
