/** The city drawn from simple shapes. It replaces a wallpaper whose pictures fail to load, and is loaded only then. */
import type { DrawnCity } from '../drawn-city';
import { drawSpans } from './bridge';
import { drawFarBank, drawNeva } from './neva';
import { drawNevsky } from './nevsky';
import { drawPalace } from './palace';
import { drawSpas } from './spas';
import { drawYard } from './yard';

const VIEWS = {
  neva: drawNeva,
  bridge: drawNeva,
  palace: drawPalace,
  spas: drawSpas,
  nevsky: drawNevsky,
  yard: drawYard,
};

export const drawnCity: DrawnCity = {
  drawView: (pen, setting) => VIEWS[setting.wall](pen, setting),
  drawSpans,
  drawFarBank,
};
