/** The types of the city's still picture, and of the data that every drawing function gets for a frame. */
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
  /**
   * The canal's water, cut out of the city's picture so that it can be animated; null if there is no canal or if its
   * water stays still, as in previews. This canvas ends at the window's lower edge.
   */
  canal: Surface | null;
  leaves: BridgeLeaves | null;
}

/**
 * The painted still parts of the city. `pictured` is set if they were painted from pictures, and `drawn` if they were
 * drawn from simple shapes. While the pictures load, neither is set, and only the sky and the water are shown.
 */
export interface CityScene extends SceneData {
  back: Surface;
  /** The y of the waterline, of the courtyard's eaves or, in the other wallpapers, of the horizon. */
  horizon: number;
  pictured?: PicturedCity;
  drawn?: DrawnView & { painter: DrawnCity };
}

export interface CityFrame {
  pen: CanvasContext;
  scene: CityScene;
  /** The current weather. `scene.weather` is the rounded weather for which the still parts were painted. */
  cur: Readonly<CityWeather>;
  /** The current time in seconds, for animations. */
  t: number;
}

/** Draws a surface at its own size, with its upper left corner at `x` and `y`. */
export function copySurface(pen: CanvasContext, { canvas, ratio }: Surface, x = 0, y = 0): void {
  pen.drawImage(canvas, x, y, canvas.width / ratio, canvas.height / ratio);
}
