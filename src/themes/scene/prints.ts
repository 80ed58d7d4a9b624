/**
 * The pictures of one scene, decoded off the main thread. A bitmap's pixels stay until it is closed, so only those of
 * the scene on screen are held, and a bake draws them at once and keeps none.
 */
import { decodeImageOffThread } from '../../foundation/pictures/decode-image';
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

/** `arrived` hears when the last of the held pictures can be drawn or has failed. */
export function createPrints(album: Album, arrived: () => void): Prints {
  const held = new Map<string, Print>();

  async function develop(name: string): Promise<void> {
    const print: Print = { settled: false, bitmap: null };
    const wanted = (): boolean => held.get(name) === print;
    held.set(name, print);
    await album.settled([name]);
    const image = album.get(name);
    const bitmap = image && wanted() ? await decodeImageOffThread(image) : null;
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
