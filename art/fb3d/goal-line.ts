// What stands on the grass: the advertising boards, the corner flags and the posts of the goal.
import type { Place } from '../brush/lens';
import { drawBlurred, type CanvasContext } from '../brush/paper';
import { fillOutline, strokeOutline } from '../brush/strokes';
import { BOARDS_Z, camera, GOAL, wall } from './site';

const frame = (place: (x: number, y: number) => Place): string =>
  camera.edge(place(-GOAL.half, 0), place(-GOAL.half, GOAL.height), place(GOAL.half, GOAL.height), place(GOAL.half, 0));

function paintGoal(pen: CanvasContext, night: boolean): void {
  // One shadow by day, from the sun, and two at night, from the two groups of floodlights.
  for (const slant of night ? [-0.8, 0.8] : [0.7])
    drawBlurred(pen, 0.7, () =>
      strokeOutline(
        pen,
        frame((x, y) => [x + slant * y, 0, y * 0.9]),
        1.6,
        'rgba(2,24,10,.34)',
      ),
    );
  for (const x of [-GOAL.half, GOAL.half])
    strokeOutline(pen, camera.edge([x, GOAL.height, 0], [x, 2.245, -1.1], [x, 0, -2], [x, 0, 0]), 0.8, '#b5c2cf');
  strokeOutline(pen, camera.edge([-GOAL.half, 0, -2], [GOAL.half, 0, -2]), 0.8, '#b5c2cf');
  strokeOutline(
    pen,
    frame((x, y) => [x + 0.02, y - 0.02, 0]),
    2.7,
    '#8e9cae',
  );
  strokeOutline(
    pen,
    frame((x, y) => [x, y, 0]),
    2,
    '#ffffff',
  );
}

export function paintGoalLine(pen: CanvasContext, night: boolean): void {
  fillOutline(pen, wall(-60, 60, 0, 1.07, BOARDS_Z), '#46536b');
  fillOutline(pen, wall(-60, 60, 0, 1, BOARDS_Z), '#080d18');
  for (const x of [-34, 34]) {
    strokeOutline(pen, camera.edge([x, 0, 0], [x, 1.6, 0]), 1, '#ffffff');
    fillOutline(pen, camera.face([x, 1.6, 0], [x + 0.65, 1.36, 0], [x, 1.14, 0]), '#c6f432');
  }
  paintGoal(pen, night);
}
