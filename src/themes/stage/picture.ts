/** A picture for a painter. One that fails to load stays absent. */

export interface Picture {
  /** Null until it can be drawn. */
  image: HTMLImageElement | null;
}

export function loadPicture(path: string, arrived: () => void): Picture {
  const picture: Picture = { image: null };
  const image = new Image();
  image.addEventListener('load', () => {
    picture.image = image;
    arrived();
  });
  image.src = path;
  return picture;
}
