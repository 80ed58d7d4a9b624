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
  /**
   * Returns the common state of these pictures: "failed" as soon as one has failed, and "ready" when all are loaded.
   */
  getLoadingState(names: readonly string[]): LoadingState;
}

export interface PictureCache extends PictureSource {
  /**
   * Returns the picture, or null if it isn't loaded. A picture starts loading when its name is first passed to this
   * method, `getLoadingState` or `waitUntilSettled`.
   */
  get(name: string): HTMLImageElement | null;
  /** Resolves when each of the pictures has loaded or failed. */
  waitUntilSettled(names: readonly string[]): Promise<void>;
  /** Returns whether the picture has started loading. Unlike the other methods, this one doesn't load it. */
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
 * Creates a cache for the pictures in `folder`, for example "img/spb3d". If `shouldUseLargePictures` and `hasHd` return
 * true, the large copy in the subfolder "hd/" is tried first.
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
