/** An image that a painter draws once it is loaded. It stays null if it fails to load. */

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
