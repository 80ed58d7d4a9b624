/** Paints everything in the city that stands still. The result depends only on the scene's data and the pictures. */
import type { Album, Pictures } from '../scene/album';
import { type Pen, rgba } from '../stage/brush';
import { createSurface, type Surface } from '../stage/surfaces';
import { paintSun } from './life/sun';
import { reflect } from './life/water';
import type { Order } from './order';
import { horizonOf, paintBackdrop } from './pictured/backdrop';
import { cutCanal } from './pictured/canal';
import { lightVeil, paintCity, tint } from './pictured/city';
import { cam3 } from './pictured/fit';
import { placeLeaves } from './pictured/leaves';
import { coverWithSky, endSpires } from './pictured/mist';
import type { Scene } from './scene';
import type { DrawnCity } from './seam';
import { drawnCity, leafLight, needs, sourceOf } from './supply';
import { hasWater } from './walls';

/** The canvases on which every new picture of the city is painted; they are used again and again. */
export type Trays = Record<'back' | 'city' | 'canal' | 'mask', Surface>;

export function createTrays(sharpest: number): Trays {
  const tray = (): Surface => createSurface(0, 0, sharpest);
  return { back: tray(), city: tray(), canal: tray(), mask: tray() };
}

/** Frees the canvases' memory, because browsers are slow to free an unused canvas. */
export function emptyTrays(trays: Trays): void {
  for (const tray of Object.values(trays)) tray.resize(0, 0);
}

function bakeDrawn(order: Order, back: Surface, painter: DrawnCity): Scene {
  const pen = back.ctx;
  pen.save();
  const view = painter.drawView(pen, order);
  pen.restore();
  const scene: Scene = { ...order, back, horizon: view.horizon, drawn: { ...view, painter } };
  coverWithSky(pen, order, view.horizon);
  if (order.light) {
    pen.fillStyle = rgba(...lightVeil(order.lit));
    pen.fillRect(0, 0, order.width, order.height);
  }
  if (hasWater(order.wall) && !order.ripples) reflect({ pen, scene, cur: order.weather, t: 0 });
  return scene;
}

function bakePictured(order: Order, trays: Trays, album: Album, pictures: Pictures | null): Scene {
  const { back, city, canal } = trays;
  const { wall, width, height, lines, covered } = order;
  const cam = cam3(wall, width, height, wall === 'bridge' ? lines.bridge : lines.river, order);
  const horizon = horizonOf(wall, cam);
  paintBackdrop(back.ctx, order, horizon, cam);
  if (covered) coverWithSky(back.ctx, order, horizon);
  if (!pictures) return { ...order, back, horizon };
  city.resize(width, height);
  paintCity(city.ctx, order, cam, pictures);

  function dressLeaf(pen: Pen, x: number, y: number): void {
    tint(pen, order);
    pen.translate(-x, -y);
    endSpires(pen, order);
  }

  const flows = wall === 'spas' && !order.small && cutCanal(trays, horizon);
  const leaves = wall === 'bridge' ? placeLeaves(cam, album, leafLight(order), dressLeaf) : null;
  return { ...order, back, horizon, pictured: { cam, city, canal: flows ? canal : null, leaves } };
}

/**
 * Paints the scene. The leaves of the drawbridge are drawn in every frame, so their pictures come from the album; those
 * of the city come from `pictures`.
 */
export function bake(order: Order, trays: Trays, album: Album, pictures: Pictures = album): Scene {
  const source = sourceOf(pictures, needs(order));
  const painter = source === 'drawing' && drawnCity();
  trays.back.resize(order.width, order.height);
  const scene = painter
    ? bakeDrawn(order, trays.back, painter)
    : bakePictured(order, trays, album, source === 'pictures' ? pictures : null);
  paintSun(scene);
  return scene;
}
