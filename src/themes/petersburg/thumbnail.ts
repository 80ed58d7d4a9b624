/** Paints the small picture of a wallpaper for the themes page, as it would look now. */
import { createAlbum } from '../scene/album';
import { bake, createTrays, emptyTrays } from './bake';
import type { Levels } from './levels';
import { drawBridge } from './life/water';
import { type Order, orderOf } from './order';
import { loadSpray } from './pictured/graffiti';
import { lay } from './scene';
import { needs, supplied } from './supply';
import { bridgeUp, type CityTime } from './time';

/** The small copies of the pictures are used, because decoding six large ones would take a second. */
const album = createAlbum('img/spb3d', () => false);

/** Shows the sky and the river at once, and the city when its pictures are loaded. */
export async function paintThumbnail(
  canvas: HTMLCanvasElement,
  given: Pick<Order, 'wall' | 'graffiti' | 'light'>,
  time: CityTime,
  levels: Levels,
): Promise<void> {
  const [width, height] = [1.5 * canvas.width, 1.5 * canvas.height];
  const lines = { river: Math.round(0.58 * height), bridge: Math.round(0.5 * height) };
  const order = orderOf(
    { ...given, width, height, lines, small: true, ripples: false, covered: false, top: 0, head: 0 },
    time,
    levels,
  );

  function paint(): void {
    const trays = createTrays(1);
    const scene = bake(order, trays, album);
    const pen = scene.back.ctx;
    if (scene.pictured) lay(pen, scene.pictured.city);
    drawBridge({ pen, scene, cur: levels, t: 0 }, bridgeUp(time));
    canvas.getContext('2d')?.drawImage(scene.back.canvas, 0, 0, canvas.width, canvas.height);
    emptyTrays(trays);
  }

  if (album.standing(needs(order)) !== 'ready') paint();
  await Promise.all([supplied(album, needs(order)), order.graffiti && loadSpray()]);
  paint();
}
