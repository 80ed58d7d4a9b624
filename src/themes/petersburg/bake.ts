/** Paints the still parts of the city, from pictures or, if these fail to load, from simple shapes. */
import type { PictureCache, PictureSource } from '../scene/picture-cache';
import { type CanvasContext, rgba } from '../stage/canvas';
import { createSurface, type Surface } from '../stage/surfaces';
import { paintSun } from './life/sun';
import { drawReflection } from './life/water';
import type { SceneData } from './scene-data';
import { getHorizon, paintBackdrop } from './pictured/backdrop';
import { cutCanal } from './pictured/canal';
import { getLightModeHaze, paintCity, tintCity } from './pictured/city';
import { fitCamera } from './pictured/fit';
import { createBridgeLeaves } from './pictured/leaves';
import { coverWithSky, fadeSpires } from './pictured/mist';
import type { CityScene } from './scene';
import type { DrawnCity } from './drawn-city';
import { getDrawnCity, getLeafLight, listNeededPictures, getPictureSource } from './picture-supply';
import { hasWater } from './walls';

/** The canvases on which the city is painted. They are reused each time the city is painted again. */
export type BakeCanvases = Record<'back' | 'city' | 'canal' | 'mask', Surface>;

export function createBakeCanvases(sharpest: number): BakeCanvases {
  const tray = (): Surface => createSurface(0, 0, sharpest);
  return { back: tray(), city: tray(), canal: tray(), mask: tray() };
}

/** Frees the canvases' memory, because browsers are slow to free an unused canvas. */
export function freeBakeCanvases(trays: BakeCanvases): void {
  for (const tray of Object.values(trays)) tray.resize(0, 0);
}

function bakeDrawn(order: SceneData, back: Surface, painter: DrawnCity): CityScene {
  const pen = back.ctx;
  pen.save();
  const view = painter.drawView(pen, order);
  pen.restore();
  const scene: CityScene = { ...order, back, horizon: view.horizon, drawn: { ...view, painter } };
  coverWithSky(pen, order, view.horizon);
  if (order.light) {
    pen.fillStyle = rgba(...getLightModeHaze(order.lit));
    pen.fillRect(0, 0, order.width, order.height);
  }
  if (hasWater(order.wall) && !order.ripples) drawReflection({ pen, scene, cur: order.weather, t: 0 });
  return scene;
}

function bakePictured(
  order: SceneData,
  trays: BakeCanvases,
  album: PictureCache,
  pictures: PictureSource | null,
): CityScene {
  const { back, city, canal } = trays;
  const { wall, width, height, lines, covered } = order;
  const cam = fitCamera(wall, width, height, wall === 'bridge' ? lines.bridge : lines.river, order);
  const horizon = getHorizon(wall, cam);
  paintBackdrop(back.ctx, order, horizon, cam);
  if (covered) coverWithSky(back.ctx, order, horizon);
  if (!pictures) return { ...order, back, horizon };
  city.resize(width, height);
  paintCity(city.ctx, order, cam, pictures);

  function dressLeaf(pen: CanvasContext, x: number, y: number): void {
    tintCity(pen, order);
    pen.translate(-x, -y);
    fadeSpires(pen, order);
  }

  const flows = wall === 'spas' && !order.small && cutCanal(trays, horizon);
  const leaves = wall === 'bridge' ? createBridgeLeaves(cam, album, getLeafLight(order), dressLeaf) : null;
  return { ...order, back, horizon, pictured: { cam, city, canal: flows ? canal : null, leaves } };
}

/**
 * Paints the city on the canvases. `pictures` may be freed afterwards. The pictures of the drawbridge's two moving
 * halves always come from `album`.
 */
export function bakeScene(
  order: SceneData,
  trays: BakeCanvases,
  album: PictureCache,
  pictures: PictureSource = album,
): CityScene {
  const source = getPictureSource(pictures, listNeededPictures(order));
  const painter = source === 'drawing' && getDrawnCity();
  trays.back.resize(order.width, order.height);
  const scene = painter
    ? bakeDrawn(order, trays.back, painter)
    : bakePictured(order, trays, album, source === 'pictures' ? pictures : null);
  paintSun(scene);
  return scene;
}
