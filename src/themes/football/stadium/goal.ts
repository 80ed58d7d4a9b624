/**
 * Draws the goal. Unlike the stands, the goal is drawn in every frame, because the net moves when a ball hits it and
 * the posts stand in front of the boards, whose text changes.
 */
import type { Point3D } from '../../scene/projection';
import { type CanvasContext, rgba } from '../../stage/canvas';
import { type Camera, projectPoint, addStadiumLine } from '../camera';
import { GOAL } from './site';

/** Where the ball has hit the net, in metres, and how far the net gives way, from 0 to 1. */
export interface Bulge {
  x: number;
  y: number;
  depth: number;
}

const COLD_WHITE = '235, 240, 245';
const BACK_HEIGHT = 0.92 * GOAL.height;

const steps = (count: number): number[] => Array.from({ length: count + 1 }, (_, step) => step / count);
const [ACROSS, UP] = [steps(14), steps(6)];

/**
 * Returns the position of a knot of the net in metres. `u` goes from 0 at the left post to 1 at the right one, `v` from
 * 0 on the grass to 1 at the top.
 */
function knot(u: number, v: number, bulge: Bulge | null): Point3D {
  const [x, y] = [GOAL.half * (2 * u - 1), BACK_HEIGHT * v];
  const given = bulge ? bulge.depth * Math.max(0, 1 - Math.hypot(x - bulge.x, y - bulge.y) / 1.6) * 0.9 : 0;
  return [x, y, -2 + 0.9 * v - given];
}

function drawNet(pen: CanvasContext, camera: Camera, bulge: Bulge | null): void {
  const cords = [
    ...ACROSS.map((u) => UP.map((v) => knot(u, v, bulge))),
    ...UP.map((v) => ACROSS.map((u) => knot(u, v, bulge))),
  ];
  pen.beginPath();
  for (const cord of cords) addStadiumLine(pen, camera, cord);
  pen.lineWidth = 0.6;
  pen.strokeStyle = rgba(COLD_WHITE, 0.4);
  pen.stroke();

  pen.beginPath();
  for (const x of [-GOAL.half, GOAL.half])
    addStadiumLine(pen, camera, [
      [x, GOAL.height, 0],
      [x, BACK_HEIGHT, -1.1],
      [x, 0, -2],
      [x, 0, 0],
    ]);
  pen.fillStyle = rgba(COLD_WHITE, 0.07);
  pen.fill();
}

/** Draws the net and the posts. `dark` is how dark the weather is, from 0 to 1; the posts get darker with it. */
export function drawGoal(pen: CanvasContext, camera: Camera, bulge: Bulge | null, dark = 0): void {
  drawNet(pen, camera, bulge);
  pen.beginPath();
  addStadiumLine(pen, camera, [
    [-GOAL.half, 0, 0],
    [-GOAL.half, GOAL.height, 0],
    [GOAL.half, GOAL.height, 0],
    [GOAL.half, 0, 0],
  ]);
  pen.lineWidth = 0.13 * projectPoint(camera, [0, 0, 0])[2];
  pen.strokeStyle = `hsl(210 20% ${Math.round(98 - 35 * dark)}%)`;
  pen.stroke();
}
