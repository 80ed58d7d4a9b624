/**
 * The pictures of a scene, each loaded only once. They stay `<img>` elements, because the browser can free the decoded
 * pixels of these when memory is short, but not those of bitmaps and canvases.
 */
import type { DrawableImage } from '../../foundation/pictures/decode-image';
import { shouldUseLargePictures } from './large-pictures';

export type { DrawableImage };

export type LoadingState = 'ready' | 'loading' | 'failed';

/** Pictures by name, from which a scene is painted. */
export interface PictureSource {
  /** Returns null until the picture is loaded. */
  get(name: string): DrawableImage | null;
  /** The state of all these pictures together: "failed" as soon as one has failed. */
  getLoadingState(names: readonly string[]): LoadingState;
}

export interface PictureCache extends PictureSource {
  /**
   * Returns the picture, which may be kept. The first call for a name loads it, as it does with `standing` and
   * `settled`.
   */
  get(name: string): HTMLImageElement | null;
  /** Resolves when each of the pictures has loaded or failed. */
  waitUntilSettled(names: readonly string[]): Promise<void>;
  /** Whether the picture was requested before. */
  isRequested(name: string): boolean;
}

interface Entry {
  image: HTMLImageElement;
  standing: LoadingState;
  settled: Promise<void>;
}

function loadFirstAvailable(paths: string[]): Entry {
  const image = new Image();
  const settled = new Promise<void>((done) => {
    function settle(standing: LoadingState): void {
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

/**
 * `folder` is for example "img/spb3d". For a wide window a large copy in its folder "hd/" is tried first, if `hasHd`
 * says that there is one.
 */
export function createPictureCache(folder: string, hasHd: (name: string) => boolean = () => true): PictureCache {
  const entries = new Map<string, Entry>();

  function entryOf(name: string): Entry {
    let entry = entries.get(name);
    if (!entry) {
      const large = shouldUseLargePictures() && hasHd(name) ? [`${folder}/hd/${name}.webp`] : [];
      entry = loadFirstAvailable([...large, `${folder}/${name}.webp`]);
      entries.set(name, entry);
    }
    return entry;
  }

  return {
    get(name) {
      const { image, standing } = entryOf(name);
      return standing === 'ready' ? image : null;
    },
    getLoadingState(names) {
      const all = names.map((name) => entryOf(name).standing);
      return all.includes('failed') ? 'failed' : all.includes('loading') ? 'loading' : 'ready';
    },
    async waitUntilSettled(names) {
      await Promise.all(names.map((name) => entryOf(name).settled));
    },
    isRequested: (name) => entries.has(name),
  };
}
