/** Loads an image that a painter can draw once it is there. If loading fails, `image` stays null. */

export interface LoadedPicture {
  /** Null until the image is loaded. */
  image: HTMLImageElement | null;
}

export function loadPicture(path: string, onLoaded: () => void): LoadedPicture {
  const picture: LoadedPicture = { image: null };
  const image = new Image();
  image.addEventListener('load', () => {
    picture.image = image;
    onLoaded();
  });
  image.src = path;
  return picture;
}
