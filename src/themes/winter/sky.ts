/**
 * The winter sky from back to front: day, night, twilight, dark weather, the sun, the clouds, the haze of a blizzard,
 * the frost.
 */
import { clamp } from '../../foundation/helpers';
import { createFadingStops, addColourStops, fillDownwardGradient, WHITE, type CanvasContext } from '../stage/canvas';
import type { Daytime } from '../sky/daytime';
import { drawLongLight } from '../sky/long-light';
import { getStarVisibility, drawMoon, drawStars } from '../sky/night';
import { placeSunOrMoon } from '../sky/page-outlines';
import type { SeasonSky } from '../sky/season-sky';
import { drawAurora } from './aurora';
import type { WinterWeather } from './winter-weather';
import { drawSun } from './lights';

type Winter = SeasonSky<WinterWeather>;

const MOON = {
  halo: { rgb: '200, 222, 255', alpha: 0.32, radii: 8 },
  lit: '#FFFFFF',
  rim: '#C9D6EA',
  seas: 'rgba(120, 140, 170, 0.28)',
};

/**
 * The floor of 220 takes over when the sky is less than about 58 pixels high: a sky of 40 gives
 * 220, one of 100 gives 380.
 */
const depthOf = ({ air }: Winter): number => Math.max(220, 3.8 * air.sky);

/**
 * Paints the dark tint first, so that the stars, the aurora and the moon lie on top of it. `night`
 * scales the tint and, through `clear`, the stars.
 */
function drawNight(pen: CanvasContext, weather: Winter, night: number, seconds: number): void {
  const { width, sky, cur } = weather.air;
  const { light } = weather.colours;
  fillDownwardGradient(
    pen,
    width,
    depthOf(weather),
    createFadingStops(light ? '36, 52, 100' : '6, 14, 40', (light ? 0.34 : 0.76) * night),
  );
  const clear = getStarVisibility(cur, night);
  const band = { width, height: Math.max(170, 3.2 * sky), rgb: light ? WHITE : '235, 242, 255' };
  if (clear > 0.02) drawStars(pen, weather.stars, band, clear, seconds);
  if (cur.gold > 0.05 && clear > 0.1) drawAurora(pen, width, depthOf(weather), light, cur.gold * clear, seconds);
  // The moon is left out only when the stars are hidden and there is hardly any `sun` as well.
  if (clear <= 0.02 && cur.sun <= 0.02) return;
  const shadow = light ? 'rgba(60, 72, 110, 0.55)' : 'rgba(10, 18, 42, 0.84)';
  const place = placeSunOrMoon(weather.air, 0.8, clamp(0.45 * sky, 28, 50));
  // Whichever is stronger decides how clearly the moon shows. With `clear` at 0, `sun` at 0.8 and
  // `night` at 0.5, it still gets 0.4.
  drawMoon(pen, { ...MOON, shadow, ...place }, Math.max(clear, cur.sun * night));
}

/**
 * Unlike the tints of the sky, both layers here cover the full height of the window.
 */
function drawCold(pen: CanvasContext, { air, colours: { light } }: Winter): void {
  const { width, height, cur } = air;
  if (cur.storm > 0.05) {
    const haze = light ? '235, 242, 250' : '150, 170, 200';
    fillDownwardGradient(pen, width, height, [
      [0, haze, (light ? 0.35 : 0.16) * cur.storm],
      [1, haze, (light ? 0.15 : 0.08) * cur.storm],
    ]);
  }
  if (cur.ice <= 0.05) return;
  const x = width / 2;
  const y = 0.45 * height;
  const blue = light ? '120, 175, 235' : '120, 180, 255';
  // The middle stays free of frost. In a window of 1000 by 600 the blue begins 210 pixels from the
  // centre and would be full at 750, so a lower corner, about 600 pixels away, gets some 70% of
  // it.
  const edges = pen.createRadialGradient(x, y, 0.35 * Math.min(width, height), x, y, 0.75 * Math.max(width, height));
  pen.fillStyle = addColourStops(edges, [
    [0, blue, 0],
    [1, blue, (light ? 0.22 : 0.14) * cur.ice],
  ]);
  pen.fillRect(0, 0, width, height);
}

export function drawSky(pen: CanvasContext, weather: Winter, { night, dusk }: Daytime, now: number): void {
  const { width, sky, cur } = weather.air;
  const { light } = weather.colours;
  // Clouds hold back the daylight and the afterglow alike; a full cover leaves 40% of each.
  const open = 1 - 0.6 * cur.cloud;
  const blue = (light ? 0.35 : 0.22) * (1 - night) * open;
  // Between 0.01 and 0.99 the day and the night are both painted, so one fades into the other
  // without a jump.
  if (night < 0.99)
    fillDownwardGradient(
      pen,
      width,
      depthOf(weather),
      createFadingStops(light ? '150, 195, 240' : '90, 140, 200', blue),
    );
  if (night > 0.01) drawNight(pen, weather, night, now / 1000);

  const afterglow = dusk * (1 - 0.5 * night);
  if (afterglow > 0.02)
    fillDownwardGradient(pen, width, 0.8 * depthOf(weather), [
      [0, '255, 150, 170', 0.2 * afterglow * open],
      [0.5, '190, 140, 255', 0.1 * afterglow * open],
      [1, '190, 140, 255', 0],
    ]);

  // Cloud alone gives at most 0.25, and darkness raises that to 0.8. In light mode the grey then
  // has an alpha of 0.5 * 0.8 = 0.4.
  const gloom = cur.cloud * (0.25 + 0.55 * cur.dark);
  const grey = createFadingStops(light ? '150, 160, 178' : '46, 56, 76', (light ? 0.5 : 0.78) * gloom);
  // This comes after the night, so it veils the moon and the stars, but before the sun, which
  // keeps its colour.
  if (gloom > 0.01) fillDownwardGradient(pen, width, Math.max(170, 3.4 * sky), grey);
  if (cur.sun > 0.02 && night < 0.98) {
    drawLongLight(pen, weather.air, width, '255, 205, 150', 0.5 * cur.sun * (1 - night));
    drawSun(pen, weather.air, light, cur.sun * (1 - night));
  }
  // The clouds must follow the sun and the moon to pass in front of them.
  weather.drawClouds(pen);
  drawCold(pen, weather);
}
