/**
 * The city drawn from simple shapes, which replaces a wallpaper or the splash screen if their pictures fail to load.
 * This module is loaded only in that case.
 */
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
