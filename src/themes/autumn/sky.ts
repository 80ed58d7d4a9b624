/** The autumn sky from back to front: night, twilight, dark weather, the sun, the clouds, the lightning. */
import { clamp } from '../../foundation/helpers';
import type { AutumnWeather } from '../mood/autumn-weather';
import { createFadingStops, fillGlow, fillDownwardGradient, WHITE, type CanvasContext } from '../stage/canvas';
import type { Daytime } from '../sky/daytime';
import { drawLongLight } from '../sky/long-light';
import { getStarVisibility, drawMoon, drawStars } from '../sky/night';
import { placeSunOrMoon } from '../sky/page-outlines';
import type { SeasonSky } from '../sky/season-sky';
import { drawBolt, getFlashBrightness, type Bolt } from './lightning';
import { drawSun, type Mote } from './sun';

const MOON = {
  halo: { rgb: '210, 222, 255', alpha: 0.28, radii: 7 },
  lit: '#FFFBEA',
  rim: '#D9D3BC',
  seas: 'rgba(140, 134, 112, 0.26)',
};

function drawNight(
  pen: CanvasContext,
  { air, stars, colours }: SeasonSky<AutumnWeather>,
  night: number,
  seconds: number,
): void {
  const { width, sky, cur } = air;
  const { light } = colours;
  fillDownwardGradient(
    pen,
    width,
    Math.max(200, 3.6 * sky),
    createFadingStops(light ? '40, 52, 92' : '10, 16, 40', (light ? 0.32 : 0.72) * night),
  );
  const clear = getStarVisibility(cur, night);
  const band = { width, height: Math.max(160, 3 * sky), rgb: light ? WHITE : '235, 240, 255' };
  if (clear > 0.02) drawStars(pen, stars, band, clear, seconds);
  // The moon needs either visible stars or some sun. At night `cur.sun` stands for fair weather,
  // so the moon can appear even where the stars are too weak to draw.
  if (clear <= 0.02 && cur.sun <= 0.02) return;
  const shadow = light ? 'rgba(60, 70, 100, 0.55)' : 'rgba(14, 20, 40, 0.82)';
  // The moon takes the stronger of two values: with `clear` 0.3, sun 0.8 and night 0.5 it gets
  // 0.4.
  drawMoon(
    pen,
    { ...MOON, shadow, ...placeSunOrMoon(air, 0.8, clamp(0.45 * sky, 26, 48)) },
    Math.max(clear, cur.sun * night),
  );
}

/**
 * The order of the calls is the order of the layers, so each step paints over the earlier ones.
 * `now` is in milliseconds, and the drawing functions that take `seconds` get it divided by 1000.
 */
export function drawSky(
  pen: CanvasContext,
  weather: SeasonSky<AutumnWeather>,
  { night, dusk }: Daytime,
  { motes, bolt }: { motes: readonly Mote[]; bolt: Bolt | null },
  now: number,
): void {
  const { air } = weather;
  const { width, height, sky, cur } = air;
  const { light } = weather.colours;
  if (night > 0.01) drawNight(pen, weather, night, now / 1000);

  // Night and cloud each weaken the twilight without removing it. At full dusk, full cloud alone
  // leaves 0.4, and full night on top of that leaves 0.2.
  const afterglow = dusk * (1 - 0.5 * night) * (1 - 0.6 * cur.cloud);
  if (afterglow > 0.01)
    fillDownwardGradient(pen, width, 0.8 * Math.max(200, 3.6 * sky), [
      [0, '255, 140, 90', 0.22 * afterglow],
      [0.5, '240, 110, 120', 0.1 * afterglow],
      [1, '240, 110, 120', 0],
    ]);

  // Without cloud there is no gloom, whatever `dark` is. Full cloud gives 0.25, and with full
  // darkness 0.8.
  const gloom = cur.cloud * (0.25 + 0.55 * cur.dark);
  if (gloom > 0.01)
    fillDownwardGradient(pen, width, Math.max(160, 3.2 * sky), [
      [0, light ? '110, 112, 118' : '58, 60, 66', (light ? 0.5 : 0.75) * gloom],
      [1, '60, 62, 68', 0],
    ]);

  // The sun fades with `1 - night` while `drawNight` gives the moon at least `cur.sun * night`, so
  // one replaces the other gradually. With sun 0.8 and night 0.25, the sun is drawn at 0.6.
  if (cur.sun > 0.02 && night < 0.98) {
    drawLongLight(pen, air, width, '255, 190, 110', 0.5 * cur.sun * (1 - night));
    drawSun(pen, air, motes, light, cur.sun * (1 - night), now / 1000);
  }
  // The flash is worked out before the clouds are drawn because they need it too. The clouds are
  // drawn in every frame, and only the glow and the bolt depend on a flash.
  const flash = getFlashBrightness(bolt, now);
  weather.drawClouds(pen, flash);
  if (!bolt || !flash) return;
  fillGlow(
    pen,
    bolt.main[0]?.[0] ?? width / 2,
    0,
    10,
    0.9 * Math.max(width, height),
    createFadingStops('220, 214, 255', 0.45 * flash),
  );
  drawBolt(pen, bolt, flash);
}
