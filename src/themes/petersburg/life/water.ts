/**
 * Draws the river and the canal: a flood, the reflection of the drawn city, the lights on the water, and the bridge
 * over it.
 */
import { createDownwardGradient } from '../../scene/colours';
import { createPicture, rgba } from '../../stage/canvas';
import { drawBridgeLeaves } from '../pictured/leaves';
import type { CityFrame } from '../scene';
import type { DrawnView } from '../drawn-city';
import { MOONLIGHT, getMoonPosition, getMoonlight } from './sun';
import { fillRectangle, fillPolygon, strokePolyline, createScrambledRandom, createWaveLine } from './strokes';

/** The x of each floodlit spire or dome whose light is reflected in the river, in units of the skyline. */
const GILDED = [200, 845, 765];
const BAND = 4;
/** How far the flood's waves rise above its mean level, in pixels. */
const CREST = 7;

function drawFlood({ pen, scene: { width, height, horizon, covered, head }, cur: { flood }, t }: CityFrame): void {
  const risen = horizon - flood * Math.min(70, 0.08 * height);
  // The flood stays below the page's title, whose text colour was chosen for the sky.
  const level = covered ? Math.max(risen, head + CREST) : risen;
  const edge = createWaveLine(
    width,
    12,
    (x) => level + 4 * flood * Math.sin(0.04 * x + 2.4 * t) + 3 * Math.sin(0.013 * x - 1.3 * t),
  );
  const water = createDownwardGradient(
    pen,
    level,
    height,
    [0, rgba('60, 88, 112', 0.85 * flood)],
    [1, rgba('14, 26, 40', 0.9 * flood)],
  );
  fillPolygon(pen, water, ...edge, width + 12, height, 0, height);
  strokePolyline(pen, rgba('220, 235, 245', 0.5 * flood), 1.4, ...edge);
}

/**
 * Draws the reflection of the city in the water, in narrow bands that are shifted like waves. The reflection fades out
 * downwards, so that no edge is visible.
 */
export function drawReflection({ pen, scene: { back, width, height, horizon }, cur, t }: CityFrame): void {
  const { canvas, ratio } = back;
  const depth = Math.min(0.55 * horizon, height - horizon);
  const strength = 0.28 + 0.12 * (1 - cur.rain);
  // Drawing a canvas on itself would copy all of it for every band, so a copy is made first.
  const source =
    pen === back.ctx ? createPicture(canvas.width, horizon * ratio, (copy) => copy.drawImage(canvas, 0, 0)) : canvas;
  for (let y = 0; y < depth; y += BAND) {
    const row = Math.max(0, (horizon - y - BAND) * ratio);
    const shift = Math.sin(0.09 * y + 1.6 * t) * (1.5 + 0.03 * y);
    pen.globalAlpha = strength * (1 - y / depth) ** 0.7;
    pen.drawImage(source, 0, row, canvas.width, BAND * ratio, shift, horizon + y, width, BAND);
  }
  pen.globalAlpha = 1;
  const shade = createDownwardGradient(
    pen,
    horizon,
    horizon + depth,
    [0, 'rgba(8, 14, 24, 0)'],
    [1, 'rgba(8, 14, 24, 0.35)'],
  );
  fillRectangle(pen, shade, 0, horizon, width, height - horizon);
}

function drawLightPaths({ pen, scene: { width, lit }, t }: CityFrame, { x0, k, horizon }: DrawnView): void {
  for (const [i, units] of GILDED.entries()) {
    const x = x0 + units * k;
    if (x < -20 || x > width + 20) continue;
    for (let j = 0; j < 14; j++) {
      const wide = 2 + 0.6 * j + 1.5 * Math.sin(2 * t + j + i);
      const colour = rgba('255, 205, 120', 0.22 * lit * (1 - j / 14));
      fillRectangle(pen, colour, x - wide / 2 + 2 * Math.sin(1.7 * t + j), horizon + 4 + 6 * j, wide, 2);
    }
  }
}

function drawLampPaths({ pen, scene: { lit }, t }: CityFrame, { bridge, posts = [] }: DrawnView): void {
  if (!bridge) return;
  for (const [i, post] of posts.entries()) {
    for (let j = 0; j < 8; j++) {
      const colour = rgba('255, 214, 140', 0.25 * lit * (1 - j / 8));
      fillRectangle(pen, colour, post - 1.5 + 2 * Math.sin(2 * t + j + i), bridge.y + 18 + 6 * j, 3, 2);
    }
  }
}

/** The moon's reflection on the water, which gets wider toward the viewer. */
function drawMoonPath({ pen, scene, cur, t }: CityFrame): void {
  const random = createScrambledRandom(Math.floor(3 * t));
  const [middle] = getMoonPosition(scene);
  const depth = 0.75 * (scene.height - scene.horizon);
  for (let speck = 0; speck < 260; speck++) {
    const near = random() ** 1.4;
    const [aside, wide] = [random() + random() - 1, 3 + 16 * near * random()];
    const x = middle + aside * (16 + 0.16 * depth * near) - wide / 2;
    pen.fillStyle = rgba(MOONLIGHT, 0.7 * cur.sun * getMoonlight(scene) * (1 - near) * (1 - Math.abs(aside)));
    pen.fillRect(x, scene.horizon + 4 + near * depth, wide, 1 + near);
  }
}

function drawGlitter({ pen, scene, cur, t }: CityFrame): void {
  const { width, height, horizon } = scene;
  const random = createScrambledRandom(Math.floor(3 * t));
  pen.fillStyle = rgba('255, 236, 190', 0.5 * cur.sun * (1 - getMoonlight(scene)));
  for (let speck = 0; speck < 40; speck++)
    pen.fillRect(random() * width, horizon + 6 + (random() * (height - horizon)) / 2, 3, 1);
}

/**
 * Draws the part of the bridge that can be raised. `up` is how far it is raised, from 0 to 1. Draws nothing in a view
 * without a bridge.
 */
export function drawBridge({ pen, scene: { pictured, drawn, sky }, t }: CityFrame, up: number): void {
  if (pictured?.leaves) drawBridgeLeaves(pen, pictured.leaves, up, t);
  drawn?.painter.drawSpans(pen, drawn, sky, up, t);
}

export function drawWater(frame: CityFrame, up: number): void {
  const { scene, cur } = frame;
  const { drawn } = scene;
  // In the pictured city the bridge is drawn before the flood. Otherwise the two halves of the raised bridge would seem
  // to float on the water.
  if (!drawn) drawBridge(frame, up);
  if (cur.flood > 0.02) drawFlood(frame);
  if (drawn && scene.ripples) drawReflection(frame);
  if (drawn && scene.lit > 0.05) {
    drawLightPaths(frame, drawn);
    drawLampPaths(frame, drawn);
  }
  if (drawn) drawBridge(frame, up);
  if (cur.sun <= 0.2 || scene.wall === 'spas') return;
  if (getMoonlight(scene) < 1) drawGlitter(frame);
  if (getMoonlight(scene) > 0) drawMoonPath(frame);
}
