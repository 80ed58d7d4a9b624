/** Draws what is in the air: fog, the smoke of the noon gun, gulls, fireworks, rain and lightning. */
import { type BoltKind, drawBolt } from '../../scene/bolt';
import { createDownwardGradient, formatColour } from '../../scene/colours';
import type { Spark } from '../../scene/sparks';
import { fillDisc, addLine, type CanvasContext, rgba, drawAsLight } from '../../stage/canvas';
import { GUN } from '../pictured/anchors';
import type { CityFrame } from '../scene';
import { isRiverView } from '../walls';
import { fillRectangle } from './strokes';
import type { Gull, CityLife } from './world';

const BOLT: BoltKind = { swing: 30, reach: 22, branchSeed: 5, halo: 0.3, core: 2 };

/**
 * The fog is a band 200 pixels high, clear at its upper and lower edge and densest in the middle,
 * where its opacity is 0.45 times the fog. Outside the courtyard a horizon of 360 puts the band
 * from 220 to 420, so it is densest 40 pixels above the horizon.
 */
export function drawFog({ pen, scene: { wall, width, height, horizon, light }, cur: { fog } }: CityFrame): void {
  if (fog <= 0.03) return;
  const top = (wall === 'yard' ? 0.55 * height : horizon - 60) - 80;
  const mist = (alpha: number): string => rgba(light ? '240, 236, 226' : '170, 178, 190', alpha);
  fillRectangle(
    pen,
    createDownwardGradient(pen, top, top + 200, [0, mist(0)], [0.5, mist(0.45 * fog)], [1, mist(0)]),
    0,
    top,
    width,
    200,
  );
}

export function drawSmoke({ pen, scene: { wall, pictured, drawn } }: CityFrame, age: number | null): void {
  const gun = drawn ? ([drawn.x0 + 52 * drawn.k, drawn.horizon - 26 * drawn.k] as const) : pictured?.cam.P(GUN);
  // A null `age` means that there is no smoke, and `gun` is undefined in a scene with neither a
  // drawn nor a pictured city.
  if (age === null || !gun || !isRiverView(wall)) return;
  // The opacity reaches 0 at an age of 5, the same moment at which `stepThunder` drops the smoke,
  // so the two numbers must change together.
  pen.fillStyle = rgba('230, 230, 230', Math.max(0, 0.6 - 0.12 * age));
  for (let puff = 0; puff < 5; puff++)
    fillDisc(pen, gun[0] + 9 * age + 4 * puff, gun[1] - 7 * age - 3 * puff, 4 + 5 * age + 2 * puff);
}

export function drawGull(pen: CanvasContext, { x, y: level, size, wing, bob }: Omit<Gull, 'v'>, colour: string): void {
  const y = level + 6 * Math.sin(1.3 * bob);
  const flap = 0.6 * Math.sin(wing) * size;
  // The wing tips move twice as far as the control points of the curves, which bends the wings.
  // With a size of 10 the tips swing between 3.6 above and 3.6 below the body, and the control
  // points between 7.3 and 3.7 above it.
  const [tips, wrists] = [y - 0.6 * flap, y - 0.55 * size - 0.3 * flap];
  pen.beginPath();
  pen.moveTo(x - size, tips);
  pen.quadraticCurveTo(x - size / 2, wrists, x, y);
  pen.quadraticCurveTo(x + size / 2, wrists, x + size, tips);
  pen.strokeStyle = colour;
  pen.lineWidth = 1.6;
  pen.lineCap = 'round';
  pen.stroke();
}

/**
 * Draws fireworks by day. Glowing sparks would hardly be visible against a bright sky, so each spark is drawn as a
 * trail of coloured smoke.
 */
function drawThreads(pen: CanvasContext, sparks: readonly Spark[]): void {
  pen.lineCap = 'round';
  for (const {
    x,
    y,
    vx,
    vy,
    age,
    life,
    colours: [base, , smoke = base],
  } of sparks) {
    // Squaring keeps the smoke dense for longer: halfway through its life a trail still has an
    // opacity of 0.75, where an ember has 0.5.
    pen.globalAlpha = 1 - (age / life) ** 2;
    pen.strokeStyle = formatColour(smoke);
    pen.lineWidth = 2.4 - age;
    pen.beginPath();
    addLine(pen, x, y, x - 0.14 * vx, y - 0.14 * vy);
    pen.stroke();
  }
}

function drawEmbers(pen: CanvasContext, sparks: readonly Spark[]): void {
  for (const { x, y, vx, vy, age, life, colours, index } of sparks) {
    pen.globalAlpha = 1 - age / life;
    fillRectangle(pen, formatColour(colours[index % 2 ? 1 : 0]), x - 1.2, y - 1.2, 2.4, 2.4);
    // The fainter tail reuses the fill colour that the rectangle above has just set.
    pen.globalAlpha *= 0.3;
    pen.fillRect(x - 0.04 * vx - 0.7, y - 0.04 * vy - 0.7, 1.4, 1.4);
  }
}

export function drawSparks({ pen, scene }: CityFrame, sparks: readonly Spark[]): void {
  const byDay = scene.lit < 0.4;
  drawAsLight(pen, byDay || scene.light, () => (byDay ? drawThreads : drawEmbers)(pen, sparks));
}

export function drawRain({ pen, scene, cur }: CityFrame, drops: CityLife['drops']): void {
  pen.beginPath();
  // The streak leans back against the wind, since `stepRain` moves the drops to the right when the
  // wind is positive. All streaks share one path, so a single stroke draws them.
  for (const { x, y, length } of drops) addLine(pen, x, y, x - 0.005 * cur.wind * length, y - length);
  pen.strokeStyle = scene.light ? 'rgba(70, 86, 108, 0.5)' : 'rgba(190, 204, 222, 0.45)';
  pen.lineWidth = 1;
  pen.stroke();
}

export function drawLightning({ pen, scene: { width, horizon }, cur }: CityFrame, { flash, boltSeed }: CityLife): void {
  // `stepThunder` starts a flash at 0.85 and lowers it by 1.4 a second, so the bolt shows for
  // about 0.3 seconds, while the glow of `drawFlash` lasts for about 0.6. The seed stays the same
  // between strikes.
  if (flash > 0.45 && cur.flood > 0.5)
    drawBolt(pen, BOLT, { seed: boltSeed, width, end: Math.max(60, 0.85 * horizon), flash });
}

export function drawFlash({ pen, scene }: CityFrame, flash: number): void {
  if (flash > 0) fillRectangle(pen, rgba('225, 225, 255', 0.35 * flash), 0, 0, scene.width, scene.height);
}
