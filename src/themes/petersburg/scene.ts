/** The prepared picture of the city, and the data that every drawing function gets for a frame. */
import type { CanvasContext } from '../stage/canvas';
import type { Surface } from '../stage/surfaces';
import type { CityWeather } from './city-weather';
import type { SceneData } from './scene-data';
import type { CityCamera } from './pictured/fit';
import type { BridgeLeaves } from './pictured/leaves';
import type { DrawnCity, DrawnView } from './drawn-city';

export interface PicturedCity {
  cam: CityCamera;
  /** The city has a canvas of its own, so that clouds, fireworks and ships can be drawn behind it. */
  city: Surface;
  /** The canal's water, cut out of the city's picture; it ends at the window's lower edge. */
  canal: Surface | null;
  leaves: BridgeLeaves | null;
}

/** While the pictures load, a scene has neither `pictured` nor `drawn`, but only the sky and the river. */
export interface CityScene extends SceneData {
  back: Surface;
  /** The height of the waterline, of the end of a street, or of the courtyard's eaves. */
  horizon: number;
  pictured?: PicturedCity;
  drawn?: DrawnView & { painter: DrawnCity };
}

export interface CityFrame {
  pen: CanvasContext;
  scene: CityScene;
  /** The weather at this moment; `scene` has the one for which it was painted. */
  cur: Readonly<CityWeather>;
  /** In seconds. */
  t: number;
}

/** Copies a canvas without scaling its pixels. */
export function copySurface(pen: CanvasContext, { canvas, ratio }: Surface, x = 0, y = 0): void {
  pen.drawImage(canvas, x, y, canvas.width / ratio, canvas.height / ratio);
}
