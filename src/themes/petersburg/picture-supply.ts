/** Decides how a scene's city is painted: from pictures or, if one of them fails to load, as the drawn city. */
import { type PictureCache, createPictureCache, type PictureSource } from '../scene/picture-cache';
import type { SceneData } from './scene-data';
import { HD_PICTURE_SCALE } from './pictures';
import type { DrawnCity } from './drawn-city';
import { WALLS } from './walls';

type Light = Pick<SceneData, 'wall' | 'lit' | 'variant'>;

export const cityPictures = createPictureCache('img/spb3d', () => HD_PICTURE_SCALE > 1);

let drawn: DrawnCity | null = null;

export const getDrawnCity = (): DrawnCity | null => drawn;

/**
 * Returns which pictures of the drawbridge's two halves fit this light, for example "night". Unlike the city, they are
 * never blended from two pictures.
 */
export const getLeafLight = ({ lit, variant }: Light): string => (lit > 0.5 ? 'night' : variant);

/**
 * Returns the pictures of `name` that are drawn over one another in this light, with the opacity of each: only the
 * daytime picture by day, only the night picture in full darkness, and both in between.
 */
export function getPicturesInLight(
  name: string,
  { lit, variant }: Omit<Light, 'wall'>,
): [picture: string, alpha: number][] {
  const night: [string, number] = [`${name}-night`, lit < 0.98 ? lit : 1];
  return [...(lit < 0.98 ? [[`${name}-${variant}`, 1] as [string, number]] : []), ...(lit > 0.02 ? [night] : [])];
}

export function listNeededPictures(light: Light): string[] {
  const { wall } = light;
  return [
    ...getPicturesInLight(wall, light).map(([picture]) => picture),
    ...(wall === 'bridge' ? [1, 2].map((leaf) => `bridge-leaf${leaf}-${getLeafLight(light)}`) : []),
  ];
}

/**
 * Returns "pictures" if all of them are loaded, "drawing" if one has failed and the drawn city is loaded, and otherwise
 * "none".
 */
export function getPictureSource(from: PictureSource, names: readonly string[]): 'pictures' | 'drawing' | 'none' {
  const standing = from.getLoadingState(names);
  if (standing === 'ready') return 'pictures';
  return standing === 'failed' && drawn ? 'drawing' : 'none';
}

/**
 * Waits until the pictures are loaded. If one of them fails, loads the drawn city instead; an error in doing so is
 * logged and not thrown.
 */
export async function waitForPictures(from: PictureCache, names: readonly string[]): Promise<void> {
  await from.waitUntilSettled(names);
  if (from.getLoadingState(names) !== 'failed') return;
  try {
    drawn = (await import('./drawn/city')).drawnCity;
  } catch (error) {
    console.warn('theme', error);
  }
}

/** Loads the pictures of every wallpaper for this light, one after another, while `wanted` returns true. */
export async function preloadPictures(light: Light, wanted: () => boolean): Promise<void> {
  const names = WALLS.flatMap(([wall]) => listNeededPictures({ ...light, wall }));
  const next = names.find((name) => !cityPictures.isRequested(name));
  if (!next || !wanted()) return;
  await cityPictures.waitUntilSettled([next]);
  await preloadPictures(light, wanted);
}
