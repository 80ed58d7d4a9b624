/**
 * A scene's pictures, each fetched once in the page's life. They stay image elements: the browser drops their decoded
 * pixels when it needs the room, which it can't do for a bitmap or a canvas.
 */
import type { DrawableImage } from '../../foundation/pictures/decode-image';
import { wantsHd } from './hd';

export type { DrawableImage };

export type Standing = 'ready' | 'loading' | 'failed';

/** What a bake draws from. */
export interface Pictures {
  /** Null until it can be drawn. */
  get(name: string): DrawableImage | null;
  /** Of all together: "failed" as soon as one has. */
  standing(names: readonly string[]): Standing;
}

export interface Album extends Pictures {
  /** It may be kept. Like `standing` and `settled`, the first call fetches it. */
  get(name: string): HTMLImageElement | null;
  /** Each of them has come or failed. */
  settled(names: readonly string[]): Promise<void>;
  asked(name: string): boolean;
}

interface Entry {
  image: HTMLImageElement;
  standing: Standing;
  settled: Promise<void>;
}

function fetchFirst(paths: string[]): Entry {
  const image = new Image();
  const settled = new Promise<void>((done) => {
    function settle(standing: Standing): void {
      entry.standing = standing;
      done();
    }
    function tryNext(): void {
      const path = paths.shift();
      if (path) image.src = path;
      else settle('failed');
    }
    image.addEventListener('load', () => settle('ready'));
    image.addEventListener('error', tryNext);
    tryNext();
  });
  const entry: Entry = { image, standing: 'loading', settled };
  return entry;
}

/** `folder` is "img/spb3d". A picture with a large copy is looked for in "hd/" first, where the window wants it. */
export function createAlbum(folder: string, hasHd: (name: string) => boolean = () => true): Album {
  const entries = new Map<string, Entry>();

  function entryOf(name: string): Entry {
    let entry = entries.get(name);
    if (!entry) {
      const large = wantsHd() && hasHd(name) ? [`${folder}/hd/${name}.webp`] : [];
      entry = fetchFirst([...large, `${folder}/${name}.webp`]);
      entries.set(name, entry);
    }
    return entry;
  }

  return {
    get(name) {
      const { image, standing } = entryOf(name);
      return standing === 'ready' ? image : null;
    },
    standing(names) {
      const all = names.map((name) => entryOf(name).standing);
      return all.includes('failed') ? 'failed' : all.includes('loading') ? 'loading' : 'ready';
    },
    async settled(names) {
      await Promise.all(names.map((name) => entryOf(name).settled));
    },
    asked: (name) => entries.has(name),
  };
}
