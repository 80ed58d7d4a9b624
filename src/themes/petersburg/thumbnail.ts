/** Paints the preview of a wallpaper for the themes page, in the current light and weather. */
import { createPictureCache } from '../scene/picture-cache';
import { bakeScene, createBakeCanvases, freeBakeCanvases } from './bake';
import type { CityWeather } from './city-weather';
import { drawBridge } from './life/water';
import { type SceneData, createSceneData } from './scene-data';
import { loadGraffitiFont } from './pictured/graffiti';
import { copySurface } from './scene';
import { listNeededPictures, waitForPictures } from './picture-supply';
import { isBridgeRaised, type CityTime } from './time';

/**
 * The pictures for the previews. Only their small copies are loaded, because decoding six large ones would take a
 * second.
 */
const album = createPictureCache('img/spb3d', () => false);

/**
 * Paints the preview on `canvas`. If the city's pictures aren't loaded yet, only the sky and the water are painted at
 * first, and the city is added later.
 */
export async function paintThumbnail(
  canvas: HTMLCanvasElement,
  given: Pick<SceneData, 'wall' | 'graffiti' | 'light'>,
  time: CityTime,
  levels: CityWeather,
): Promise<void> {
  const [width, height] = [1.5 * canvas.width, 1.5 * canvas.height];
  const lines = { river: Math.round(0.58 * height), bridge: Math.round(0.5 * height) };
  const order = createSceneData(
    { ...given, width, height, lines, small: true, ripples: false, covered: false, top: 0, head: 0 },
    time,
    levels,
  );

  function paint(): void {
    const trays = createBakeCanvases(1);
    const scene = bakeScene(order, trays, album);
    const pen = scene.back.ctx;
    if (scene.pictured) copySurface(pen, scene.pictured.city);
    drawBridge({ pen, scene, cur: levels, t: 0 }, isBridgeRaised(time));
    canvas.getContext('2d')?.drawImage(scene.back.canvas, 0, 0, canvas.width, canvas.height);
    freeBakeCanvases(trays);
  }

  if (album.getLoadingState(listNeededPictures(order)) !== 'ready') paint();
  await Promise.all([waitForPictures(album, listNeededPictures(order)), order.graffiti && loadGraffitiFont()]);
  paint();
}
